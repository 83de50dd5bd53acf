/*
 * Runs read marks and message operations through people who are connected to a test node. The
 * first three tests share one node, and the last two start another and end it themselves. Where a
 * test needs more marks than reading would make, it puts the rows into the node directly. It then
 * polls, because marks reach the node and the pages some time after the call that changes them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { make } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { shortestMs } from '../../../tests/shortest_ms'
import { randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { threadMark } from '../../model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('a reply in a thread notifies the author of its first message, and stays unread until they open the thread', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const question = await room.say(ben, 'Who has a ladder?')
  await room.lines(anna)
  await ben.ask(core.newMessages)
  await anna.ask(core.sendReply, { ...room, threadId: question, text: 'I do' })
  await ben.ask(core.sync)
  // For an array, toMatchObject also compares the length, so the reply has to be the only new
  // message.
  expect(await ben.ask(core.newMessages)).toMatchObject([{ text: 'I do', mentionsMe: true, threadId: question }])

  // reading the channel doesn't read the thread, also after a restart
  await ben.ask(core.markRead, room)
  // The reply is the first message in the thread that is for Ben, so markRead sets the thread's
  // mark to one below the reply's `born`. The channel is read, but this one mention is still
  // beyond the mark.
  const waiting = { unreadCount: 1, mentionCount: 1, callingThread: question }
  expect(await room.channel(ben)).toMatchObject(waiting)
  // Puts a message after the reply. The second markRead takes the channel's own mark past the
  // reply, so from here only the thread's mark keeps the reply unread.
  await room.say(anna, 'Hello all')
  await room.lines(ben)
  await ben.ask(core.markRead, room)
  ben.close()
  await ben.open()
  await expect.poll(() => room.channel(ben)).toMatchObject(waiting)

  // forums show the count too, and update it after events
  ben.events.splice(0)
  // The channel was read up to 'Hello all', which is newer than the reply. The thread therefore
  // needs no mark: setMark gets 0 and removes it. That counts as a change, so the community's id
  // is emitted.
  await ben.ask(core.markThreadRead, { ...room, threadId: question })
  await expect.poll(() => ben.events).toContain(room.communityId)
  const nothing = { unreadCount: 0, mentionCount: 0, callingThread: '' }
  expect(await room.channel(ben)).toMatchObject(nothing)
  ben.close()
  await ben.open()
  expect(await room.channel(ben)).toMatchObject(nothing)
})

test('nobody slows down a window by mentioning its person in a thousand threads', async () => {
  const [anna, ben, ...others] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dan', 'Eve', 'Fay')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, ...others)
  const threadId = await room.say(anna, 'A thread')
  const reply = async (person: Person) => {
    await person.ask(core.sync)
    for (let i = 0; i < 110; i++) await person.ask(core.sendReply, { ...room, threadId, text: `<@${ben.id}> ${i}` })
  }
  await Promise.all(others.map(reply))
  const scope = channelScope(room.communityId, room.channelId)
  // With the real thread these are 1000 marks, as many as `mostMarks` allows. They are put as rows
  // because the node's check refuses a mark whose thread isn't a message of the channel.
  await node.alter((rows) => {
    for (const id of [threadId, ...Array.from({ length: 999 }, randomId)])
      rows.put(ben.id, threadMark, `${scope}/${id}`, { upTo: 1 })
  })
  // Four people send 110 replies each, and each reply mentions Ben: 4 × 110 = 440.
  await expect.poll(async () => (await room.channel(ben))?.mentionCount).toBe(440)
  expect(await shortestMs(() => ben.communities())).toBeLessThan(80)
})

test('a link preview is removed when its link is edited away', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const room = await Room.create(anna)
  const address = 'https://garden.example/roses'
  const linkPreview = make(core.LinkPreviewView, { address, title: 'Roses' })
  const queued = { ...room, text: `Look: ${address}`, linkPreview, files: [], fallbackText: '' }
  // The returned id is used twice: as the local id when the message is sent, and as the message's
  // id when it is edited.
  const messageId = await anna.ask(core.queueMessage, queued)
  await anna.ask(core.sendQueued, { localId: messageId })
  expect(await room.lines(anna)).toMatchObject([{ linkCard: { title: 'Roses' } }])
  await anna.ask(core.editMessage, { ...room, messageId, text: 'Never mind' })
  const [line] = await room.lines(anna)
  expect(line?.linkCard).toBeUndefined()
})

test('somebody with unread mentions in a thousand threads can go on after reading them', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const anna = await Person.create('Anna', paced)
  const room = await Room.create(anna)
  await room.say(anna, 'Hello')
  await paced.alter((rows) => {
    const scope = channelScope(room.communityId, room.channelId)
    for (let i = 0; i < 1000; i++) rows.put(anna.id, threadMark, `${scope}/${randomId()}`, { upTo: 1 })
  })
  await anna.ask(core.sync)
  // None of the marked threads has an unread mention, so markRead removes all 1000 marks, one
  // decision each, without waiting for them. The message and the new room after it must still be
  // accepted.
  await anna.ask(core.markRead, room)
  await room.say(anna, 'Still here')
  await Room.create(anna)
  // Counts only rows that still have a value, so 0 means that every removal has arrived.
  const isRead = () => paced.select('SELECT count(*) FROM rows WHERE kind = ? AND value IS NOT NULL', threadMark.number)
  await expect.poll(isRead).toEqual([0])
  await paced.end()
})

test('somebody who reads hundreds of messages in a minute can go on changing other things', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const anna = await Person.create('Anna', paced)
  // stands for read marks, which change as quickly when others write as quickly
  for (let i = 0; i < 400; i++) await anna.ask(core.setStatus, { status: i % 2 === 0 ? 'dnd' : 'online' })
  // The status alternated between two values, so each of the 400 requests was a real change. One
  // more change of another kind must still go through.
  await Room.create(anna)
  anna.close()
  await paced.end()
})
