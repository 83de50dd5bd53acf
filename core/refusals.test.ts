/*
 * Starts one node for all tests and checks what it refuses, and that it goes on answering
 * afterwards. Anna owns a community with two channels, `room` and `open`, and Ben is a plain
 * member. Most attempts go through the functions of `core`; strangers and bare signers call the
 * node's operations themselves, with content made by hand. The tests share this state and leave
 * their changes behind: the last texts of `room` are compared exactly, so no earlier test may get
 * a message into that channel.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Reply } from '../src/core_bridge/operations'
import { encode, make } from '../src/core_bridge/wire'
import { lookupErrorCatalog } from '../src/l10n/errors'
import { Person, Room, TestNode } from '../tests/core_people'
import { connectionsOf, newDevice, Stranger } from '../tests/stranger'
import { randomId } from './model/ids'
import { randomBytes, Signer } from './model/keys'
import { Profile, signProfile } from './model/profile'
import { Content, message, textContent } from './model/rows'
import {
  flush,
  hello,
  joinByCode,
  news,
  passOn,
  protocolVersion,
  signIn,
  signInPurpose,
  write,
} from './protocol/node_operations'

let node: TestNode
let anna: Person
let ben: Person
let room: Room
let open: Room
beforeAll(async () => {
  node = await TestNode.start()
  ;[anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  room = await Room.create(anna)
  // Not encrypted, so that a message for it can be made below without a channel key.
  open = new Room(
    room.communityId,
    await anna.ask(core.createChannel, { ...room, name: 'open', encrypted: false, isPrivate: false, roleIds: [] }),
  )
  await room.addMembers(anna, ben)
})
afterAll(() => node.end())

const stranger = () => Stranger.create(node.address)

test('a removed member with an altered page gets nothing, whatever copies it claims to have', async () => {
  const { id, links } = await stranger()
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  await links.ask(node.address, joinByCode, { code: joinAddress.split('#')[1] ?? '' })
  await anna.ask(core.removeMember, { ...room, userId: id, banned: false })
  const scope = `${room.communityId}/${open.channelId}`
  // Besides the community and its channel she names Ben's own scope, to which she never belonged.
  // `from: 0` asks from the very beginning.
  const copies = [room.communityId, scope, ben.id].map((each) => ({ scope: each, from: 0 }))
  const told = await links.call(node.address, news, { start: { after: 1, copies, needsAll: false, skipped: [] } })
  // Each claimed scope is answered as closed, in the order in which it was named.
  expect(told.closed).toEqual([room.communityId, scope, ben.id])
  // her own profile is for all her devices
  const others = told.scopes.filter((each) => each.scope !== id)
  // Rows may still be listed, but none with a value.
  expect(others.flatMap((each) => each.rows.filter(({ value }) => value))).toEqual([])

  await open.say(anna, 'not for Eve')
  // Not awaited yet: the request for news is under way while `flush` asks for older messages of
  // the channel, so that anything wrongly handed out could still show up in its answer.
  const later = links.call(node.address, news, { start: undefined })
  await links.call(node.address, flush, { wanted: [{ scope, older: 100, births: [2, 3, 4] }] })
  expect((await later).scopes).toEqual([])
  const forged = {
    ...open,
    kind: message.number,
    id: randomId(),
    edits: false,
    belongsTo: '',
    edition: 0,
    files: [],
    keys: [],
    newKey: undefined,
  }
  // The signature is empty, yet the error expected is the one about the community: somebody
  // outside gets no further than that.
  const writing = { ...forged, box: encode(Content, textContent('hi')), signature: new Uint8Array() }
  await expect(links.call(node.address, write, writing)).rejects.toThrow('unknown community')
  await links.disconnect(node.address)
})

test('bytes that mean nothing are answered and change nothing', async () => {
  const { links } = await stranger()
  const link = await links.to(node.address)
  // Two bare numbers, then real operations whose content is 40 random bytes. Each has to be
  // answered, since an attempt without a reply would leave the test waiting.
  for (const operation of [0, 50, write.number, news.number, passOn.number, signIn.number]) {
    const reply = await link.sendEncoded(operation, randomBytes(40))
    expect(reply[0]).not.toBe(Reply.data)
  }
  // A proper call still works after all this; with nothing wanted its result is 0.
  expect(await links.call(node.address, flush, { wanted: [] })).toBe(0)
  await links.disconnect(node.address)
})

const perms = {
  send: true,
  invite: true,
  kick: true,
  ban: true,
  manageRoles: true,
  manageChannels: true,
  manageMessages: true,
  mentionEveryone: true,
  manageBots: true,
  manageEvents: true,
  manageEmoji: true,
  moveMembers: true,
  muteMembers: true,
  deafenMembers: true,
}

// Each attempt is a function because the table is built before `beforeAll` has run: `anna`, `ben`
// and `room` have no value until then.
test.each<[string, () => Promise<unknown>]>([
  ['making a role without the right', () => ben.ask(core.saveRole, { ...room, name: 'Boss', perms })],
  [
    'making a channel without the right',
    () => ben.ask(core.createChannel, { ...room, name: 'x', encrypted: true, isPrivate: false, roleIds: [] }),
  ],
  ['removing the owner', () => ben.ask(core.removeMember, { ...room, userId: anna.id, banned: false })],
  ['making oneself the owner', () => ben.ask(core.transferOwnership, { ...room, userId: ben.id })],
  ['deleting somebody else’s community', () => ben.ask(core.deleteCommunity, room)],
  ['reading the log without the right', () => ben.ask(core.moderationLog, { ...room, offset: 0, pageSize: 100 })],
  ['reading a community without being in it', () => ben.ask(core.membersUpdate, { communityId: ben.id, token: '' })],
  [
    'a right in a channel for somebody who isn’t there',
    () => anna.ask(core.setChannelOverwrite, { ...room, kind: 'member', targetId: randomId(), allow: 1, deny: 0 }),
  ],
  ['a channel without a name', () => anna.ask(core.renameChannel, { ...room, name: '  ' })],
  ['a topic that is too long', () => anna.ask(core.setChannelTopic, { ...room, topic: 'x'.repeat(1025) })],
  [
    'too many tags',
    () => anna.ask(core.setForumTags, { ...open, tagIds: new Array(1000).fill(1), tagNames: [], known: [] }),
  ],
  ['a text that is too long', () => room.say(anna, 'x'.repeat(4001))],
  ['mentioning everyone without the right', () => open.say(ben, 'hey <@everyone>')],
])('%s is refused in words that can be translated', async (_what, attempt) => {
  // An attempt that succeeds gives undefined, so the next line fails with a clear difference.
  const error = await attempt().then(
    () => undefined,
    (reason: Error) => reason,
  )
  // Tells a refusal from a mistake in the code, such as a TypeError.
  expect(error?.name).toBe('CoreError')
  // The catalogue is searched by the message itself, so a changed wording has to be changed there
  // too.
  expect(lookupErrorCatalog(error?.message ?? '')).toBeDefined()
})

test('a message that a timeout or slow mode refuses says why, and can be sent again', async () => {
  await anna.ask(core.setTimeout, { ...room, userId: ben.id, seconds: 60, reason: 'Too loud' })
  // `{}` accepts the second channel as it is, but the list must have exactly two.
  expect(await ben.community(room.communityId)).toMatchObject({ channels: [{ canSend: false, canReact: false }, {}] })
  expect(await ben.ask(core.memberTimeout, { ...room, userId: ben.id })).toMatchObject({ reason: 'Too loud' })
  expect(await anna.ask(core.moderationLog, { ...room, offset: 0, pageSize: 1 })).toMatchObject({
    entries: [{ action: 'timeout', reason: 'Too loud' }],
  })
  // No message has this random id. The timeout is named nevertheless, so it has to be checked
  // before the message is looked for.
  const button = { ...room, messageId: randomId(), buttonId: 'Tell everybody' }
  await expect(ben.ask(core.pressButton, button)).rejects.toThrow("You're in a timeout")
  const localId = await room.queue(ben, 'but I …')
  await expect(ben.ask(core.sendQueued, { localId })).rejects.toThrow("You're in a timeout")
  // A refused message stays in the outbox, marked as failed, and the same `localId` sends it
  // below.
  expect(await ben.ask(core.outbox)).toMatchObject([{ localId, failed: true, text: 'but I …' }])
  await anna.ask(core.endTimeout, { ...room, userId: ben.id })
  await ben.ask(core.sendQueued, { localId })
  expect(await ben.ask(core.outbox)).toEqual([])

  await anna.ask(core.setSlowMode, { ...room, slowModeSeconds: 300 })
  // Ben's message from just before slow mode doesn't hold this one back. From here the 300 seconds
  // count, which the next refusal gives as 5 minutes.
  await room.say(ben, 'first')
  await expect(room.say(ben, 'second')).rejects.toThrow('slow mode is on; you can send again in 5 minutes')
  await room.say(anna, 'it does not hold me')
  expect(await room.texts(anna)).toEqual(['but I …', 'first', 'it does not hold me'])
})

test('a removed device is signed out at once, even if it has tried to sign in as another account meanwhile', async () => {
  const owner = await Signer.from(randomBytes(32))
  const [lost, kept] = [await newDevice(), await newDevice()]
  const before = await connectionsOf(owner, node.address, 1, [lost.listed, kept.listed], lost)
  const link = await before.to(node.address)
  const thief = await newDevice()
  // The sign-in as another account uses the connection that the lost device already has, so one
  // link has to do with two accounts.
  const { challenge } = await link.call(hello, { version: protocolVersion })
  const signature = await thief.signer.sign(signInPurpose(node.address), challenge)
  const account = await Signer.from(randomBytes(32))
  const known = make(Profile, { accountKey: account.publicKey, number: 1, name: 'Eve', devices: [thief.listed] })
  const profile = await signProfile(account, known)
  // Whether this succeeds doesn't matter here, only that the link is closed later in either case.
  await link.call(signIn, { profile, deviceId: thief.listed.id, signature }).catch(() => {})
  // The lost device stays in the list, marked with `removedAt`, and the kept one brings this newer
  // list to the node by connecting.
  const without = [{ ...lost.listed, removedAt: 5 }, kept.listed]
  await (await connectionsOf(owner, node.address, 2, without, kept)).to(node.address)
  await expect.poll(() => link.closed).toBe(true)
  // Connecting anew with the former list, in which the device isn't removed yet, doesn't help.
  await expect(before.to(node.address)).rejects.toThrow('DEVICE_REMOVED')
})
