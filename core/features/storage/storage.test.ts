/*
 * Checks how files and pictures take up storage and give it back, at three levels: people's pages
 * talking to a running node, the node's piece operations called directly, and `Files` on a
 * database of its own. One node, started once with 6 MB for a community, serves the whole run, so
 * tests that measure a community's storage create their own room to begin at zero. The two tests
 * of `Files` use that node only for its folder and set a limit of 100 MB themselves.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { noisyPng } from '../../../tests/noisy_png'
import { Stranger } from '../../../tests/stranger'
import { randomId } from '../../model/ids'
import { openDatabase } from '../../node/database'
import { Files } from '../../node/files'
import { pieceLength, readPiece, storePiece } from '../../protocol/file_operations'
import { joinByCode, nodeDiskFull } from '../../protocol/node_operations'

const megabyte = 1024 ** 2

let node: TestNode
beforeAll(async () => {
  // Set before the node starts, so that it runs with this limit. The sizes of 4 and 5 MB below
  // depend on it: one file fits, two don't.
  vi.stubEnv('VELWYN_COMMUNITY_STORAGE_MB', '6')
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Queues a message with one file, then sends it. The returned id also serves as the message's id
 * on the node. If sending fails, this rejects without returning the id, and the message stays in
 * the sender's outbox.
 */
const sendFile = async ({ ask }: Person, room: Room, size: number) => {
  const files = [{ name: 'film.mp4', type: '', bytes: randomBytes(size) }]
  const localId = await ask(core.queueMessage, { ...room, text: '', files, fallbackText: '' })
  await ask(core.sendQueued, { localId })
  return localId
}

test('a full community refuses files, or deletes old ones to make room', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // sealing makes each file 28 bytes longer
  const used = async () => (await anna.ask(core.communityStorage, room))?.usedBytes
  const first = await sendFile(anna, room, 4 * megabyte)
  const refusal = 'this community has used all its storage (6 MB); its owner can make room by deleting old files'
  // 4 MB are taken already, and another 4 MB would make 8 of 6.
  await expect(sendFile(ben, room, 4 * megabyte)).rejects.toThrow(refusal)
  expect(await ben.ask(core.outbox)).toMatchObject([{ files: [{ name: 'film.mp4' }], error: refusal, failed: true }])

  await anna.ask(core.deleteMessage, { ...room, messageId: first })
  expect(await used()).toBe(0)
  // Ben's refused message is still queued. Its id has to come from his outbox, since `sendFile`
  // threw before returning it. Sending it again works now that Anna's file is gone.
  const [waiting] = await ben.ask(core.outbox)
  await ben.ask(core.sendQueued, { localId: waiting?.localId ?? '' })
  expect(await used()).toBe(4 * megabyte + 28)

  await expect(ben.ask(core.communityStorage, room)).rejects.toThrow('only the community')
  const rules = { communityId: room.communityId, oldestFirst: true, keepDays: 30 }
  await expect(ben.ask(core.setCommunityStorage, rules)).rejects.toThrow('only the owner')
  await anna.ask(core.setCommunityStorage, rules)
  expect(await anna.ask(core.communityStorage, room)).toMatchObject({ oldestFirst: true, keepDays: 30, canEdit: true })
  // Ben's 4 MB and these 5 MB exceed 6 MB, but with `oldestFirst` his older file gives way instead
  // of the new one being refused.
  await sendFile(anna, room, 5 * megabyte)
  expect(await used()).toBe(5 * megabyte + 28)
  const gone = { ...room, messageId: waiting?.localId ?? '', fileIndex: 0, directory: tmpdir() }
  await expect(anna.ask(core.saveFile, gone)).rejects.toThrow('That file is no longer there.')
})

test('a file whose page was closed arrives whole after its restart', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // Closing the page can make this fail. The `catch` keeps that from becoming an unhandled
  // rejection.
  const sending = sendFile(ben, room, 5 * megabyte).catch(() => {})
  await expect.poll(() => ben.ask(core.outbox), { interval: 1 }).toHaveLength(1)
  // Gives the upload a moment to get under way, so that the page closes in the middle of it.
  await wait(20)
  ben.close()
  // The promise may stay pending once its page is closed, so the wait for it ends after 50 ms.
  await Promise.race([sending, wait(50)])
  await ben.open()
  // Nothing here sends the message again: the reopened page has to do that by itself.
  await expect.poll(() => room.lines(anna)).toMatchObject([{ files: [{ size: 5 * megabyte }] }])
  expect(await anna.ask(core.communityStorage, room)).toMatchObject({ usedBytes: 5 * megabyte + 28 })
})

test('an interrupted upload continues where it was, and only members of a community store and read its files', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const room = await Room.create(anna)
  const { links } = await Stranger.create(node.address)
  const file = { ...room, fileId: randomId(), size: 2 * pieceLength }
  // Sends one piece that starts at `from`. The answer is how many bytes the node has of the file,
  // which is where the sender should continue.
  const store = (from: number) =>
    links.call(node.address, storePiece, { ...file, from, piece: randomBytes(pieceLength) })
  const read = () => links.ask(node.address, readPiece, { ...file, from: 0, messageId: '', most: 0 })
  await expect(store(0)).rejects.toThrow('unknown community')
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  await links.ask(node.address, joinByCode, { code: joinAddress.split('#')[1] ?? '' })
  expect(await store(0)).toBe(pieceLength)
  // Half of the file is there, but it can't be read before it is complete.
  await expect(read()).rejects.toThrow('no longer there')
  await links.disconnect(node.address)
  // This piece starts at the file's end, while the node has only the first half. It adds nothing,
  // and the answer still names the first half, even after a new connection.
  expect(await store(file.size)).toBe(pieceLength)

  // an upload that was allowed in one channel can't be completed in another
  const elsewhere = await Room.create(anna)
  expect(await store(0)).toBe(pieceLength)
  const last = { ...file, ...elsewhere, from: pieceLength, piece: randomBytes(pieceLength) }
  // The last piece names the other room, yet the file completes in the room where it began:
  // `elsewhere` still uses 0 bytes, and the first room reports the full size.
  expect(await links.call(node.address, storePiece, last)).toBe(file.size)
  expect(await anna.ask(core.communityStorage, elsewhere)).toMatchObject({ usedBytes: 0 })
  expect(await store(0)).toBe(file.size)
  expect((await read()).piece).toHaveLength(pieceLength)
  const { links: others } = await Stranger.create(node.address)
  await expect(others.ask(node.address, readPiece, { ...file, from: 0, messageId: '', most: 0 })).rejects.toThrow(
    'unknown community',
  )
  await Promise.all([links, others].map((each) => each.disconnect(node.address)))
})

test('a full disk stores no partial file, old files are deleted in time, and unused ones after a day', () => {
  const database = openDatabase(mkdtempSync(join(node.folder, 'disk-')))
  const files = new Files(database, 100 * megabyte)
  const file = { communityId: 'garden', channelId: 'general', accountId: 'anna', belongsTo: '' }
  // The transaction undoes what a failed `put` has written already.
  const put = (id: string, size: number) => database.transaction(() => files.put({ ...file, id }, randomBytes(size)))()
  // With SQLite's usual pages of 4096 bytes, 300 pages are about 1.2 MB, too few for 3 MB. The
  // 3000 below are about 12 MB.
  database.pragma('max_page_count = 300')
  expect(() => put('large', 3 * megabyte)).toThrow(nodeDiskFull)
  put('small', 1000)
  database.pragma('max_page_count = 3000')
  put('large', 3 * megabyte)
  // The failed attempt has left nothing behind. These sizes have no 28 extra bytes, since nothing
  // is sealed here.
  expect(files.used('garden')).toBe(3 * megabyte + 1000)

  files.attach(['small'], 'a message', 'anna', 'garden', 'general')
  const inDays = (days: number) => Date.now() + days * 24 * 3600_000
  // `clean` takes the current time as an argument, so days pass without waiting. `large` belongs
  // to no message and goes; `small` was attached and stays.
  files.clean(inDays(2))
  expect([files.find('garden', 'small'), files.find('garden', 'large')]).toMatchObject([
    { belongsTo: 'a message' },
    undefined,
  ])
  files.put({ ...file, id: 'old', belongsTo: 'another message', storedAt: inDays(-31) }, randomBytes(1000))
  // New rules apply at once: the file from 31 days ago goes without a call of `clean`.
  files.setRules('garden', { oldestFirst: false, keepDays: 30 })
  expect(files.find('garden', 'old')).toBeUndefined()
  files.clean(inDays(29))
  expect(files.find('garden', 'small')).toBeDefined()
  files.clean(inDays(31))
  expect(files.find('garden', 'small')).toBeUndefined()
})

test('files without a message take no room from those with one', () => {
  const database = openDatabase(mkdtempSync(join(node.folder, 'unused-')))
  const files = new Files(database, 100 * megabyte)
  const put = (accountId: string, id: string) => {
    const file = { communityId: 'garden', channelId: 'general', accountId, belongsTo: '', id }
    database.transaction(() => files.put(file, Buffer.alloc(5 * megabyte)))()
  }
  // 40 files of 5 MB make 200 MB, twice the limit, and none is refused, because unattached files
  // give way to newer ones.
  for (let i = 0; i < 20; i++) for (const eve of ['eve', 'mallory']) put(eve, `${eve} ${i}`)
  const posted = Array.from({ length: 20 }, (_, i) => `picture ${i}`)
  for (const id of posted) {
    put('anna', id)
    // Attached at once, so that the next `put` can't push this picture out. All 20 together fill
    // the 100 MB exactly, which leaves nothing to remove for Eve's last file.
    files.attach([id], `with ${id}`, 'anna', 'garden', 'general')
  }
  expect(files.list('garden').map(({ id }) => id)).toEqual(posted)
  expect(() => put('eve', 'more')).toThrow('its owner can make room')
})

test('the device keeps what was looked at, up to its limits, until it is cleared', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const picture = noisyPng(500, 500)
  for (let i = 0; i < 2; i++) {
    const localId = await anna.ask(core.queueMessage, { ...room, text: '', picture, files: [], fallbackText: '' })
    await anna.ask(core.sendQueued, { localId })
    await room.lines(ben)
    // Looking at the picture is what stores it on Ben's device. Both messages have the same
    // picture, but it counts once for each.
    await ben.ask(core.lineImage, { ...room, messageId: localId })
  }
  const { pictureBytes, messageBytes, pictureLimitMib } = await ben.ask(core.storage)
  expect([pictureBytes, pictureLimitMib]).toEqual([2 * picture.length, 500])
  expect(messageBytes).toBeGreaterThan(0)
  // The lower limit takes effect immediately. One picture fits into 1 MiB and two don't, so one
  // remains.
  await ben.ask(core.setCacheLimits, { pictureLimitMib: 1, gifLimitMib: 50 })
  expect(await ben.ask(core.storage)).toMatchObject({ pictureBytes: picture.length, pictureLimitMib: 1 })
  await ben.ask(core.clearStorage)
  expect(await ben.ask(core.storage)).toMatchObject({ pictureBytes: 0, pictureLimitMib: 1 })
})
