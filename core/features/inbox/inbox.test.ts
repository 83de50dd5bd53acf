/*
 * Checks the list of mentions and replies, and the thread named by a pinned message, with two
 * people on one node. The node starts before the test and ends after it, and each person syncs
 * before reading what the other has done.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('mentions and replies are listed, also from threads; a pinned reply names its thread', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const root = await room.say(ben, 'Who waters?')
  await anna.ask(core.sync)
  await room.say(anna, 'Not me', root)
  await room.say(anna, `<@${ben.id}> does`)
  await room.say(anna, 'Nobody in particular')
  await anna.ask(core.sendReply, { ...room, threadId: root, text: 'Or do you?' })
  await ben.ask(core.sync)
  const items = await ben.ask(core.mentions, { limit: 100 })
  // Newest first. "Nobody in particular" is missing, since it neither names Ben nor answers him.
  expect(items.map(({ kind, text, threadId }) => [kind, text, threadId])).toEqual([
    ['reply', 'Or do you?', root],
    ['mention', '@Ben does', ''],
    ['reply', 'Not me', ''],
  ])
  expect(await ben.ask(core.mentions, { limit: 1 })).toHaveLength(1)

  // The newest item is the reply in the thread, so the pin has to name `root`.
  await anna.ask(core.pinMessage, { ...room, messageId: items[0]?.messageId ?? '', pinned: true })
  await ben.ask(core.sync)
  expect(await ben.ask(core.pinnedMessages, { ...room })).toMatchObject([{ threadId: root, pinnedBy: 'Anna' }])
})
