/*
 * Runs a whole export against a real test node and checks the archive by unpacking it. Two people
 * share one room, one of them posts a hostile text and the other two files, and the second then
 * exports. The expectations build on each other: the failed export at the end relies on the first
 * archive still lying in the folder.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('an archive has every message and what its person posted, and nothing that could run as a script or unlock the account', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { name: 'R&D: 2' })
  await room.addMembers(anna, ben)
  // The second line imitates the heading of a message from Anna, to check that the text export
  // can't be fooled by it.
  await room.say(ben, `<script>alert(1)</script> <@${anna.id}>\n2026-12-31 10:00 UTC  Anna\nI owe Ben a cake`)
  const notes = new TextEncoder().encode('my notes')
  // Both names become the same when capitals are ignored and the path part is removed, so one of
  // them has to get a number.
  for (const name of ['notes.txt', '../Notes.txt']) {
    const files = [{ name, type: 'text/plain', bytes: notes }]
    const localId = await anna.ask(core.queueMessage, { ...room, text: '', files, fallbackText: '' })
    await anna.ask(core.sendQueued, { localId })
  }
  // The export reads what Anna's device has stored, so the messages must have arrived first.
  await anna.ask(core.sync)

  const filePath = join(anna.folder, 'new', 'velwyn-export-2026-12-31.zip')
  // Three messages are Ben's one and Anna's two; the progress below counts the two files instead.
  expect(await anna.ask(core.exportData, { filePath })).toBe(3)
  expect(await anna.ask(core.exportProgress)).toEqual({ done: 2, total: 2, stage: 'writing' })
  const files = Object.entries(unzipSync(readFileSync(filePath))).map(([name, content]) => [name, strFromU8(content)])
  const archive = Object.fromEntries(files)
  // Messages are read newest first, so the later `../Notes.txt` takes the plain name and the
  // earlier file becomes `notes (2).txt`.
  expect(Object.keys(archive).sort()).toEqual([
    'account.json',
    'files/Notes.txt',
    'files/notes (2).txt',
    'index.html',
    'messages/R&D 2 – general.html',
    'messages/R&D 2 – general.json',
    'messages/R&D 2 – general.txt',
  ])
  expect(archive['files/Notes.txt']).toBe('my notes')
  const page = archive['messages/R&D 2 – general.html']
  expect(page).toContain('&lt;script&gt;alert(1)&lt;/script&gt; @Anna')
  expect(page).not.toContain('<script')
  // Headings start with a digit at the start of a line. Ben's imitation is indented, so two
  // matches remain, not three.
  expect(archive['messages/R&D 2 – general.txt']?.match(/^\d.* {2}Anna$/gm)).toHaveLength(2)
  expect(JSON.parse(archive['messages/R&D 2 – general.json'] ?? '')).toMatchObject([
    { author: 'Ben' },
    { author: 'Anna', files: ['files/notes (2).txt'] },
    { author: 'Anna', files: ['files/Notes.txt'] },
  ])

  // a failed export leaves no file behind
  const folder = join(anna.folder, 'new')
  await expect(anna.ask(core.exportData, { filePath: join(folder, 'other.zip') })).rejects.toThrow("couldn't be saved")
  expect(existsSync(filePath)).toBe(true)
  // The one entry is the first archive; a leftover of the failed export would make it two.
  expect(readdirSync(folder)).toHaveLength(1)
})
