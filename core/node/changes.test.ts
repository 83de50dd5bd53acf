/*
 * Checks what remains of a change after it succeeds, is refused or meets a full disk: the rows,
 * the communities and invite links as the node finds them, and the ids that were announced. Hooks
 * give each test a new database and node in shared variables, which the helpers read at the time
 * of the call. Tests refuse a change by throwing inside its callback after some rows are written,
 * since only then is there something to undo.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Reserve } from '../../host/system/reserve'
import { CoreError } from '../../src/core_bridge/native_core'
import { emptyOf } from '../../src/core_bridge/wire'
import { openDisk } from '../../tests/machine'
import { randomId } from '../model/ids'
import { channelScope, linksScope } from '../model/kind'
import { about, channel, inviteLink, member, message, newChannel, noAbout } from '../model/rows'
import { nodeDiskFull } from '../protocol/node_operations'
import { type NodeDatabase, openDatabase } from './database'
import { HomeNode } from './home_node'

let folder: string
let database: NodeDatabase
let node: HomeNode
let announced: string[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velwyn-changes-'))
  database = openDatabase(folder)
  node = new HomeNode(database, 'http://127.0.0.1:1')
  announced = []
  // Collects ids after the commit, so rows that were undone must not turn up here.
  node.news.committed = (rows) => announced.push(...rows.map(({ id }) => id))
})
afterEach(() => {
  // Closes whichever database is current, since the last test puts another one into this variable.
  database.close()
  rmSync(folder, { recursive: true })
})

const create = (id: string, name = id) => node.rows.put(id, about, id, { ...noAbout, name })

const nameOf = (id: string) => node.communities.find(id)?.about?.name

test('a change counts even if pages can’t be told of it, and the node goes on', async () => {
  // The error is thrown after the commit, when the rows are on the disk already, so both calls
  // below still have to resolve.
  node.news.committed = () => {
    throw new Error('a page with something odd')
  }
  await node.changes.make(() => create('first'))
  await node.changes.make(() => create('second'))
  expect(nameOf('second')).toBe('second')
})

test('a change that is refused half-way is undone, and the others in its commit stay', async () => {
  await node.changes.make(() => create('old'))
  // Looks the community up before the renaming, so that the undo also has to correct what the node
  // holds in memory.
  nameOf('old')
  const before = node.rows.latest
  // All three are queued before the commit starts, because it is scheduled with setImmediate, so
  // they share one.
  const results = await Promise.allSettled([
    node.changes.make(() => create('first')),
    node.changes.make(() => {
      create('old', 'renamed')
      create('second')
      throw new CoreError('no such message')
    }),
    node.changes.make(() => create('third')),
  ])
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  expect(['old', 'first', 'second', 'third'].map(nameOf)).toEqual(['old', 'first', undefined, 'third'])
  expect(announced).toEqual(['old', 'first', 'third'])
  // Four rows were written, but the two of the refused change gave their numbers back, which
  // leaves 2.
  expect(node.rows.latest).toBe(before + 2)
})

test('a message that is refused half-way doesn’t make the node load its community again', async () => {
  const { rows, changes, communities } = node
  const channelId = randomId()
  const scope = channelScope('garden', channelId)
  await changes.make(() => {
    create('garden')
    rows.put(scope, channel, channelId, { ...newChannel, name: 'roses' })
  })
  const loaded = communities.find('garden')
  const refused = changes.make(() => {
    rows.put(scope, message, randomId(), emptyOf(message.codec))
    rows.put(scope, channel, channelId, { ...newChannel, name: 'weeds' })
    rows.put('garden', member, 'eve', emptyOf(member.codec))
    create('garden', 'Desert')
    throw new CoreError('That file is no longer there.')
  })
  await expect(refused).rejects.toThrow()
  // with 50,000 members, loading takes half a second in which nobody else is answered
  expect(communities.find('garden')).toBe(loaded)
  expect(loaded?.get(channel, channelId)?.name).toBe('roses')
  expect(loaded?.about?.name).toBe('garden')
  expect(loaded?.get(member, 'eve')).toBeUndefined()
})

test('a community is whole again if another one was to take its place', async () => {
  const { rows, people, changes, communities } = node
  await changes.make(() => {
    create('garden')
    rows.put('garden', member, 'anna', emptyOf(member.codec))
  })
  const refused = changes.make(() => {
    const former = communities.find('garden')
    if (former) people.dissolve(former)
    create('garden')
    // Looks up the new community while the change is still open, so nothing kept from this may
    // survive the undo.
    communities.find('garden')
    throw new CoreError('no such message')
  })
  await expect(refused).rejects.toThrow()
  expect(communities.find('garden')?.get(member, 'anna')).toBeDefined()
})

test('the index of invite links is right after a change was undone', async () => {
  const { rows, people, changes } = node
  const link = { by: '', until: 0, movedTo: '', isPublic: false }
  const put = (code: string, communityId: string) => rows.put(linksScope, inviteLink, code, { ...link, communityId })
  await changes.make(() => put('first', 'garden'))
  // Covers the three kinds of writes to undo: a link that moves to another community, a new one,
  // and a removal.
  const refused = changes.make(() => {
    put('first', 'kitchen')
    put('second', 'garden')
    rows.remove(linksScope, inviteLink, 'first')
    throw new CoreError('no such message')
  })
  await expect(refused).rejects.toThrow()
  const codes = () => ['garden', 'kitchen'].map((id) => people.links.of(id).map(([code]) => code))
  expect(codes()).toEqual([['first'], []])
  // Moves the link for good after the undo: it has to leave the garden's list as well as enter the
  // kitchen's.
  await changes.make(() => put('first', 'kitchen'))
  expect(codes()).toEqual([[], ['first']])
})

test('on a full disk a change is undone as a whole, and the node goes on when there is room again', async () => {
  await node.changes.make(() => create('old'))
  // Leaves room for five more pages, too few for the long name below, so SQLite reports a full
  // disk.
  database.pragma(`max_page_count = ${Number(database.pragma('page_count', { simple: true })) + 5}`)
  const long = 'x'.repeat(100_000)
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await expect(node.changes.make(() => create('old', long))).rejects.toThrow(nodeDiskFull)
  expect(nameOf('old')).toBe('old')
  // The details from SQLite go to the log only, while the caller gets the general refusal.
  expect(log).toHaveBeenCalledWith('database or disk is full')
  database.pragma('max_page_count = 1000000')
  await node.changes.make(() => create('old', long))
  expect(nameOf('old')).toBe(long)
  // One entry for each of the two commits that succeeded; the failed one in between announced
  // nothing.
  expect(announced).toEqual(['old', 'old'])
})

const disk = openDisk(64)
afterAll(() => disk?.close())

test.runIf(disk)('a node with a full disk can start and delete, but stores nothing new', async () => {
  // The defaults are there for the types: without a disk, runIf skips the test.
  const { folder: onDisk = '', fill = () => {} } = disk ?? {}
  const reserve = new Reserve(onDisk)
  // Restarts the node on the small disk. Both steps go through the reserve, since opening and
  // loading have to work without free space too.
  const start = () => {
    database.close()
    database = reserve.runAlsoWhenFull(() => openDatabase(onDisk))
    node = reserve.runAlsoWhenFull(() => new HomeNode(database, 'http://127.0.0.1:1'))
  }
  start()
  await node.changes.make(() => create('old'))
  // The reserve has to be back in place before fill() uses up the rest of the disk.
  reserve.restore()
  database.close()
  fill()

  start()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const write = async () => {
    // Has no end of its own: it writes until a change is refused, which rejects the promise.
    for (let i = 0; ; i++) await node.changes.make(() => create(`new ${i}`, 'x'.repeat(10_000)))
  }
  await expect(write()).rejects.toThrow(nodeDiskFull)
  const remove = () => node.rows.remove('old', about, 'old')
  // Both share a commit. The removal may use the reserve, so the batch is split: the removal is
  // made there, and the other change is tried again without it and refused.
  const both = await Promise.allSettled([
    node.changes.make(() => create('more')),
    node.changes.make(remove, { removes: true }),
  ])
  expect(both.map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
  expect(['old', 'more'].map(nameOf)).toEqual([undefined, undefined])
  log.mockRestore()
})
