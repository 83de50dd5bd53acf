/*
 * Checks that the review after a commit stays cheap and still removes a device that may no longer
 * listen. It runs a real `HomeNode` on a database in a temporary folder, seats one person in a
 * voice channel, and then commits two changes: a new nickname for somebody else, and the removal
 * of the seated device. The first must leave the person seated and the second must not, both
 * without a call of `Community.readers`.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { emptyOf, encode, make } from '../../../src/core_bridge/wire'
import { Community } from '../../model/community'
import { randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { Device, Profile, toKnownProfile } from '../../model/profile'
import { about, channel, member, newChannel, noAbout, profile } from '../../model/rows'
import { openDatabase } from '../../node/database'
import { HomeNode } from '../../node/home_node'
import { serveVoice, voiceRoomsOf } from './node'

test('a change of any member doesn’t make the node work out the readers of all busy voice channels', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-review-'))
  const database = openDatabase(folder)
  const node = new HomeNode(database, 'http://127.0.0.1:1')
  serveVoice(node)
  // Each review ends by telling the relay about the room, and this test is not about the relay.
  vi.spyOn(node.relay, 'updateCall').mockImplementation(() => {})
  const [communityId, channelId, accountId] = [randomId(), randomId(), randomId()]
  const [deviceId, other] = [randomId(), randomId()]
  const scope = channelScope(communityId, channelId)
  // Stores the person's profile with a single device, which counts as removed once `removedAt` is
  // given.
  const put = (removedAt?: number) => {
    const devices = [make(Device, { id: deviceId, removedAt })]
    const known = toKnownProfile({ content: encode(Profile, make(Profile, { devices })), signature: new Uint8Array() })
    return node.changes.make(() => node.rows.put(communityId, profile, accountId, known))
  }
  await node.changes.make(() => {
    node.rows.put(communityId, about, communityId, { ...noAbout, kind: 'community' })
    node.rows.put(scope, channel, channelId, { ...newChannel, isVoice: true })
    for (const id of [accountId, other]) node.rows.put(communityId, member, id, emptyOf(member.codec))
  })
  await put()
  const rooms = voiceRoomsOf(node)
  // Seats the person directly, without the guards of `enterVoice`.
  rooms.enter({ from: '', accountId, deviceId }, scope)
  // Set after the preparations, so that just the two changes below count.
  const readers = vi.spyOn(Community.prototype, 'readers')
  const renamed = { ...emptyOf(member.codec), nickname: 'Zoe' }
  await node.changes.make(() => node.rows.put(communityId, member, other, renamed))
  expect(rooms.talkerOf(accountId)).toBeDefined()
  // This removal proves that reviews really run; otherwise the check of `readers` would pass for
  // nothing.
  await put(Date.now())
  expect(rooms.talkerOf(accountId)).toBeUndefined()
  // with 20,000 members and 20 such channels that takes 60 ms, and anybody can do it all the time
  expect(readers).not.toHaveBeenCalled()
  database.close()
  rmSync(folder, { recursive: true })
})
