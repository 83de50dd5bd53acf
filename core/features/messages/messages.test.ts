/*
 * Lets people read and write through a running node and compares what each of them is shown. The
 * node, Anna and Ben are shared by most of the tests, so a test that disconnects somebody or
 * replaces the clock puts that back before it ends. Each test makes a room of its own, which keeps
 * messages and unread counts apart. What reaches another person by signal is awaited with
 * `expect.poll`, while the result of an operation that was just awaited is compared at once. The
 * test of the pace needs a node with altered source and starts its own, and the last one writes
 * rows straight into the shared node.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { emptyOf } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { shortestMs } from '../../../tests/shortest_ms'
import { randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { message, Reaction, vote, voteId } from '../../model/rows'

let node: TestNode
let anna: Person
let ben: Person

beforeAll(async () => {
  // Both people are created against the node, so it must be running first. They don't depend on
  // each other and are created together.
  node = await TestNode.start()
  ;[anna, ben] = await Promise.all([Person.create('Anna', node), Person.create('Ben', node)])
})
afterAll(() => node.end())

test('two people read the same at every step, and the node reads none of it', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // Fails unless both pages show the same lines, and returns Ben's, so `mine` in the expectations
  // below means Ben.
  const same = async () => {
    const [hers, his] = await Promise.all([room.lines(anna), room.lines(ben)])
    const shown = (lines: readonly core.LineView[]) =>
      lines.map(({ id, text, authorName, edited, withdrawn, reply, reactions, replyCount }) => {
        // `mine` is left out on purpose: it depends on the reader, and after Anna takes her
        // reaction back it differs between the two pages.
        const marks = reactions.map(({ emoji, count, personNames }) => ({ emoji, count, personNames }))
        return { id, text, authorName, edited, withdrawn, reply, marks, replyCount }
      })
    expect(shown(his)).toEqual(shown(hers))
    return his
  }

  const question = await room.say(anna, 'Wann blühen die Heckenrosen?')
  await same()
  const answer = await room.say(ben, 'Im Wonnemonat, sagt Oma.', question)
  expect((await same()).map(({ text, reply }) => [text, reply?.text])).toEqual([
    ['Wann blühen die Heckenrosen?', undefined],
    ['Im Wonnemonat, sagt Oma.', 'Wann blühen die Heckenrosen?'],
  ])

  // One emoji to the reader, but three code points and five UTF-16 units, so a check that counted
  // characters would refuse it.
  const emoji = '🧑‍🌾'
  await anna.ask(core.react, { ...room, messageId: answer, emoji, added: true })
  await ben.ask(core.react, { ...room, messageId: answer, emoji, added: true })
  await ben.ask(core.editMessage, { ...room, messageId: answer, text: 'Im Juniregen.' })
  await ben.ask(core.sendReply, { ...room, threadId: question, text: 'Frag Gärtner Pötschke' })
  const [first, second] = await same()
  // The reply in the thread isn't a line of the channel. It shows there only as a count at its
  // first message.
  expect(first?.replyCount).toBe(1)
  expect(second).toMatchObject({ text: 'Im Juniregen.', edited: true, reactions: [{ emoji, count: 2, mine: true }] })
  const thread = await anna.ask(core.threadLines, { ...room, threadId: question, token: '' })
  expect(thread.lines?.map(({ text }) => text)).toEqual(['Wann blühen die Heckenrosen?', 'Frag Gärtner Pötschke'])

  // Anna's reaction goes and Ben's stays, so the count falls from 2 to 1.
  await anna.ask(core.react, { ...room, messageId: answer, emoji, added: false })
  await anna.ask(core.deleteMessage, { ...room, messageId: question })
  // A deleted message keeps its place as an empty line, so `gone` is still the first. The quote in
  // the answer loses its text too, or the deleted words would live on there.
  const [gone, kept] = await same()
  expect(gone).toMatchObject({ text: '', withdrawn: true })
  expect(kept).toMatchObject({ reactions: [{ count: 1 }], reply: { kind: 'deleted', text: '' } })
  // an answer can be sent though its message was deleted meanwhile
  await room.say(ben, 'Schade!', question)
  expect((await room.lines(anna)).at(-1)).toMatchObject({ text: 'Schade!', reply: { kind: 'deleted' } })

  for (const said of ['Heckenrosen', 'Wonnemonat', 'Juniregen', 'Pötschke', emoji]) {
    // Latin-1 turns every byte into one character. The "ö", two bytes in UTF-8, is therefore
    // searched for as two characters, which matches only if the node's files are given in the same
    // form.
    expect(node.files).not.toContain(Buffer.from(said).toString('latin1'))
  }
})

test('unread messages are counted until they are read, and notify once', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  expect(await room.channel(ben)).toMatchObject({ unreadCount: 0, canSend: true, hasKeys: true })
  // Asking hands out what is waiting, so that the request further down returns just the two
  // messages sent here.
  await ben.ask(core.newMessages)
  // Joining may have caused events already. Without emptying the list, the poll below could
  // succeed before any message has arrived.
  ben.events.length = 0
  await room.say(anna, 'Good morning')
  await room.say(anna, `Are you there, <@${ben.id}>?`)
  await expect.poll(() => ben.events).toContain(room.communityId)
  expect(await room.channel(ben)).toMatchObject({ unreadCount: 2, mentionCount: 1 })
  // `toMatchObject` ignores further fields of an object but not further items of a list, so this
  // also proves that there are exactly two.
  expect(await ben.ask(core.newMessages)).toMatchObject([
    { text: 'Good morning', authorName: 'Anna', communityName: 'Garden', channelName: 'general', mentionsMe: false },
    { mentionsMe: true },
  ])
  // Handing a message out is separate from reading it: nothing is left to notify, although
  // `markRead` comes only afterwards.
  expect(await ben.ask(core.newMessages)).toEqual([])
  await ben.ask(core.markRead, room)
  expect(await room.channel(ben)).toMatchObject({ unreadCount: 0, mentionCount: 0 })
})

test('somebody who joins again has no unread messages from the time in between', async () => {
  // In an open channel no key is needed for what was written while Ben was away, so he can read
  // "he is gone" after he has joined again and the test can tell "readable" from "unread".
  const room = await Room.create(anna, { encrypted: false })
  await room.addMembers(anna, ben)
  await room.say(anna, 'see you')
  await room.lines(ben)
  await ben.ask(core.markRead, room)
  await ben.ask(core.leaveCommunity, room)
  await room.say(anna, 'he is gone')
  await room.addMembers(anna, ben)
  expect(await room.channel(ben)).toMatchObject({ unreadCount: 0 })
  expect(await room.texts(ben)).toEqual(['see you', 'he is gone'])
})

test('notifications, quotes and search results show mentioned people by name', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await ben.ask(core.newMessages)
  const question = await room.say(anna, `Are you there, <@${ben.id}>?`)
  const named = { text: 'Are you there, @Ben?' }
  // Each request takes messages out, but polling loses nothing: early requests get an empty list,
  // and the first one that gets the message ends the poll.
  await expect.poll(() => ben.ask(core.newMessages)).toMatchObject([named])
  await room.say(ben, 'Yes', question)
  expect((await room.lines(anna)).at(-1)?.reply).toMatchObject(named)
  // The stored text holds Ben's id, so the query can match only if the search looks at the shown
  // name. It also has to ignore case.
  expect(await ben.ask(core.searchMessages, { ...room, query: '@ben' })).toMatchObject([named])
})

test('people see who is there and who types', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // What Anna sees. Somebody missing from the list counts as offline, so an invisible and a
  // disconnected person look the same to her.
  const statusOf = async ({ id }: Person) =>
    (await anna.ask(core.statuses)).find(({ userId }) => userId === id)?.status ?? 'offline'
  await expect.poll(() => statusOf(ben)).toBe('online')
  await ben.ask(core.setIdle, { idle: true })
  await expect.poll(() => statusOf(ben)).toBe('idle')
  await ben.ask(core.setStatus, { status: 'invisible' })
  await expect.poll(() => statusOf(ben)).toBe('offline')
  expect(await ben.ask(core.statusOwn)).toBe('invisible')
  const typing = () => anna.ask(core.typingNames, room)
  // Ben is still invisible here, so `sendTyping` returns before it sends a signal.
  await ben.ask(core.sendTyping, room)
  await ben.ask(core.setStatus, { status: 'online' })
  // The idle state set above still holds, so choosing "online" shows Ben as idle. Waiting for this
  // later change also gives a wrongly sent typing signal time to arrive before the next line looks
  // for it.
  await expect.poll(() => statusOf(ben)).toBe('idle')
  expect(await typing()).toEqual([])

  await ben.ask(core.sendTyping, room)
  await expect.poll(typing).toEqual([ben.id])
  expect(anna.events).toContain(`typing:${room.communityId}/${room.channelId}`)
  await room.say(ben, 'done')
  await expect.poll(typing).toEqual([])
  ben.close()
  await expect.poll(() => statusOf(ben)).toBe('offline')
  await ben.open()
})

test('times are those of the page’s clock, however wrong it is', async () => {
  const room = await Room.create(anna)
  // Only `Date` is replaced. Real timers must go on, since connections and polls wait on them.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 3600_000 })
  await room.say(anna, 'tea time')
  const [line] = await room.lines(anna)
  const { entries } = await anna.ask(core.moderationLog, { ...room, offset: 0, pageSize: 1 })
  // `Date.now()` is the wrong clock here, five hours ahead, and both times must be within a minute
  // of it. A missing time becomes 0 and fails.
  for (const time of [line?.sentAt, entries[0]?.at]) expect(Math.abs((time ?? 0) - Date.now())).toBeLessThan(60_000)
  // the clock is corrected while the page is open
  vi.useRealTimers()
  await room.say(anna, 'more tea')
  // The first message is checked again too: its time has to follow the corrected clock, so it
  // can't be fixed when the message is first shown.
  for (const { sentAt } of await room.lines(anna)) expect(Math.abs(sentAt - Date.now())).toBeLessThan(60_000)
})

test('a feed answers with content only when something is different', async () => {
  const room = await Room.create(anna)
  const first = await anna.ask(core.linesUpdate, { ...room, limit: 100, token: '' })
  expect(first.lines).toEqual([])
  // No `lines` at all means that nothing has changed since the token, while an empty list, as in
  // the first answer, means an empty channel.
  expect((await anna.ask(core.linesUpdate, { ...room, limit: 100, token: first.token })).lines).toBeUndefined()
  await room.say(anna, 'Hello')
  const second = await anna.ask(core.linesUpdate, { ...room, limit: 100, token: first.token })
  expect(second.lines).toHaveLength(1)
  expect((await anna.ask(core.linesUpdate, { ...room, limit: 100, token: second.token })).lines).toBeUndefined()
})

test('messages that the node refuses because they come too fast are sent by themselves later', async () => {
  // Allows 2 writings in 3 seconds instead of 120 a minute. `replace` does nothing when its text
  // isn't found, so these strings must change together with the node's source, or the test passes
  // without any refusal.
  const paced = await TestNode.startAltered((source) =>
    source
      .replace("limitsPace: environment.VELWYN_NODE_PACE !== 'any'", 'limitsPace: true')
      .replace('writingsAMinute, minuteMs, tooFast', '2, 3000, tooFast'),
  )
  const eva = await Person.create('Eva', paced)
  const room = await Room.create(eva)
  const texts = ['one', 'two', 'three', 'four']
  for (const text of texts) await room.queue(eva, text)
  // The test asks for sending just this once. The messages that are refused have to go out without
  // another request, and in their old order.
  await eva.ask(core.flushOutbox)
  await expect.poll(() => room.texts(eva)).toEqual(texts)
  expect(await eva.ask(core.outbox)).toEqual([])
  await paced.end()
})

test('a vote takes no longer because ten thousands have voted before', async () => {
  const dora = await Person.create('Dora', node)
  const room = await Room.create(dora)
  await dora.ask(core.sendPoll, { ...room, question: 'When?', options: ['now', 'later'], multiple: false })
  const [{ id: messageId = '' } = {}] = await room.lines(dora)
  let chosen = 0
  // Switches between 1 and 0, so that every call is a real change of the vote and not a
  // repetition.
  const changeVote = () => {
    chosen = 1 - chosen
    return dora.ask(core.vote, { ...room, messageId, chosenIndexes: new Uint8Array([chosen]) })
  }
  const before = await shortestMs(changeVote)
  // Dora is disconnected while the rows are put in directly, and gets them when she opens again.
  dora.close()
  await node.alter((rows) => {
    const scope = channelScope(room.communityId, room.channelId)
    // A vote must have the same birth as its message, as it has when the node stores it, because
    // the votes of a message are found by that number.
    const { born = 0 } = rows.find(scope, message, messageId) ?? {}
    const sealed = { box: new Uint8Array(64), signature: new Uint8Array(64), messageId }
    for (let i = 0; i < 20_000; i++)
      rows.put(scope, vote, voteId(messageId, randomId()), { ...emptyOf(Reaction), ...sealed }, { born })
  })
  await dora.open()
  // Loads the channel with its new votes first, so that this work isn't measured as part of
  // voting.
  await room.lines(dora)
  // With 20,000 more votes, work that grew with their number would take far longer than this. The
  // factor 6 leaves room for ordinary variation.
  expect(await shortestMs(changeVote)).toBeLessThan(6 * before)
})
