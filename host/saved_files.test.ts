/*
 * Checks, in real temporary folders, that saving keeps existing files and that opening refuses
 * risky types.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { OpenedFiles, saveFile } from './saved_files'

const bytes = (text: string) => new TextEncoder().encode(text)

test('a saved file never replaces another and stays in its folder', () => {
  // This folder doesn't exist yet, so `saveFile` has to create it.
  const folder = join(mkdtempSync(join(tmpdir(), 'velwyn-saved-')), 'not there yet')
  expect(saveFile(folder, '../plan.txt', bytes('first'))).toBe(join(folder, 'plan.txt'))
  expect(saveFile(folder, 'plan.txt', bytes('second'))).toBe(join(folder, 'plan (2).txt'))
  expect(readdirSync(folder)).toHaveLength(2)
  expect(readFileSync(join(folder, 'plan.txt'), 'utf8')).toBe('first')
  // plan.txt is a file and can't serve as a folder, so saving into it fails.
  expect(() => saveFile(join(folder, 'plan.txt'), 'x', bytes(''))).toThrow("The file couldn't be saved: ")
})

test('files that could be run or load something from the web are not opened', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-opened-'))
  const opened = new OpenedFiles(folder)
  // The last extension decides, not an earlier ".png" or ".jpg". U+202E reverses how the text
  // after it is displayed, which can disguise an ending.
  for (const name of ['a.exe', 'a.desktop', 'a.html', 'a.svg', 'a.docm', 'a.png.lnk', 'a.jpg\u202e.sh', 'a']) {
    await expect(opened.open(name, bytes('')), name).rejects.toThrow('Save this file to open it.')
  }
  // The refusal comes before anything is written, even the folder.
  expect(existsSync(join(folder, 'opened'))).toBe(false)
})
