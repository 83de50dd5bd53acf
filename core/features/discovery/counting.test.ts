/*
 * Starts a home node on a temporary folder and writes a listed community with 3000 members
 * straight into its rows, without a listing request. Twenty equal requests for the listing then go
 * to the node at once. The calls of `isActiveIn` show how often the members were gone through:
 * twenty separate counts would make 60,000 calls, a shared one makes 3000.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { emptyOf, encode, make } from '../../../src/core_bridge/wire'
import { randomId } from '../../model/ids'
import { linksScope } from '../../model/kind'
import { about, member } from '../../model/rows'
import { openDatabase } from '../../node/database'
import { HomeNode } from '../../node/home_node'
import { questionOf } from '../../page/connections'
import { passOn } from '../../protocol/node_operations'
import { listing } from './model'
import { serveDiscovery } from './node'

test('the members of a listed community are counted once for all who ask at the same moment', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-counting-'))
  const database = openDatabase(folder)
  const node = new HomeNode(database, 'http://127.0.0.1:1')
  serveDiscovery(node)
  const [communityId, eve] = [randomId(), randomId()]
  await node.changes.make(() => {
    node.rows.put(communityId, about, communityId, make(about.codec, { kind: 'community' }))
    node.rows.put(linksScope, listing, communityId, emptyOf(listing.codec))
    for (const id of [eve, ...Array.from({ length: 2999 }, randomId)])
      node.rows.put(communityId, member, id, emptyOf(member.codec))
  })
  // `serveDiscovery` holds the same `people` object and looks up the method at the call, so a spy
  // set afterwards still sees the count.
  const count = vi.spyOn(node.people, 'isActiveIn')
  const signedIn = { from: '', accountId: eve, deviceId: '' }
  const connection = { from: '', challenge: undefined, signedIn, feed: undefined, close() {} }
  const { number } = core.myListing
  const question = { id: randomId(), operation: number, args: questionOf(core.myListing, { communityId }) }
  const ask = () => node.ask(passOn.number, encode(passOn.args, question), connection)
  // The first request stores the promise of its count before that has ended, and the others find
  // and await it.
  await Promise.all(Array.from({ length: 20 }, ask))
  // fifty thousand members take a moment, and a single member can ask thousands of times
  expect(count).toHaveBeenCalledTimes(3000)
  database.close()
  rmSync(folder, { recursive: true })
})
