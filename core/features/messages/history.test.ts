/*
 * Checks what people see of a channel's past: scrolling back, search, pins, threads, quotes and
 * the hint that older messages are missing. The tests share one node, but each gathers its own
 * people and creates its own room. Whether a room is encrypted decides what to expect: with
 * `encrypted: false` people who join late can read what was written before, otherwise they can't.
 * The first test stops the node and has to start it again for those that follow. Where a change
 * has to reach another person's page first, the tests poll instead of asking once.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { emptyOf } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { ChannelRight } from '../../model/community'
import { randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { message } from '../../model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('people who join get the newest messages first, and older ones when they scroll back', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { encrypted: false })
  const ids: string[] = []
  // One after the other, so that the order is certain: `ids[149]` belongs to 'message 149', the
  // last one, to which the replies go.
  for (let i = 0; i < 150; i++) ids.push(await room.say(anna, `message ${i}`))
  // replies in threads don't count towards the limit of the main list
  for (let i = 0; i < 60; i++) await anna.ask(core.sendReply, { ...room, threadId: ids[149] ?? '', text: `reply ${i}` })
  await room.addMembers(anna, ben)
  // Messages from before Ben joined don't count as unread for him.
  expect(await room.channel(ben)).toMatchObject({ unreadCount: 0 })

  const newest = await room.lines(ben, 100)
  // Of the 150 messages these are 50 to 149. If the 60 replies counted, only 40 messages would
  // fit.
  expect(newest).toHaveLength(100)
  expect(newest.at(-1)).toMatchObject({ text: 'message 149', replyCount: 60 })
  // The larger limit makes the page fetch the 50 older messages too. All 150 have to be there in
  // order, without gaps or duplicates where the two parts meet.
  expect((await room.lines(ben, 200)).map(({ text }) => text)).toEqual(ids.map((_id, i) => `message ${i}`))

  // all of it is on the device now
  await node.kill()
  // Opened again while the node is down, Ben's page can answer only from its own store.
  ben.close()
  await ben.open()
  const { lines } = await ben.ask(core.linesUpdate, { ...room, limit: undefined, token: '' })
  expect(lines).toHaveLength(150)
  // The tests below use the same node.
  await node.start()
})

test('people scroll back over thousands of messages that their device can’t read', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'before')
  await ben.ask(core.sync)
  await node.alter((rows) => {
    const scope = channelScope(room.communityId, room.channelId)
    // Written straight into the node's rows, between 'before' and 'after'. Each is sealed with a
    // random id, for which no device has a key.
    for (let i = 0; i < 5000; i++)
      rows.put(scope, message, randomId(), { ...emptyOf(message.codec), authorId: anna.id }, { sealedWith: randomId() })
  })
  await room.say(anna, 'after')
  // The tablet starts without a copy of the channel. To reach 'before' it has to get past all 5000
  // unreadable messages, and none of them may show up as a line.
  const tablet = await ben.onAddedDevice()
  await expect.poll(() => room.texts(tablet)).toEqual(['before', 'after'])
})

test('messages are found by search, and everybody sees the pinned ones', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  // The room is encrypted, so Ben, who joins afterwards, can't read this one. It is pinned and
  // searched for below all the same.
  const hidden = await room.say(anna, 'Apple pie, before Ben came')
  await room.addMembers(anna, ben)
  const recipe = await room.say(anna, 'Grandmother’s APPLE strudel')
  for (let i = 0; i < 3; i++) await room.say(ben, `pear ${i}`)
  // The order matters: the recipe is pinned last and is therefore expected first in the list.
  for (const messageId of [hidden, recipe]) await anna.ask(core.pinMessage, { ...room, messageId, pinned: true })
  await ben.ask(core.sync)
  // Capitals and extra spaces in the query make no difference.
  expect(await ben.ask(core.searchMessages, { ...room, query: ' apple  strudel' })).toMatchObject([
    { text: 'Grandmother’s APPLE strudel', channelName: 'general', authorName: 'Anna', channelId: room.channelId },
  ])
  // Anna finds both, since she could read the first message too.
  expect(await anna.ask(core.searchMessages, { ...room, query: 'apple' })).toHaveLength(2)
  // Ben learns that the older message is pinned, but gets no line for it, as his device can't read
  // it.
  expect(await ben.ask(core.pinnedMessages, room)).toMatchObject([
    { messageId: recipe, pinnedBy: 'Anna', line: { text: 'Grandmother’s APPLE strudel', pinned: true } },
    { messageId: hidden, line: undefined },
  ])
  await expect(ben.ask(core.pinMessage, { ...room, messageId: recipe, pinned: false })).rejects.toThrow("You can't pin")
})

test('a thread opens whole, however long ago it began', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { encrypted: false })
  const old = await room.say(anna, 'Who has a ladder?')
  await anna.ask(core.sendReply, { ...room, threadId: old, text: 'I do' })
  // Pushes the beginning of the thread far out of the newest messages, which are what Ben's page
  // gets first.
  for (let i = 0; i < 250; i++) await room.say(anna, `message ${i}`)
  await room.addMembers(anna, ben)
  const thread = async (person: Person) => {
    const { lines } = await person.ask(core.threadLines, { ...room, threadId: old, token: '' })
    return lines?.map(({ text }) => text)
  }
  // Loads just the end of the channel, so that the thread can't come from lines that are already
  // there.
  await room.lines(ben, 10)
  expect(await thread(ben)).toEqual(['Who has a ladder?', 'I do'])
  // The same for Anna, who wrote it all: after opening again, her page has to find the thread in
  // the device's store.
  anna.close()
  await anna.open()
  expect(await anna.ask(core.searchMessages, { ...room, query: 'i do' })).toMatchObject([{ threadId: old }])
  expect(await thread(anna)).toEqual(['Who has a ladder?', 'I do'])
})

test('a reply quotes its message, however old, also after it was edited or deleted', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna, { encrypted: false })
  const old = await room.say(anna, 'long ago')
  // With 30 messages in between, the quoted one isn't among the 10 lines that Ben asks for below.
  for (let i = 0; i < 30; i++) await room.say(anna, `message ${i}`)
  await room.addMembers(anna, ben)
  await room.say(anna, 'remember?', old)
  const quoted = async () => (await room.lines(ben, 10)).at(-1)?.reply
  expect(await quoted()).toMatchObject({ messageId: old, authorName: 'Anna', text: 'long ago', kind: 'text' })
  await anna.ask(core.editMessage, { ...room, messageId: old, text: 'long, long ago' })
  // The quote follows the edited message. It isn't a copy from the time of the reply.
  await expect.poll(quoted).toMatchObject({ text: 'long, long ago' })
  await anna.ask(core.deleteMessage, { ...room, messageId: old })
  // The reply itself stays, and its quote says that the message is gone, without the old text.
  await expect.poll(quoted).toMatchObject({ text: '', kind: 'deleted' })
})

test('people who joined late, or came back by their recovery words, are told that there are older messages', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.lines(anna)
  expect(await anna.ask(core.earlierMessages, room)).toBe('nothing')
  await room.say(anna, 'Only for us')
  await room.addMembers(anna, ben)
  // without waiting for the copy of the channel
  expect(await ben.ask(core.earlierMessages, room)).toBe('before_person')
  // The new device has Anna's account, but not the keys of earlier messages.
  const restored = await anna.onNewDevice()
  for (const person of [ben, restored]) expect(await room.texts(person)).toEqual([])
  expect(await ben.ask(core.earlierMessages, room)).toBe('before_person')
  // Anna was a member when the message was written, so here the reason is the device. For Ben it
  // is that he wasn't there yet.
  expect(await restored.ask(core.earlierMessages, room)).toBe('before_device')
  expect(await anna.ask(core.earlierMessages, room)).toBe('nothing')
  // if a person gets access to a channel later, the reason isn't their device
  const staff = { communityId: room.communityId, name: 'staff', encrypted: true, isPrivate: true, roleIds: [] }
  // A second, private channel in the same community. Ben is a member already, but has no access to
  // it when Anna writes.
  const back = new Room(room.communityId, await anna.ask(core.createChannel, staff))
  await back.say(anna, 'Only for me')
  // Allows Ben to view the channel and denies nothing, so he gets in without any role.
  const letIn = { kind: 'member', targetId: ben.id, allow: ChannelRight.view, deny: 0 } as const
  await anna.ask(core.setChannelOverwrite, { ...back, ...letIn })
  expect(await back.texts(ben)).toEqual([])
  expect(await ben.ask(core.earlierMessages, back)).toBe('before_person')
  // messages in the device's store that aren't loaded yet aren't missing
  anna.close()
  await anna.open()
  expect(await anna.ask(core.earlierMessages, room)).toBe('nothing')
})
