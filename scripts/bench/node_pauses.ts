/** How long a change blocks the node while many members of its community are online, compared with few. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { serveFeatures } from '../../core/features/on_node'
import { permissionBits } from '../../core/model/community'
import { randomId } from '../../core/model/ids'
import { channelScope } from '../../core/model/kind'
import { about, channel, member, membership, newChannel, role } from '../../core/model/rows'
import type { Connection } from '../../core/node/connection'
import { openDatabase } from '../../core/node/database'
import { HomeNode } from '../../core/node/home_node'
import { betweenVersions } from '../../core/protocol/node_operation'
import { news, passOn } from '../../core/protocol/node_operations'
import * as core from '../../src/core_bridge/core'
import type { Operation } from '../../src/core_bridge/operations'
import { emptyOf, encode } from '../../src/core_bridge/wire'
import { atMost, measure, printStep } from './shared/measure'

/** The longest time for which the work blocks this process. */
const longestPauseIn = async (work: () => Promise<unknown>) => {
  let longest = 0
  let last = performance.now()
  let hasEnded = false
  // Runs once in each turn of the event loop, because it queues itself again with setImmediate.
  // The time between two runs is therefore about how long other code held the thread: runs at 10,
  // 11 and 61 ms make `longest` 50.
  const checkPause = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
    if (!hasEnded) setImmediate(checkPause)
  }
  // Called before the work, so that `last` is fresh and a check is already queued when the work's
  // synchronous part begins.
  checkPause()
  await work()
  await wait(1500) // the node sends the news to all members after the answer
  // Without this the checks would queue each other forever and keep the process from ending.
  hasEnded = true
  return longest
}

/** Starts a node in this process. It has one community, whose members are all online and ask for its news. */
const startNode = async (people: number, channels: number) => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-pauses-'))
  const unusedAddress = 'http://127.0.0.1:1'
  const node = new HomeNode(openDatabase(folder), unusedAddress)
  serveFeatures(node)
  const communityId = randomId()
  const memberIds = Array.from({ length: people }, randomId)
  const channelIds = Array.from({ length: channels }, randomId)
  // The owner is the first member, and `changeAsOwner` relies on that: it uses the first
  // connection, and the connections keep the order of `memberIds`.
  const [ownerId = ''] = memberIds
  await node.changes.make(() => {
    const garden = { ...emptyOf(about.codec), kind: 'community' as const, name: 'Garden', ownerId }
    node.rows.put(communityId, about, communityId, garden)
    const everyone = { ...emptyOf(role.codec), name: 'everyone', permissions: permissionBits({ send: true }) }
    node.rows.put(communityId, role, '0', everyone)
    for (const id of memberIds) {
      node.rows.put(communityId, member, id, { ...emptyOf(member.codec), joinedAt: 1 })
      // The reverse of the row above: it lies under the person's own id and has the community as
      // its key.
      node.rows.put(id, membership, communityId, { code: '' })
    }
    for (const [position, id] of channelIds.entries()) {
      node.rows.put(channelScope(communityId, id), channel, id, { ...newChannel, name: `${position}`, position })
    }
  })
  // These connections have no socket: closing one does nothing, and `follow` drops the answers it
  // gets.
  const connections = memberIds.map((accountId): Connection => {
    const signedIn = { accountId, deviceId: accountId, from: accountId }
    return { from: accountId, challenge: undefined, signedIn, feed: undefined, close() {} }
  })
  /** Asks for news until the process ends: the node answers each question when something has changed. */
  const follow = async (connection: Connection) => {
    const start = { after: 0, copies: [], past: undefined, needsAll: true, skipped: [] }
    for (let first = true; ; first = false) {
      // Only the first question has a start, from 0 and with `needsAll`; later ones leave it
      // undefined. Since each answer is awaited, `follow` has one open question at a time for its
      // connection.
      const message = encode(news.args, { start: first ? start : undefined })
      await node.table.answer(news.number, message, connection)
    }
  }
  for (const connection of connections) {
    node.signedIn.add(connection)
    // Not awaited, since `follow` loops without end and `startNode` would never return.
    void follow(connection)
  }
  await wait(3000) // until all of them have the community
  const changeAsOwner = async <A, R>(operation: Operation<A, R>, args: A) => {
    // Two layers: the operation's own arguments are encoded first, then packed into the arguments
    // of `passOn` with the operation's number and a fresh id.
    const inner = encode(betweenVersions(operation).args, args)
    const message = encode(passOn.args, { id: randomId(), operation: operation.number, args: inner })
    const [owner] = connections
    if (owner) await node.table.answer(passOn.number, message, owner)
  }
  return { communityId, channelIds, changeAsOwner, end: () => rmSync(folder, { recursive: true, force: true }) }
}

const pausesAmong = async (people: number, channels: number) => {
  const { communityId, channelIds, changeAsOwner, end } = await startNode(people, channels)
  const [first = ''] = channelIds
  const last = channelIds.at(-1) ?? ''
  // Moves the last channel to the front: with 100 channels, from position 99 to 0, past all
  // others.
  const move = await longestPauseIn(() =>
    changeAsOwner(core.moveChannel, { communityId, channelId: last, position: 0 }),
  )
  const topic = await longestPauseIn(() =>
    changeAsOwner(core.setChannelTopic, { communityId, channelId: first, topic: 'new' }),
  )
  end()
  return { move, topic }
}

printStep('starting two nodes with many people')
/**
 * The elements are evaluated in order, so the second node starts only after the first has been
 * measured. Both live in this process, and work for one would lengthen the pauses measured for the
 * other.
 */
const [few, many] = [await pausesAmong(100, 100), await pausesAmong(2000, 100)]
/**
 * With 4 ms among few and 60 ms among many this gives 15 and the note "60 ms", which is within the
 * goal of 25.
 */
const ratio = (what: keyof typeof few) => [many[what] / few[what], `${many[what].toFixed(0)} ms`] as const
// 20 times the people may cost 20 times the work, and a little more
const mostGrowth = atMost(25)
// The pauses are already known here, so the work given to `measure` only divides them.
await measure("the node's pause when a channel is moved while 2,000 are online, against 100", mostGrowth, () =>
  ratio('move'),
)
await measure("the node's pause when a channel gets a topic while 2,000 are online, against 100", mostGrowth, () =>
  ratio('topic'),
)
