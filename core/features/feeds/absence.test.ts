/*
 * Checks what somebody finds after being away for 151 messages: exact counts, but a limited list
 * of notifications.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('after a long absence people are notified of the newest messages and of all mentions, and see how many are unread', async () => {
  const [ada, ben] = await Person.gather(node, 'Ada', 'Ben')
  const room = await Room.create(ada)
  await room.addMembers(ada, ben)
  await ben.ask(core.sync)
  ben.close()
  // The mention is the oldest missed message, so a plain selection of the newest ones would lose
  // it.
  await room.say(ada, `<@${ben.id}> are you there?`)
  for (let i = 1; i <= 150; i++) await room.say(ada, `message ${i}`)
  await ben.open()
  const { unreadCount, mentionCount } = (await room.channel(ben)) ?? {}
  expect({ unreadCount, mentionCount }).toEqual({ unreadCount: 151, mentionCount: 1 })
  const notified = await ben.ask(core.newMessages)
  // Far fewer than the 151 unread messages, yet the old mention still comes first.
  expect(notified.length).toBeLessThan(50)
  expect(notified[0]).toMatchObject({ mentionsMe: true })
  expect(notified.at(-1)).toMatchObject({ text: 'message 150', mentionsMe: false })
  await room.say(ada, 'one more')
  // The next message adds to the count from the absence: 151 + 1 = 152.
  expect(await room.channel(ben)).toMatchObject({ unreadCount: 152 })
  await ben.ask(core.markRead, { ...room })
  expect(await room.channel(ben)).toMatchObject({ unreadCount: 0, mentionCount: 0 })
})
