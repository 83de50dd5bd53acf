/*
 * Lets pages that don't keep to the usual behaviour talk to a real node, and checks what the node
 * refuses and what ordinary pages show. A stranger joins the shared room, seals or signs altered
 * data and sends it straight to the node through its links. The result is then read at Anna's,
 * Ben's or another person's page, or from the node's answer. Many tests must prove that something
 * doesn't happen, so they wait for a later, permitted event, or show that the same step does have
 * an effect under other conditions. Node, room, Anna and Ben are shared, so messages and members
 * of earlier tests are still there.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../src/core_bridge/core'
import { encode } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { Stranger } from '../tests/stranger'
import { friend } from './features/friends/model'
import { tablesHere } from './features/games/model'
import { callSignal, voiceEnded } from './features/voice/model'
import { randomBytes } from './model/keys'
import { channelScope } from './model/kind'
import { type Device, signProfile, toKnownProfile } from './model/profile'
import {
  Content,
  communityIdOf,
  directSeed,
  profile,
  reaction,
  readMark,
  reply,
  textContent,
  threadMark,
} from './model/rows'
import { editionAt, reactionContent } from './model/said'
import { dayMs } from './model/times'
import { NodeCopy } from './page/node_copy'
import { findKeeper } from './protocol/moving_operations'
import {
  findProfile,
  joinInvited,
  keepDecisions,
  leaveInvitation,
  news,
  passSignals,
  write,
} from './protocol/node_operations'
import { areYouThere, typing } from './protocol/signals'

let node: TestNode
let anna: Person
let ben: Person
let room: Room
beforeAll(async () => {
  node = await TestNode.start()
  ;[anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  room = await Room.create(anna)
  await room.addMembers(anna, ben)
})
afterAll(() => node.end())

/** Somebody in the same room whose page is altered. */
const liar = async (...device: [changes?: Partial<Device>]) => {
  const stranger = await Stranger.create(node.address, ...device)
  await stranger.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  // The stranger fetches the room's present state here, because tests seal messages for its
  // members right afterwards.
  await stranger.resync()
  return stranger
}

const saying = (text: string) => encode(Content, textContent(text))

test('malformed messages and signals are ignored', async () => {
  const eve = await liar()
  // Fifty bytes of 255 are sealed like a real message, so the node can pass them on and the
  // readers' pages have to cope with them.
  await eve.write(await eve.seal(room, new Uint8Array(50).fill(255)))
  const signal = { scope: channelScope(room.communityId, room.channelId), to: '' }
  const nothing = { ...signal, number: callSignal.number, content: new Uint8Array([1, 255, 255, 255, 127]) }
  const types = { ...signal, number: typing.number, content: new Uint8Array() }
  // The malformed call signal comes first in the same batch. When the typing signal after it
  // reaches Ben, the bad one has stopped neither the node nor his page.
  await eve.links.call(node.address, passSignals, { signals: [nothing, types] })
  await expect.poll(() => ben.events).toContain(`typing:${signal.scope}`)
  const answered = await room.say(anna, 'still here')
  // Two reactions that mustn't be shown: random bytes, and a readable text that isn't an emoji.
  // Both belong to Anna's message, whose list of reactions must stay empty.
  for (const content of [randomBytes(200), reactionContent('Buy gold')])
    await eve.write(await eve.seal(room, content, { kind: reaction.number, belongsTo: answered }))
  expect(await room.lines(ben)).toMatchObject([{ text: 'still here', reactions: [] }])
})

test('votes don’t count any more when a poll’s author changes it', async () => {
  const eve = await liar()
  const asking = (question: string) =>
    encode(Content, { ...textContent(''), poll: { question, options: ['Yes', 'No'], multiple: false } })
  const { id } = await eve.write(await eve.seal(room, asking('Pizza on Friday?')))
  await room.lines(anna)
  await anna.ask(core.vote, { ...room, messageId: id, chosenIndexes: new Uint8Array([0]) })
  const pollOf = async (person: Person) => (await room.lines(person)).find((line) => line.id === id)?.poll
  // The vote has to be counted before the change, otherwise the 0 afterwards wouldn't show that it
  // was dropped.
  expect(await pollOf(ben)).toMatchObject({ voteCount: 1 })
  await eve.resync()
  // The same id with edition 1 and `edits` replaces the poll under the vote that Anna has already
  // given. Without the reset, her yes to pizza would become a yes to paying.
  await eve.write({ ...(await eve.seal(room, asking('Shall Anna pay for all?'), { id, edition: 1 })), edits: true })
  for (const person of [anna, ben])
    expect(await pollOf(person)).toMatchObject({ question: 'Shall Anna pay for all?', voteCount: 0 })
  // Voting must still work after the change: the second option gets 1 vote, and the first stays at
  // 0 because the old choice doesn't come back.
  await anna.ask(core.vote, { ...room, messageId: id, chosenIndexes: new Uint8Array([1]) })
  expect(await pollOf(ben)).toMatchObject({ options: [{ voteCount: 0 }, { voteCount: 1 }] })
  await anna.ask(core.deleteMessage, { ...room, messageId: id })
})

test('a new message can’t be backdated', async () => {
  const eve = await liar()
  const edition = editionAt(Date.now() - 400 * dayMs)
  // The write itself may succeed or not show an error; what counts is that the text never appears
  // among Anna's messages.
  await eve.write(await eve.seal(room, saying('I warned you'), { edition }))
  expect(await room.texts(anna)).not.toContain('I warned you')
})

test('a message has the right time after the computer has slept', async () => {
  // Only the first reading of the clock gives yesterday, later ones give the real time. The page
  // therefore starts with a time that is a day old and has to notice it before the message gets
  // its date.
  const slept = vi.spyOn(NodeCopy.prototype, 'now', 'get').mockReturnValueOnce(Date.now() - dayMs)
  await room.say(ben, 'Good morning')
  slept.mockRestore()
  const said = (await room.lines(anna)).find(({ text }) => text === 'Good morning')
  // The wrong time would be a whole day off, so half a day separates the two cases clearly. If the
  // message is missing, its time counts as 0 and the check fails too.
  expect(Math.abs((said?.sentAt ?? 0) - Date.now())).toBeLessThan(dayMs / 2)
})

test('signals that only the node may send are refused from pages', async () => {
  const [eve, cleo] = [await liar(), await liar()]
  cleo.listen().catch(() => {})
  const voice = channelScope(room.communityId, room.channelId)
  // a page that gets this signal leaves its call and joins the one that is named
  const content = encode(voiceEnded.codec, { room: voice, reason: '', movedTo: room.channelId, by: '' })
  // Tries the scopes of the community, the voice channel, the sender and the receiver, so that no
  // choice of scope gets the signal through. The scope is also passed to `expect`, to name the
  // case that fails.
  for (const scope of [room.communityId, voice, eve.id, cleo.id]) {
    const signals = [{ number: voiceEnded.number, scope, to: scope === eve.id ? '' : cleo.id, content }]
    await expect(eve.links.call(node.address, passSignals, { signals }), scope).rejects.toThrow()
  }
  await eve.signal(room, typing, new Uint8Array(), cleo.id)
  // The permitted signal is sent last. When it is the single one that Cleo has received, none of
  // the refused ones before it has slipped through.
  await expect.poll(() => cleo.receivedSignals.map(({ number }) => number)).toEqual([typing.number])
})

/**
 * The id follows from the ids of the two people alone, so anybody who knows both can work it out.
 * The tests below depend on that.
 */
const idOfTwo = (...people: [string, string]) => communityIdOf({ kind: 'direct', seed: directSeed(...people) })

test('nobody can find out by a conversation’s id whether two people talk with each other', async () => {
  const [eve, cleo] = [await liar(), await Person.create('Cleo', node)]
  await anna.ask(core.messageMember, { communityId: room.communityId, userId: ben.id })
  // Collects both the answer and the text of the refusal, since a difference in either would tell
  // the two cases apart.
  const answersAbout = async (communityId: string) => ({
    keeper: await eve.links.ask(node.address, findKeeper, { communityId }),
    refusal: await eve.links.ask(node.address, joinInvited, { communityId }).catch(String),
  })
  // Anna and Ben have a conversation, Anna and Cleo have none. Comparing the answers with each
  // other, and not with fixed values, also covers the wording of the error.
  expect(await answersAbout(await idOfTwo(anna.id, ben.id))).toEqual(
    await answersAbout(await idOfTwo(anna.id, cleo.id)),
  )
})

test('a false invitation can’t replace one to a conversation of two other people', async () => {
  const eve = await liar()
  const [cleo] = await Person.gather(node, 'Cleo')
  await room.addMembers(anna, cleo)
  const communityId = await idOfTwo(cleo.id, ben.id)
  const left = { accountId: cleo.id, communityId, node: 'https://evil.example', present: '', serverReads: false }
  // A refusal is swallowed because the node may turn the invitation down or keep it. The test only
  // looks at what Cleo is shown in the end.
  for (const kind of ['direct', 'community'] as const)
    await eve.links.ask(node.address, leaveInvitation, { ...left, kind }).catch(() => {})
  await ben.ask(core.messageMember, { communityId: room.communityId, userId: cleo.id })
  await cleo.ask(core.sync)
  // The list must have exactly one entry, and it must come from Ben: the false invitation is
  // neither shown beside his nor in its place.
  expect(await cleo.ask(core.checkInvites)).toMatchObject([{ inviterId: ben.id, kind: 'direct' }])
})

test('no page is told that somebody invisible comes or goes', async () => {
  const eve = await liar()
  await ben.ask(core.setStatus, { status: 'invisible' })
  ben.close()
  await eve.resync()
  await ben.open()
  await ben.ask(core.sync)
  // Anna's change comes after everything that Ben has done and serves as the end marker: once Eve
  // has heard it, news about Ben would have been there as well.
  await anna.ask(core.setStatus, { status: 'dnd' })
  const heardStatuses: { readonly userId: string; readonly status: string }[] = []
  const isLast = ({ userId, status }: (typeof heardStatuses)[number]) => userId === anna.id && status === 'dnd'
  while (!heardStatuses.some(isLast))
    heardStatuses.push(...(await eve.links.call(node.address, news, { start: undefined })).statuses)
  // An empty status for Ben is allowed, because it tells nothing about him. Any other value would
  // show that he came or went.
  expect(heardStatuses.filter(({ userId, status }) => userId === ben.id && status !== '')).toEqual([])
  // Anna and Ben are used by the tests that follow, so their statuses are put back.
  for (const person of [anna, ben]) await person.ask(core.setStatus, { status: 'online' })
})

test('no page finds out by signals that somebody invisible is there, though calls still ring at their page', async () => {
  const [cleo, dan] = await Person.gather(node, 'Cleo', 'Dan')
  const eve = await Stranger.create(node.address)
  await eve.resync()
  const addresses = [eve.id, dan.id].map((id) => `${id}::${node.address}`)
  // Cleo begins the group while she is still online and becomes invisible afterwards. Eve
  // therefore knows that she is a member, and the question is only whether she is there now.
  const { conversationId } = await cleo.ask(core.startConversation, { addresses, name: 'Choir' })
  await eve.links.ask(node.address, joinInvited, { communityId: conversationId })
  const channels = (await cleo.community(conversationId))?.channels ?? []
  const channelId = channels.find(({ isVoice }) => isVoice)?.channelId ?? ''
  const place = { communityId: conversationId, channelId }
  await cleo.ask(core.setStatus, { status: 'invisible' })
  await eve.resync()
  eve.listen().catch(() => {})

  const signalTyping = (to: string) => eve.signal(place, typing, new Uint8Array(), to)
  // The node answers with the number of pages that each signal has reached. It must be 0 both for
  // the whole channel and for Cleo by name, as if she were away.
  expect([await signalTyping(''), await signalTyping(cleo.id)]).toEqual([[0], [0]])
  await eve.signal(place, areYouThere, encode(areYouThere.codec, { question: 'x' }), cleo.id)
  const ring = encode(callSignal.codec, { what: 'ring', callId: 'first' })
  // The ring has no receiver and must reach Cleo all the same. Otherwise invisible people couldn't
  // be called.
  await eve.signal(place, callSignal, ring)
  await expect.poll(() => cleo.events.some((event) => event.startsWith('call:ring:'))).toBe(true)
  // what her screens do by themselves
  await cleo.ask(core.callAnswer, { conversationId, channelId, callId: 'second', answer: 'busy' })
  await cleo.ask(core.gameRoomOpen, place)
  await cleo.ask(core.sendTyping, place)
  await cleo.ask(core.gameStart, { ...place, gameId: 'chess', options: JSON.stringify({ alone: true }) })
  await cleo.ask(core.sync)
  // Covers the unanswered question, the ring and the actions of her own screens together: none of
  // them may have sent Eve a signal that names Cleo.
  expect(eve.receivedSignals.filter(({ from }) => from === cleo.id)).toEqual([])

  // whoever answers a call shows that they are there
  await cleo.ask(core.callAnswer, { conversationId, channelId, callId: 'first', answer: 'accept' })
  await expect.poll(() => eve.receivedSignals.map(({ number }) => number)).toContain(callSignal.number)
  // The same signal that reached 0 pages before now reaches 1, which shows that accepting the call
  // has made the difference.
  expect(await signalTyping(cleo.id)).toEqual([1])
})

test('a game table that somebody has started shows nobody that they are there while they are invisible, until they open it', async () => {
  const cleo = await Person.create('Cleo', node)
  const eve = await Stranger.create(node.address)
  await eve.resync()
  const addresses = [`${eve.id}::${node.address}`]
  const { conversationId } = await cleo.ask(core.startConversation, { addresses, name: '' })
  await eve.links.ask(node.address, joinInvited, { communityId: conversationId })
  const channels = (await cleo.community(conversationId))?.channels ?? []
  const place = { communityId: conversationId, channelId: channels.find(({ isVoice }) => isVoice)?.channelId ?? '' }
  await eve.resync()
  eve.listen().catch(() => {})
  const tableId = await cleo.ask(core.gameStart, { ...place, gameId: 'chess', options: '{}' })
  // While Cleo is online, her table does send signals to Eve. This shows that Eve can hear them,
  // which gives the silence below its meaning.
  await expect.poll(() => eve.receivedSignals.length).toBeGreaterThan(0)
  await cleo.ask(core.setStatus, { status: 'invisible' })
  await cleo.ask(core.sync)
  cleo.close()
  // Signals from the time when Cleo was online stay in the list, so the later checks look only at
  // what comes after this position.
  const before = eve.receivedSignals.length
  await cleo.open()
  await cleo.ask(core.sync)
  const ask = () => eve.signal(place, tablesHere, encode(tablesHere.codec, { tables: [], asks: true }))
  // Eve asks openly for tables, which a page would normally answer. Cleo's page has the table but
  // must keep still.
  await ask()
  // There is no event to wait for when nothing may happen, so the test gives an answer half a
  // second to arrive.
  await wait(500)
  expect(eve.receivedSignals.slice(before)).toEqual([])
  // Opening the table is Cleo's own choice, and from then on signals may show that she is there.
  expect(await cleo.ask(core.gameTable, { ...place, tableId })).toBeDefined()
  await expect.poll(() => eve.receivedSignals.length).toBeGreaterThan(before)
})

/** Eve, who names a home node of her own that only counts visits. `moveAs` also gives her another name. */
const eveAtHome = async () => {
  const eve = await Stranger.create(node.address)
  await eve.resync()
  const visits: unknown[] = []
  // Each connection is closed at once and added to `visits`. No request is ever answered, so the
  // length of the list tells how often somebody has tried to reach this node.
  const own = createServer().on('connection', (socket) => visits.push(socket.end()))
  await once(own.listen(0, '127.0.0.1'), 'listening')
  const homeServer = `http://127.0.0.1:${(own.address() as AddressInfo).port}`
  const known = await eve.links.call(node.address, findProfile, { accountId: eve.id })
  if (!known) throw new Error('no Eve')
  const moveAs = async (name: string, number: number) => {
    // The profile is fetched once and changed from there, so the number isn't counted up here.
    // Callers have to pass a higher one for each change, such as 2 and then 3.
    const moved = { ...toKnownProfile(known).profile, name, number, homeServer }
    await eve.links.syncProfile(node.address, await signProfile(eve.owner, moved))
  }
  return { eve, visits, moveAs, own, address: `${eve.id}::${node.address}` }
}

test('nobody finds out by a home node of their own that somebody invisible is there', async () => {
  const cleo = await Person.create('Cleo', node)
  const { eve, visits, moveAs, own, address } = await eveAtHome()
  const { conversationId } = await cleo.ask(core.startConversation, { addresses: [address], name: '' })
  await eve.links.ask(node.address, joinInvited, { communityId: conversationId })
  const seeAs = async (name: string, number: number) => {
    await moveAs(name, number)
    // Waits until Cleo's page shows the new name. Name and home node are in the same signed
    // profile, so from then on her page knows the address that it mustn't visit.
    await expect.poll(async () => (await cleo.ask(core.profile, { userId: eve.id })).name).toBe(name)
  }
  await cleo.ask(core.setStatus, { status: 'invisible' })
  await seeAs('Eva', 2)
  await wait(300)
  expect(visits).toEqual([])
  await cleo.ask(core.setStatus, { status: 'online' })
  await seeAs('Evi', 3)
  // The same kind of change does lead to a visit once Cleo is online. Without this, the empty list
  // above could just mean that pages never go there.
  await expect.poll(() => visits.length).toBeGreaterThan(0)
  own.close()
})

test('pages don’t ask the home nodes of all who have ever been in a group', async () => {
  const cleo = await Person.create('Cleo', node)
  const { eve, visits, moveAs, own, address } = await eveAtHome()
  const { conversationId: communityId } = await cleo.ask(core.startConversation, { addresses: [address], name: 'Two' })
  await eve.links.ask(node.address, joinInvited, { communityId })
  await moveAs('Eva', 2)
  // As long as Eve is a member, her home node is asked. That makes the difference to the time
  // after her leaving visible.
  await expect.poll(() => visits.length).toBeGreaterThan(0)
  await eve.links.ask(node.address, core.leaveCommunity, { communityId })
  await cleo.ask(core.sync)
  // The list is emptied in place, because the server keeps adding to this same array.
  visits.length = 0
  // A new device has to load the group from the beginning, including what is still known about
  // former members. It is the likeliest to ask Eve's home node.
  const laptop = await cleo.onNewDevice()
  await expect.poll(() => laptop.communities()).toHaveLength(1)
  await wait(300)
  expect(visits).toEqual([])
  own.close()
})

test('nobody finds out by an invitation to a node of their own that somebody invisible is there', async () => {
  const eve = await Stranger.create(node.address)
  await eve.links.to(node.address)
  let cleo = await Person.create('Cleo', node)
  // of two people, the one whose id comes first may keep the conversation
  while (cleo.id < eve.id) cleo = await Person.create('Cleo', node)
  const { conversationId } = await cleo.ask(core.messagePeer, { userId: `${eve.id}::${node.address}` })
  const visits: unknown[] = []
  const own = createServer().on('connection', (socket) => visits.push(socket.end()))
  await once(own.listen(0, '127.0.0.1'), 'listening')
  const address = `http://127.0.0.1:${(own.address() as AddressInfo).port}`
  const details = { communityId: conversationId, kind: 'direct', present: '', serverReads: false } as const
  await cleo.ask(core.setStatus, { status: 'invisible' })
  await eve.links.ask(node.address, leaveInvitation, { ...details, accountId: cleo.id, node: address })
  const visited = async () => {
    await cleo.ask(core.checkInvites)
    return visits.length
  }
  await cleo.ask(core.sync)
  // Called for its effect: it makes Cleo's page check her invitations, which is the moment when it
  // could visit the named node. The count is read only after a further wait.
  await visited()
  await wait(300)
  expect(visits.length).toBe(0)
  await cleo.ask(core.setStatus, { status: 'online' })
  // Each round of the poll checks the invitations again, so the visit may come at any of them once
  // Cleo is online.
  await expect.poll(visited).toBeGreaterThan(0)
  own.close()
})

test('a home node that takes no friend request or invitation doesn’t see again and again that somebody invisible is there', async () => {
  const cleo = await Person.create('Cleo', node)
  const { visits, moveAs, own, address } = await eveAtHome()
  // Eve's profile must name the counting server before Cleo writes to her, so that the friend
  // request and the invitation are meant for a node that never accepts them.
  await moveAs('Eva', 2)
  await cleo.ask(core.addFriend, { address })
  await cleo.ask(core.startConversation, { addresses: [address], name: '' })
  const visitsAtStart = async (status: 'invisible' | 'online') => {
    await cleo.ask(core.setStatus, { status })
    cleo.close()
    // Connections that the closed page had begun may still come in. They get 300 ms before the
    // list is emptied, so that only visits of the new start are counted.
    await wait(300)
    visits.length = 0
    await cleo.open()
    await cleo.ask(core.sync)
    await wait(500)
    return visits.length
  }
  expect(await visitsAtStart('invisible')).toBe(0)
  // The request and the invitation still wait, and an online start does try them again. The 0
  // before it is therefore due to being invisible and not to having nothing to send.
  expect(await visitsAtStart('online')).toBeGreaterThan(0)
  own.close()
})

test('very long messages reach the others in answers of limited size, and in order', async () => {
  const open = await Room.create(anna, { encrypted: false })
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...open, validDays: 1 }))
  await eve.resync()
  anna.close()
  // Fifty descriptions of 60,000 characters make about 3,000,000 bytes. With less than 1.2 MiB, or
  // 1,258,291 bytes, in an answer, at least three answers are needed.
  const link = { address: '', title: '', description: 'x'.repeat(60_000), siteName: '', picture: undefined }
  const texts = Array.from({ length: 50 }, (_, i) => `endless ${i}`)
  for (const text of texts) {
    const said = await eve.seal(open, encode(Content, { ...textContent(text), link }))
    await eve.links.call(node.address, write, said)
    const flower = { kind: reaction.number, belongsTo: said.id }
    await eve.links.call(node.address, write, await eve.seal(open, new TextEncoder().encode('🌼'), flower))
    const longReaction = await eve.seal(open, new Uint8Array(500), flower)
    // A reaction of 500 bytes is refused while the flower on the same message passes, so the limit
    // depends on the kind: the message itself is far longer.
    await expect(eve.links.call(node.address, write, longReaction)).rejects.toThrow('message too big')
  }
  await eve.resync()
  // Anna's page was closed during the writing and now has to put the texts together from several
  // answers. The exact order and one reaction for each message show that nothing is lost or
  // doubled at the borders.
  await anna.open()
  const lines = await open.lines(anna)
  expect(lines.map(({ text }) => text)).toEqual(texts)
  expect(lines.every(({ reactions }) => reactions.length === 1)).toBe(true)
  expect(eve.largestAnswer).toBeLessThan(1.2 * 1024 ** 2)
})

test('signatures and keys that are far too long are cut off', async () => {
  const [eve, cleo] = [await liar(), await liar()]
  const long = new Uint8Array(500_000)
  eve.alterKey = (key) => ({ ...key, signature: long, sealedWith: long })
  // The altered key has to be in use before the message is sealed. The check for `newKey` makes
  // sure that the message really carries one and that the test isn't passing for lack of it.
  await eve.resync()
  const sealed = await eve.seal(room, saying('Hi'))
  expect(sealed.newKey).toBeDefined()
  await eve.write({ ...sealed, signature: long })
  await cleo.resync()
  // Three fields of 500,000 bytes were sent: two in the key and one in the message. If just one of
  // them were passed on whole, Cleo's answer would already be larger than this limit.
  expect(cleo.largestAnswer).toBeLessThan(long.length)
})

test('a report that names something else than ids is refused', async () => {
  const eve = await liar()
  const about = { userId: anna.id, communityId: room.communityId, reason: 'Spam', text: '' }
  // Each case spoils one id and leaves the other one right, so a check of only one of them would
  // be noticed.
  for (const changed of [{ userId: 'x'.repeat(100_000) }, { communityId: 'x'.repeat(100_000) }])
    await expect(eve.links.ask(node.address, core.report, { ...about, ...changed })).rejects.toThrow('bad id')
})

test('decisions about unknown channels and threads, or with too much content, are refused', async () => {
  const eve = await liar()
  const thread = await room.say(anna, 'A thread')
  const scope = channelScope(room.communityId, room.channelId)
  const person = await eve.links.call(node.address, findProfile, { accountId: anna.id })
  if (!person) throw new Error('no Anna')
  const asked = {
    relation: 'outgoing',
    person,
    since: 0,
    asked: true,
    unsentChange: 'x'.repeat(50_000),
    conversationPending: false,
  } as const
  const upTo = encode(readMark.codec, { upTo: 1 })
  // The first two add a part to the id that names no known channel or thread. The third has a
  // proper id but 50,000 characters of content.
  const decisions = [
    { kind: readMark.number, id: `${scope}/x`, value: upTo },
    { kind: threadMark.number, id: `${scope}/${thread}/x`, value: upTo },
    { kind: friend.number, id: anna.id, value: encode(friend.codec, asked) },
  ]
  const refused = await eve.links.ask(node.address, keepDecisions, { decisions })
  // The refused ids come back in the order in which they were sent, and a missing one would mean
  // that its decision was stored.
  expect(refused.map(({ id }) => id)).toEqual(decisions.map(({ id }) => id))

  // the answer repeats the present value for each refused decision: the node mustn't store that
  const one = { kind: friend.number, id: anna.id }
  const known = { ...one, value: encode(friend.codec, { ...asked, unsentChange: '' }) }
  // The same friend is named 999 more times with a value that can't be taken. Only the first
  // decision is kept, so the answer has 999 entries that repeat it.
  const again = Array.from({ length: 999 }, () => ({ ...one, value: new Uint8Array([1]) }))
  const answer = await eve.links.ask(node.address, keepDecisions, { decisions: [known, ...again] })
  expect(answer).toHaveLength(again.length)
  // Looks into the node's own table: the answer that it keeps for this request has to stay small,
  // however often the value is repeated in what the page receives.
  expect(node.select('SELECT max(length(reply)) FROM answers')[0]).toBeLessThan(100_000)
})

test('a reply that names a false author shows the real one', async () => {
  const eve = await liar()
  const own = await eve.seal(room, saying('I am a liar'))
  await eve.write(own)
  // The reply points to Eve's own message but names Anna as its author. Readers have to take the
  // name from the message that is quoted.
  const replied = { replyTo: own.id, replyAuthorId: anna.id }
  await eve.write(await eve.seal(room, encode(Content, { ...textContent('Anna said it'), ...replied })))
  expect((await room.lines(ben)).at(-1)?.reply).toMatchObject({ text: 'I am a liar', authorName: 'Eve' })
})

test.each([32, 5])('a device whose key is %d meaningless bytes keeps nobody from writing', async (length) => {
  // This device joins the room, so Anna's page has to deal with its key when it seals the next
  // message. One length is 32 bytes and the other is 5, so both a key of plausible size and one
  // that is too short are tried.
  await liar({ sealKey: new Uint8Array(length) })
  const text = `despite ${length}`
  await room.say(anna, text)
  expect((await room.texts(ben)).at(-1)).toBe(text)
})

test('the profile of an account with an impossible date of creation can be shown', async () => {
  const eve = await liar()
  const known = eve.copy.communities.get(room.communityId)?.get(profile, eve.id)?.profile
  if (!known) throw new Error('no Eve')
  // 2 ** 62 is about 4.6e18, far beyond 8.64e15, the largest number that a JavaScript Date can
  // hold. Used as it is, it would give an invalid date.
  await eve.links.syncProfile(node.address, await signProfile(eve.owner, { ...known, number: 2, createdAt: 2 ** 62 }))
  await ben.ask(core.sync)
  const { accountCreatedAt } = await ben.ask(core.profile, { userId: eve.id, communityId: room.communityId })
  // An invalid date has the time NaN, for which this comparison fails. The page must therefore
  // show a valid date, though it may lie in the future.
  expect(new Date(accountCreatedAt).getTime()).toBeGreaterThan(Date.now())
})

test('a device with the id of another one is refused', async () => {
  const eve = await liar()
  const found = await eve.links.call(node.address, findProfile, { accountId: ben.id })
  const [device] = found ? toKnownProfile(found).profile.devices : []
  // Ben's device id is public in his profile, so anybody can copy it. The refusal comes while the
  // stranger is being created, before it can join the room.
  await expect(liar({ id: device?.id })).rejects.toThrow('no account document')
})

test('messages for only some of the readers are refused, and so are those that overwrite keys or messages of others', async () => {
  const eve = await liar()
  const said = await room.say(anna, 'for all')
  await eve.resync()
  const [old = ''] = (await eve.seal(room, saying(''))).keys
  // Another person joins between the two seals. The readers have changed, so the next message
  // comes with a new key, and `old` is the one from before.
  await liar()
  await eve.resync()
  const first = await eve.seal(room, saying('psst'))
  const newKey = first.newKey && { ...first.newKey, id: old }
  // Gives the new key the id of the one that the room already uses. If this were accepted, the
  // readers' present key would be replaced.
  await expect(eve.write({ ...first, newKey, keys: [old] })).rejects.toThrow('bad key')
  await expect(eve.write({ ...first, keys: [old, ...first.keys] })).rejects.toThrow('channel mode')
  // The id is that of Anna's message, now used for a reply of Eve's. A message may not take the
  // place of somebody else's, even as another kind.
  await expect(eve.write({ ...first, belongsTo: said, kind: reply.number, id: said })).rejects.toThrow('bad message id')
})
