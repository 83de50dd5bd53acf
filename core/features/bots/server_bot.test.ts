/*
 * Checks by measured time that a ServerBot reads its stored keys once and afterwards only those
 * that were added since, by opening messages in a database with 10,000 keys for one bot.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { emptyOf } from '../../../src/core_bridge/wire'
import { randomId } from '../../model/ids'
import { randomBytes } from '../../model/keys'
import { channelScope } from '../../model/kind'
import { about, channel, member, message, newChannel, noAbout, sealedKey } from '../../model/rows'
import { openDatabase } from '../../node/database'
import { HomeNode } from '../../node/home_node'
import { Bot } from './model'
import { ServerBot } from './server_bot'

test('a bot that has got thousands of keys doesn’t read all of them again for each message', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velwyn-keys-'))
  const database = openDatabase(folder)
  const node = new HomeNode(database, 'http://127.0.0.1:1')
  const [communityId, channelId, botId] = [randomId(), randomId(), randomId()]
  const key = { ...emptyOf(sealedKey.codec), communityId, signature: randomBytes(64) }
  // The bot needs its member row and its place among the channel's readers, since `open` returns
  // before reading any keys if the bot may not view the channel.
  await node.changes.make(() => {
    node.rows.put(communityId, about, communityId, { ...noAbout, kind: 'community' })
    node.rows.put(communityId, member, botId, { ...emptyOf(member.codec), botKind: 'node' })
    const row = { ...newChannel, serverReaders: [botId] }
    node.rows.put(channelScope(communityId, channelId), channel, channelId, row)
    // Keys are stored under the bot's id, the scope from which ServerBot reads its changes.
    for (let i = 0; i < 10_000; i++) node.rows.put(botId, sealedKey, randomId(), key)
  })
  const secrets = { signSecret: randomBytes(32), sealSecret: randomBytes(32) }
  const bot = new ServerBot(node, botId, { ...emptyOf(Bot), ...secrets, communityId })
  const community = node.communities.find(communityId)
  if (!community) throw new Error('no community')
  const timeToOpen = async () => {
    const began = performance.now()
    const identity = { community, channelId, kind: message.number, id: randomId(), belongsTo: '' }
    await bot.open(identity, { ...emptyOf(message.codec), authorId: randomId() })
    return performance.now() - began
  }
  const first = await timeToOpen()
  // The faster of two later runs counts, so one chance pause doesn't fail the test. If the first
  // took 100 ms, the limit is 5 ms.
  expect(Math.min(await timeToOpen(), await timeToOpen())).toBeLessThan(first / 20)
  database.close()
  rmSync(folder, { recursive: true })
})
