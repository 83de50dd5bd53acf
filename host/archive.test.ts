/*
 * Plays three exports to the same path in a fresh temporary folder, one finished, one cut off by
 * its page and one finished again, and reads the disk after each. Every step builds on the file
 * that the one before left, so their order matters.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { Archive } from './archive'

const bytes = (text: string) => new TextEncoder().encode(text)

test('an archive replaces only an older archive, and only when it is complete; if its page closes, it is deleted', () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'velwyn-archive-')), 'not there yet')
  const path = join(folder, 'velwyn-export-2026-12-31.zip')
  const archive = new Archive()
  const save = (content: string, page = new AbortController()) => {
    archive.begin(path, page.signal)
    for (const letter of content) archive.append(bytes(letter))
    return page
  }
  save('first')
  expect(existsSync(path)).toBe(false)
  archive.finish()
  // The abort deletes the partial file at once, so the next append finds nothing begun and throws.
  save('second').abort()
  expect(() => archive.append(bytes('more'))).toThrow("The file couldn't be saved: ")
  expect(readFileSync(path, 'utf8')).toBe('first')
  save('third')
  archive.finish()
  expect(readFileSync(path, 'utf8')).toBe('third')
  // A single entry means that no `.part` file is left over.
  expect(readdirSync(folder)).toHaveLength(1)

  const other = join(folder, 'thesis.zip')
  writeFileSync(other, 'work of years')
  expect(() => archive.begin(other, new AbortController().signal)).toThrow('not an archive')
  expect(readFileSync(other, 'utf8')).toBe('work of years')
})
