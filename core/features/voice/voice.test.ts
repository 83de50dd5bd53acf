/*
 * Tests voice from end to end, with pages of several people that talk to a real node. All tests
 * share one node, but each gathers its own people and community, so they don't meet each other's
 * calls. Most changes reach the other pages by signals some time after the request is answered,
 * which is why the checks poll. Where a test needs to send raw requests or count signals, it uses
 * a `Stranger`, which speaks to the node without a page.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { decode, encode } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { Stranger } from '../../../tests/stranger'
import { Connections } from '../../page/connections'
import { typing } from '../../protocol/signals'
import { enterVoice, voiceKey, voiceRoom } from './model'

/**
 * The restart test kills this node and starts it again, so later tests depend on it coming back.
 */
let node: TestNode

beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** A community with two voice channels. */
const gather = async () => {
  // The first person creates the community and is its owner; the tests rely on Ada having all
  // permissions and on Ben and Eve having none.
  const people = await Person.gather(node, 'Ada', 'Ben', 'Eve')
  const [owner, ...others] = people
  const { communityId } = await Room.create(owner)
  const make = (name: string) =>
    owner.ask(core.createVoiceChannel, { communityId, name, isPrivate: false, roleIds: [] })
  const [lounge, attic] = [await make('Lounge'), await make('Attic')]
  await new Room(communityId, lounge).addMembers(owner, ...others)
  // Asks each page for the community before the test goes on, so that joining doesn't race with
  // its arrival.
  for (const person of others) await person.community(communityId)
  return { people, communityId, lounge, attic }
}

/**
 * Empty channels are missing from the answer, so an empty list stands for nobody there and also
 * for a channel this page doesn't know yet.
 */
const namesIn = async (person: Person, communityId: string, channelId: string) => {
  const rooms = await person.ask(core.voiceRooms, { communityId })
  return rooms.find((room) => room.channelId === channelId)?.people.map(({ name }) => name) ?? []
}

const status = (person: Person) => person.ask(core.voiceStatus)

test('everybody sees who is in which voice channel, and who is muted', async () => {
  const { people, communityId, lounge, attic } = await gather()
  const [ada, ben, eve] = people
  await ada.ask(core.voiceJoin, { communityId, channelId: lounge })
  await ben.ask(core.voiceJoin, { communityId, channelId: lounge })
  // Eve hasn't joined: seeing the channel is enough to learn who is in it. The order is that of
  // joining.
  await expect.poll(() => namesIn(eve, communityId, lounge)).toEqual(['Ada', 'Ben'])
  await expect.poll(() => eve.events).toContain(`voice:${communityId}`)
  await expect.poll(() => status(ada)).toMatchObject({ inVoice: true, channelId: lounge, connecting: false })
  // Only deafening is asked for, but the others must see Ben as muted too.
  await ben.ask(core.voiceSetDeafened, { deafened: true })
  await expect
    .poll(async () => (await status(ada)).people)
    .toMatchObject([
      { name: 'Ada', isSelf: true, muted: false },
      { name: 'Ben', isSelf: false, muted: true, deafened: true, canMute: true },
    ])
  // Ben doesn't leave first. The node takes him out of the lounge itself, as an account has one
  // seat at a time.
  await ben.ask(core.voiceJoin, { communityId, channelId: attic })
  await expect.poll(() => namesIn(eve, communityId, lounge)).toEqual(['Ada'])
  await expect.poll(() => namesIn(eve, communityId, attic)).toEqual(['Ben'])
  await ben.ask(core.voiceLeave)
  await expect.poll(() => namesIn(eve, communityId, attic)).toEqual([])
  // Leaving by choice must not look like a removal or a move, so no reason and no target are left
  // behind.
  expect(await status(ben)).toMatchObject({ inVoice: false, endReason: '', movedChannelId: '' })
  // a device that is added later gets the list too
  const late = await eve.onNewDevice()
  // The new device saw none of the earlier signals; the node sends it the current list when it
  // opens the channel.
  await late.community(communityId)
  await expect.poll(() => namesIn(late, communityId, lounge)).toEqual(['Ada'])
})

test('somebody who unmutes while the channel is still opening is heard there', async () => {
  const { people, communityId, lounge } = await gather()
  const [ada, ben] = people
  await ada.ask(core.voiceSetMuted, { muted: true })
  // Kept so that the replacement below can still pass each request on to the node.
  const { ask } = Connections.prototype
  const slow = vi.spyOn(Connections.prototype, 'ask').mockImplementation(async function (this: Connections, ...asked) {
    const answer = await ask.apply(this, asked)
    // The node has already stored Ada as muted, but her page hasn't received the answer yet.
    // Unmuting in exactly this gap would be lost if the page didn't compare its state once the
    // channel is open.
    if (asked[1].number === enterVoice.number) await ada.ask(core.voiceSetMuted, { muted: false })
    return answer
  })
  await ada.ask(core.voiceJoin, { communityId, channelId: lounge })
  slow.mockRestore()
  // Asks Ben's page, since Ada's own would show the state she chose even if the node never heard
  // of it.
  const muted = async () => (await ben.ask(core.voiceRooms, { communityId }))[0]?.people.map((person) => person.muted)
  await expect.poll(muted).toEqual([false])
})

test('somebody who asks for keys all the time gets few answers', async () => {
  const { people, communityId, lounge } = await gather()
  const [ada, ben] = people
  const place = { communityId, channelId: lounge }
  const eve = await Stranger.create(node.address)
  await eve.join(await ada.ask(core.createInvite, { communityId, validDays: 1 }))
  await eve.resync()
  // Runs beside the test and isn't awaited; the `catch` keeps its end from failing the run.
  eve.listen().catch(() => {})
  const keysSent = () => eve.receivedSignals.filter(({ number }) => number === voiceKey.number).length
  for (const person of [ada, ben]) await person.ask(core.voiceJoin, place)
  await expect.poll(() => namesIn(ben, communityId, lounge)).toEqual(['Ada', 'Ben'])
  // Eve is a member and gets the signals of the channel, but keys are for those in the call.
  expect(keysSent(), 'keys for somebody who isn’t in the channel').toBe(0)
  // Enters with a bare request to the node, so no page of Eve's sends or answers keys by itself.
  await eve.links.ask(node.address, enterVoice, { ...place, muted: false, deafened: false })
  await expect.poll(() => namesIn(ben, communityId, lounge)).toEqual(['Ada', 'Ben', 'Eve'])
  // The key holds nothing usable; the message matters for its `asks` flag.
  const nothing = { sealedWith: new Uint8Array(), boxes: [] }
  const key = { secret: nothing, tagKey: nothing, tagPlace: 0, from: [] }
  const question = encode(voiceKey.codec, { ...key, asks: true })
  for (let i = 0; i < 100; i++) await eve.signal(place, voiceKey, question)
  // One key each from Ada and Ben makes 2, so a third shows that questions do get answers.
  await expect.poll(keysSent).toBeGreaterThan(2)
  // If both answered all 100 questions, there would be 200 keys.
  expect(keysSent()).toBeLessThan(50)
})

test('a page confirms the key of its voice each minute, though nobody speaks', async () => {
  const { people, communityId, lounge } = await gather()
  const [ada] = people
  const place = { communityId, channelId: lounge }
  const eve = await Stranger.create(node.address)
  await eve.join(await ada.ask(core.createInvite, { communityId, validDays: 1 }))
  await eve.resync()
  eve.listen().catch(() => {})
  const keysSent = () => eve.receivedSignals.filter(({ number }) => number === voiceKey.number).length
  await eve.links.ask(node.address, enterVoice, { ...place, muted: false, deafened: false })
  // Set before Ada joins, so that the intervals of her call are faked. `setTimeout` stays real,
  // because polling and the connections still need time to pass.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  try {
    await ada.ask(core.voiceJoin, place)
    await expect.poll(keysSent).toBe(1)
    // Two minutes pass at once. The first key counts too, so more than 3 in all means at least
    // three further ones.
    vi.advanceTimersByTime(120_000)
    await expect.poll(keysSent).toBeGreaterThan(3)
  } finally {
    // In `finally`, or a failure here would leave the later tests with stopped intervals.
    vi.useRealTimers()
  }
})

test('a flood of signals doesn’t keep a page from learning who is in a voice channel', async () => {
  const { people, communityId, lounge } = await gather()
  const [ada, ben] = people
  const place = { communityId, channelId: lounge }
  const [eve, page] = [await Stranger.create(node.address), await Stranger.create(node.address)]
  for (const one of [eve, page]) {
    await one.join(await ada.ask(core.createInvite, { communityId, validDays: 1 }))
    await one.resync()
  }
  const join = (person: Person) => person.ask(core.voiceJoin, place)
  await join(ada)
  // Sends 20 × 280 KiB, about 5.5 MiB, to `page` alone, which isn't listening yet, so the signals
  // pile up for it.
  for (let i = 0; i < 20; i++) await eve.signal(place, typing, new Uint8Array(280 * 1024), page.id)
  // Comes after the flood, so the list with both people is newer than all that waits for the page.
  await join(ben)
  page.listen().catch(() => {})
  // The page must get one list, with 2 people. The earlier one with Ada alone is out of date and
  // is replaced instead of being sent as well.
  const rooms = () => page.receivedSignals.filter(({ number }) => number === voiceRoom.number)
  await expect
    .poll(() => rooms().map(({ content }) => decode(voiceRoom.codec, content).participants.length))
    .toEqual([2])
})

test('moderators mute, move and disconnect, and nobody else does', async () => {
  const { people, communityId, lounge, attic } = await gather()
  const [ada, ben, eve] = people
  const of = { communityId, userId: ben.id }
  // Even the owner is refused while Ben is in no voice channel, as there is nobody to disconnect.
  await expect(ada.ask(core.voiceDisconnectMember, of)).rejects.toThrow('not in a voice channel')
  await ada.ask(core.voiceJoin, { communityId, channelId: lounge })
  await ben.ask(core.voiceJoin, { communityId, channelId: lounge })
  // The other way round, Ben has no permission to act on Ada.
  await expect(ben.ask(core.voiceDisconnectMember, { communityId, userId: ada.id })).rejects.toThrow('permission')

  await ada.ask(core.voiceSetServerState, { ...of, serverMuted: true })
  await expect.poll(() => status(ben)).toMatchObject({ serverMuted: true, serverDeafened: false })
  // The mute is stored with the community and not with the seat, so leaving and coming back must
  // not shake it off.
  await ben.ask(core.voiceLeave)
  await ben.ask(core.voiceJoin, { communityId, channelId: lounge })
  expect(await status(ben)).toMatchObject({ serverMuted: true })
  await ben.ask(core.voiceLeave)
  // Lifted while Ben is away: unlike moving, silencing doesn't need the person to be in a channel.
  await ada.ask(core.voiceSetServerState, { ...of, serverMuted: false })
  await ben.ask(core.voiceJoin, { communityId, channelId: lounge })
  await expect.poll(() => status(ben)).toMatchObject({ serverMuted: false })

  await expect(ada.ask(core.voiceMoveMember, { ...of, channelId: lounge })).rejects.toThrow('already')
  // The node doesn't seat Ben in the attic. It ends his call and names the new channel, and his
  // side has to join there, as it does below.
  await ada.ask(core.voiceMoveMember, { ...of, channelId: attic })
  await expect.poll(() => status(ben)).toMatchObject({ communityId, movedChannelId: attic, moderatorName: 'Ada' })
  await ben.ask(core.voiceJoin, { communityId, channelId: attic })
  // Joining clears the hint, or the page would go on asking for a move that is done.
  expect(await status(ben)).toMatchObject({ inVoice: true, channelId: attic, movedChannelId: '' })

  await ada.ask(core.voiceDisconnectMember, of)
  const ended = { endReason: 'A moderator disconnected you from voice.', moderatorName: 'Ada' }
  await expect.poll(() => status(ben)).toMatchObject(ended)
  await ben.ask(core.voiceJoin, { communityId, channelId: lounge })
  // No voice request is made here; the change of membership alone makes the node review its voice
  // channels and end Ben's call.
  await ada.ask(core.removeMember, { ...of, banned: false })
  await expect.poll(() => status(ben)).toMatchObject({ endReason: 'no longer a member' })
  await ada.ask(core.voiceJoin, { communityId, channelId: lounge })
  // Ben is no longer a member, so Eve is the one who sees the community disappear.
  await eve.ask(core.voiceJoin, { communityId, channelId: lounge })
  await ada.ask(core.deleteCommunity, { communityId })
  await expect.poll(() => status(eve)).toMatchObject({ endReason: 'the owner deleted this community' })
})

test('another device takes over a call, and everybody is back in it after a restart of the node', async () => {
  const { people, communityId, lounge } = await gather()
  const [ada, ben] = people
  await ada.ask(core.voiceJoin, { communityId, channelId: lounge })
  await ben.ask(core.voiceJoin, { communityId, channelId: lounge })
  const other = await ben.onNewDevice()
  await other.community(communityId)
  // The node finds the same account on a different device, ends the call of the old one and gives
  // the new one a fresh seat.
  await other.ask(core.voiceJoin, { communityId, channelId: lounge })
  // No reason is given, since nothing went wrong for Ben.
  await expect.poll(() => status(ben)).toMatchObject({ inVoice: false, endReason: '' })
  await expect.poll(() => namesIn(ada, communityId, lounge)).toEqual(['Ada', 'Ben'])

  // The node keeps its rooms in memory, so after the restart they are empty until the pages enter
  // again by themselves.
  await node.kill()
  await expect.poll(() => status(ada)).toMatchObject({ inVoice: true, connecting: true })
  await node.start()
  await expect.poll(() => status(ada)).toMatchObject({ inVoice: true, connecting: false })
  // Checks the number and not the names in order, since either page may be the first to return.
  await expect.poll(() => namesIn(ada, communityId, lounge)).toHaveLength(2)
})

test('a community has an AFK channel in which nobody can talk, and managers can choose another one', async () => {
  const { people, communityId, attic } = await gather()
  const [ada, ben] = people
  // Takes the second voice channel in the list, which `gather` didn't create: the community came
  // with it.
  const [, afk] = (await ada.community(communityId))?.channels.filter(({ isVoice }) => isVoice) ?? []
  // `canSpeak` is false even for Ada, who owns the community.
  expect(afk).toMatchObject({ name: 'AFK', isAfk: true, canSpeak: false })
  expect(await ada.ask(core.afkSettings, { communityId })).toMatchObject({ afkChannel: afk?.channelId })
  await expect(ben.ask(core.setAfk, { communityId, channelId: attic, idleMinutes: 5 })).rejects.toThrow('permission')
  await ada.ask(core.setAfk, { communityId, channelId: attic, idleMinutes: 5 })
  const community = await ben.community(communityId)
  expect(community).toMatchObject({ idleMinutes: 5 })
  // Exactly one channel is marked, so choosing the attic takes the mark from the old one.
  expect(community?.channels.filter(({ isAfk }) => isAfk).map(({ name }) => name)).toEqual(['Attic'])
  await ben.ask(core.voiceJoin, { communityId, channelId: attic })
  expect(await status(ben)).toMatchObject({ afk: true })
})

test('a call continues at the new node when its community moves', async () => {
  const { people, communityId, lounge, attic } = await gather()
  const [ada, ben, eve] = people
  // A second node, to which the community moves during the call.
  const far = await node.startAnother()
  try {
    await ben.ask(core.voiceJoin, { communityId, channelId: lounge })
    let isOver = false
    const joining = (async () => {
      // joining has to work at every moment of the move
      while (!isOver) {
        // Eve joins again and again. A single refusal during the move rejects `joining` and fails
        // the test.
        await eve.ask(core.voiceJoin, { communityId, channelId: attic })
        await wait(15)
      }
    })()
    await ada.ask(core.moveCommunity, { communityId, serverAddress: far.address })
    // The loop ends after its current round, so at least one join is tried before the move is
    // over.
    isOver = true
    // Brings up an error from the loop, and makes sure Eve's last join is done before the checks.
    await joining
    await expect.poll(() => namesIn(ada, communityId, attic)).toEqual(['Eve'])
    // The old node ends Ben's call with the same channel as its target, and his page enters it at
    // the new node without bothering him: no move and no end is shown.
    expect(await status(ben)).toMatchObject({ inVoice: true, movedChannelId: '', endReason: '' })
    await ada.ask(core.voiceJoin, { communityId, channelId: lounge })
    // Ben's return and Ada's join aren't ordered, so the names may come either way round.
    await expect.poll(() => namesIn(ada, communityId, lounge)).toEqual(expect.arrayContaining(['Ada', 'Ben']))
  } finally {
    await far.end()
  }
})
