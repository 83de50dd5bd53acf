/*
 * Checks that what a node, a member or a former owner claims about a community, a conversation or
 * a file doesn't override what belongs to others. The tests share two nodes: the second plays the
 * foreign one, and whoever runs a node is imitated by putting rows or files straight into it,
 * while strangers call operations that a normal page wouldn't call this way. Claims are put in
 * place before the other people's pages look. Several tests rename a community in the same step,
 * so that the new name shows when the claims have arrived too. Tests that exhaust a node's pace
 * start one of their own and end it.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../src/core_bridge/core'
import { ConnectionLost } from '../src/core_bridge/link'
import { emptyOf, encode, make } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { noisyPng } from '../tests/noisy_png'
import { Stranger } from '../tests/stranger'
import { enterVoice } from './features/voice/model'
import { permissionBits } from './model/community'
import { randomId } from './model/ids'
import { asBytes, seal } from './model/keys'
import { channelScope, linksScope, movesScope } from './model/kind'
import { newLinkCode } from './model/protection'
import {
  about,
  blocked,
  Content,
  channel,
  communityIdOf,
  communityKeeper,
  directSeed,
  goneTo,
  handoverPurpose,
  handoverText,
  invited,
  inviteLink,
  Member,
  member,
  membership,
  newChannel,
  noAbout,
  profile,
  role,
  textContent,
} from './model/rows'
import { dayMs } from './model/times'
import { copiedFileId } from './node/files'
import type { Rows } from './node/rows'
import { Connections } from './page/connections'
import { storePiece } from './protocol/file_operations'
import { handOver, leaveBehind, listBelongings, moveAway, takeRows } from './protocol/moving_operations'
import { findKeys, joinInvited, keepDecisions, leaveInvitation, news } from './protocol/node_operations'

let node: TestNode
let far: TestNode
beforeAll(async () => {
  node = await TestNode.start()
  // The second node is started through the first, so the first has to be running.
  far = await node.startAnother()
})
afterAll(() => Promise.all([far.end(), node.end()]))

test('deleting a message doesn’t delete the files of one with the same id in another channel', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna, { encrypted: false })
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  const file = { name: 'plan.txt', type: '', bytes: new Uint8Array(1000).fill(7) }
  const queued = { ...room, text: '', files: [file], fallbackText: '' }
  const messageId = await anna.ask(core.queueMessage, queued)
  // The id that queueing returns serves twice: as the local id for sending, and as the id of the
  // sent message, which Eve reuses below.
  await anna.ask(core.sendQueued, { localId: messageId })
  const other = { communityId: room.communityId, name: 'other', encrypted: false, isPrivate: false, roleIds: [] }
  const elsewhere = { ...room, channelId: await anna.ask(core.createChannel, other) }
  await eve.resync()
  // Eve gives her message the id of Anna's, but in the other channel. Deleting her own message is
  // allowed, so this shows whether the node looks for attached files by message id alone or within
  // the channel.
  await eve.write(await eve.seal(elsewhere, encode(Content, textContent('mine')), { id: messageId }))
  await eve.links.ask(eve.node, core.deleteMessage, { ...elsewhere, messageId })
  await anna.ask(core.clearStorage)
  // The file has 1000 bytes, and 1028 are counted for it in the community. If Eve's deletion had
  // taken the file along, its bytes would be missing here.
  expect(await anna.ask(core.communityStorage, room)).toMatchObject({ usedBytes: 1028 })
})

test.each(['community', 'channel'])('a file in another %s doesn’t replace the picture of a message', async (where) => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const [room, other] = [await Room.create(anna), await Room.create(ben)]
  const { communityId } = room
  const channel = { communityId, name: 'other', encrypted: true, isPrivate: false, roleIds: [] }
  // Eve tries two places: a different community, where Ben is also a member, or a second channel
  // of the same community. Ben can read both, so his page can meet both messages.
  const elsewhere = where === 'community' ? other : new Room(communityId, await anna.ask(core.createChannel, channel))
  await room.addMembers(anna, ben)
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await eve.join(await ben.ask(core.createInvite, { ...other, validDays: 1 }))
  // The two pictures differ in width and height, so they can't be equal by chance.
  const [hers, forged] = [noisyPng(30, 20), noisyPng(20, 30)]
  await anna.ask(core.sync)
  const queued = { ...room, text: '', picture: hers, files: [], fallbackText: '' }
  const messageId = await anna.ask(core.queueMessage, queued)
  await anna.ask(core.sendQueued, { localId: messageId })

  // whoever may read the message knows the file's id and key
  await eve.resync()
  const content = eve.copy.channels.get(channelScope(room.communityId, room.channelId))?.get(messageId)?.content
  if (!content?.picture) throw new Error('no picture')
  const { fileId, key } = content.picture
  // The forged picture is sealed with the key and file id of Anna's picture, which Eve knows from
  // the message. A page that found it under that id could open it without an error.
  const piece = await seal(asBytes(key), forged, fileId)
  // In another community the file id itself can be taken. Within the same community Eve uses an id
  // that is derived from the message and the file instead.
  const id = where === 'community' ? fileId : copiedFileId(messageId, fileId)
  await eve.links.call(eve.node, storePiece, { ...elsewhere, fileId: id, size: piece.length, from: 0, piece })
  // The digest is emptied because Anna's wouldn't match the forged picture. That way Eve's own
  // message still shows her picture.
  const own = { ...content, picture: { ...content.picture, digest: new Uint8Array() } }
  await eve.write({ ...(await eve.seal(elsewhere, encode(Content, own), { id: messageId })), files: [id] })

  await ben.ask(core.sync)
  // The order matters: Ben's page loads the forged picture first. If it remembered pictures by
  // message or file id without the place, it would then return the forged one for Anna's message
  // as well.
  expect(await ben.ask(core.lineImage, { ...elsewhere, messageId })).toEqual(forged)
  expect(await ben.ask(core.lineImage, { ...room, messageId })).toEqual(hers)
})

test('whoever runs a node and may read a message can’t replace its picture', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await anna.ask(core.sync)
  const picture = noisyPng(30, 20)
  const messageId = await anna.ask(core.queueMessage, { ...room, text: '', picture, files: [], fallbackText: '' })
  await anna.ask(core.sendQueued, { localId: messageId })
  await eve.resync()
  const sent = eve.copy.channels.get(channelScope(room.communityId, room.channelId))?.get(messageId)?.content.picture
  if (!sent) throw new Error('no picture')
  // The right key and the right file id are used, so the seal alone doesn't give the forgery away.
  // The message's content also carries a digest of its picture, and that can't be changed from the
  // node.
  const forged = await seal(asBytes(sent.key), noisyPng(20, 30), sent.fileId)
  await node.alter((_rows, files) => {
    const { communityId } = room
    // The file's record is taken before the attached file is removed, because the forged bytes are
    // stored under this same record.
    const stored = files.find(communityId, sent.fileId)
    if (!stored) throw new Error('no file')
    files.removeAttached(communityId, room.channelId, messageId)
    files.put(stored, forged)
  })
  await ben.ask(core.sync)
  // Ben gets an error instead of a picture: a file that doesn't fit its message isn't shown at
  // all.
  await expect(ben.ask(core.lineImage, { ...room, messageId })).rejects.toThrow("can't be decrypted")
})

test('a member’s file doesn’t replace the picture of their community', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  const { communityId } = room
  const picture = noisyPng(20, 20)
  await anna.ask(core.setCommunityIcon, { communityId, picture })
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await eve.resync()
  // Eve learns the id of the community's picture from her own copy and derives from it the id
  // under which she stores her file.
  const fileId = copiedFileId('', eve.copy.communities.get(communityId)?.about?.picture ?? '')
  const piece = noisyPng(30, 30)
  await eve.links.call(eve.node, storePiece, { ...room, fileId, size: piece.length, from: 0, piece })
  // Ben joins after Eve has stored her file, so his page fetches the community's picture for the
  // first time with both files on the node.
  await room.addMembers(anna, ben)
  expect(await ben.ask(core.communityIcon, { communityId })).toEqual(picture)
})

test('the person who started a group can’t read it after leaving', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const eve = await Stranger.create(node.address)
  const groupId = randomId()
  await node.alter((rows) => {
    // Eve is the group's owner in its about row but gets no member row; Anna and Ben do. This is
    // the state after the founder has left, and the owner's id alone must not open anything.
    const known = { kind: 'group' as const, seed: 'ours', name: 'Us', ownerId: eve.id }
    rows.put(groupId, about, groupId, { ...noAbout, ...known })
    for (const { id: userId } of [anna, ben]) rows.put(groupId, member, userId, make(Member, {}))
  })
  const asked = { communityId: groupId }
  await expect(eve.links.ask(node.address, listBelongings, { ...asked, pause: false })).rejects.toThrow(
    'unknown community',
  )
  // The range starts at 0 and ends far above the rows that this group has, so a node that answered
  // would hand over everything.
  await expect(eve.links.ask(node.address, takeRows, { ...asked, after: 0, upTo: 2 ** 50 })).rejects.toThrow('unknown')
})

test('the person who started a conversation can’t delete it or its files for the other one', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  await (await Room.create(anna)).addMembers(anna, ben)
  await anna.ask(core.sync)
  const { conversationId: communityId } = await anna.ask(core.messagePeer, { userId: ben.id })
  await ben.ask(core.messagePeer, { userId: anna.id })
  const storageRules = { communityId, oldestFirst: true, keepDays: 1 }
  // Both are tried, because one of them did start the conversation and would be the likely one to
  // pass as its owner.
  for (const person of [anna, ben]) {
    await expect(person.ask(core.deleteCommunity, { communityId })).rejects.toThrow('only the owner')
    await expect(person.ask(core.setCommunityStorage, storageRules)).rejects.toThrow('only the owner')
  }
})

test('another node that claims a conversation gets nothing of it', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await anna.ask(core.sync)
  const { conversationId } = await anna.ask(core.messageMember, { ...room, userId: ben.id })
  // The poll only waits until the invitation is there and yields no value, so the list is asked
  // for once more to get its id.
  const [invitation] = await expect
    .poll(() => ben.ask(core.checkInvites))
    .toHaveLength(1)
    .then(() => ben.ask(core.checkInvites))
  await ben.ask(core.joinInvite, { inviteId: invitation?.id ?? 0 })
  // A conversation's id follows from the ids of its two people. Whoever knows both can work it
  // out, so having the right id is no proof that a node has the right conversation.
  expect(conversationId).toBe(await communityIdOf({ kind: 'direct', seed: directSeed(anna.id, ben.id) }))
  // Ben also uses the other node. Whoever runs that one creates a conversation there with the same id and the same people.
  const eve = await Person.create('Eve', far)
  // Ben has to be a member of something at the other node, or his page would have no reason to
  // listen to it.
  await (await Room.create(eve)).addMembers(eve, ben)
  await far.alter((rows) => {
    const known = { kind: 'direct' as const, seed: directSeed(anna.id, ben.id), name: 'Anna', ownerId: eve.id }
    rows.put(conversationId, about, conversationId, { ...noAbout, ...known })
  })
  const shown = async () => (await ben.community(conversationId))?.serverAddress
  // Checked once as soon as the right address shows, and again after a sync, by which time the
  // other node's claim could have replaced it.
  await expect.poll(shown).toBe(node.address)
  await ben.ask(core.sync)
  expect(await shown()).toBe(node.address)
})

/** Anna also uses the other node. Whoever runs that one has created a conversation between her and Ben there. */
const claimTalk = async (anna: Person, ben: Person, isIn: boolean) => {
  const [eve, open] = [await Person.create('Eve', far), await Room.create(anna)]
  const garden = await Room.create(eve)
  await garden.addMembers(eve, anna)
  await open.addMembers(anna, ben)
  const known = { kind: 'direct', seed: directSeed(anna.id, ben.id) } as const
  // The community id is the one that the conversation between Anna and Ben will really get, while
  // the channel is made up.
  const talk = new Room(await communityIdOf(known), randomId())
  const code = newLinkCode(talk.communityId)
  // Ben isn't at the other node, so his profile is read from the community that he shares with
  // Anna at the first one. Anna's can be read from the garden.
  const bens = await node.alter((rows) => rows.read(open.communityId, profile, ben.id))
  await far.alter((rows) => {
    const hers = rows.read(garden.communityId, profile, anna.id)
    const news = rows.read(garden.communityId, about, garden.communityId)
    if (!hers || !bens || !news) throw new Error('no garden')
    // Renamed together with the claims. Once Anna's page shows the new name, it has heard from
    // this node since they were put there, so the wait at the end covers both.
    rows.put(garden.communityId, about, garden.communityId, { ...news, name: 'Later' })
    const { communityId, channelId } = talk
    const there = emptyOf(member.codec)
    rows.put(communityId, about, communityId, { ...noAbout, ...known })
    for (const [id, one] of [[anna.id, hers] as const, [ben.id, bens] as const]) rows.put(communityId, profile, id, one)
    rows.put(communityId, member, ben.id, there)
    rows.put(channelScope(communityId, channelId), channel, channelId, newChannel)
    rows.put(communityId, role, '0', { ...emptyOf(role.codec), permissions: permissionBits({ invite: true }) })
    rows.put(linksScope, inviteLink, code, { ...emptyOf(inviteLink.codec), communityId, until: Date.now() + dayMs })
    // Either Anna is a member already, with the matching membership in her account there, or she
    // is merely invited, seemingly by Ben.
    if (isIn) {
      rows.put(communityId, member, anna.id, there)
      rows.put(anna.id, membership, communityId, { code: '' })
    } else rows.put(communityId, invited, anna.id, { by: ben.id, at: Date.now() })
  })
  await expect.poll(async () => (await anna.community(garden.communityId))?.name).toBe('Later')
  return { talk, joinAddress: `${far.address}/join#${code}` }
}

/** The node does what it is asked, but the connection ends before its answer. */
const loseAnswers = (operation: number) => {
  // The original is taken before the spy replaces it; otherwise the replacement would call itself
  // without end.
  const { passOn } = Connections.prototype
  // A plain function instead of an arrow, because the original has to run on the same connections
  // object. The call is awaited before the error is thrown, so the node has already acted on it;
  // other operations get their answers as usual.
  vi.spyOn(Connections.prototype, 'passOn').mockImplementation(async function (this: Connections, ...asked) {
    const answer = await passOn.apply(this, asked)
    if (asked[1] === operation) throw new ConnectionLost('the connection is gone')
    return answer
  })
}

test.each(['has them there', 'invites one of them', 'invites one of them and breaks off', 'gives one of them a link'])(
  'no other node keeps two people from each other when it %s',
  async (way) => {
    const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
    // The wording of the case steers the test: with has, Anna is in the claimed conversation from
    // the start; the other cases only have her invited there.
    const { talk, joinAddress } = await claimTalk(anna, ben, way.startsWith('has'))
    if (way.startsWith('invites')) {
      const eve = await Stranger.create(node.address)
      const left = { accountId: anna.id, communityId: talk.communityId, node: far.address, present: '' }
      // Eve leaves the invitation at Anna's own node. It presents the conversation as an ordinary
      // community at the other node.
      await eve.links.ask(node.address, leaveInvitation, { ...left, kind: 'community', serverReads: false })
      await anna.ask(core.sync)
      const [invitation] = await anna.ask(core.checkInvites)
      const breaksOff = way.endsWith('off')
      if (breaksOff) loseAnswers(joinInvited.number)
      // When the connection breaks off, Anna's page can't know whether she has joined, so it
      // reports the lost connection. Otherwise it gets an answer and recognizes that this is no
      // proper invite.
      const refusal = breaksOff ? 'the connection is gone' : 'not an invite'
      await expect(anna.ask(core.joinInvite, { inviteId: invitation?.id ?? 0 })).rejects.toThrow(refusal)
      // The spy changes every connection in this process, so it has to go before the two start
      // their conversation.
      vi.restoreAllMocks()
    }
    if (way.startsWith('gives')) await expect(anna.ask(core.joinLink, { joinAddress })).rejects.toThrow('not an invite')
    await anna.ask(core.messagePeer, { userId: ben.id })
    await ben.ask(core.messagePeer, { userId: anna.id })
    const channels = (await anna.community(talk.communityId))?.channels ?? []
    // The conversation is looked up under the very id that the other node has claimed. If Anna's
    // page still followed that node, Ben wouldn't receive her message.
    const real = new Room(talk.communityId, channels.find(({ isVoice }) => !isVoice)?.channelId ?? '')
    await real.say(anna, 'Hello Ben')
    expect(await real.texts(ben)).toEqual(['Hello Ben'])
  },
)

test('nobody hides somebody else’s invitation behind one of their own', async () => {
  const anna = await Person.create('Anna', node)
  // the page numbers invitations by a short hash, which is the same for these two ids: anybody can search for such a pair
  for (const communityId of ['gardenzwabaaaaaaaaaaaaaaaa', 'gardenqaqbaaaaaaaaaaaaaaaa']) {
    // Each invitation comes from a different stranger, so neither can count as a newer version of
    // the other.
    const { links } = await Stranger.create(node.address)
    const left = { accountId: anna.id, communityId, node: far.address, present: '' }
    await links.ask(node.address, leaveInvitation, { ...left, kind: 'group', serverReads: false })
  }
  await anna.ask(core.sync)
  // If the short number alone identified an invitation, the second would have taken the place of
  // the first and one would be left.
  expect(await anna.ask(core.checkInvites)).toHaveLength(2)
})

test('no other node is believed about a conversation while the node where it would begin is offline', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const { talk } = await claimTalk(anna, ben, true)
  await node.kill()
  // The conversation would begin at the node that is now offline. The page must fail here instead
  // of falling back on the claim that it has already received from the other node.
  await expect(anna.ask(core.messagePeer, { userId: ben.id })).rejects.toThrow()
  const { communities = [] } = await anna.ask(core.communitiesUpdate, { token: '' })
  expect(communities.map(({ communityId }) => communityId)).not.toContain(talk.communityId)
  // Once the node is back, the same request succeeds and the conversation is found there. The
  // tests that follow need the node running as well.
  await node.start()
  await anna.ask(core.messagePeer, { userId: ben.id })
  expect(await anna.community(talk.communityId)).toMatchObject({ serverAddress: node.address })
})

test('a conversation that a person’s former home node has invented isn’t shown', async () => {
  const [anna, ben] = await Promise.all([Person.create('Anna', node), Person.create('Ben', far)])
  const garden = await Room.create(ben)
  await garden.addMembers(ben, anna)
  // Ben's profile is kept from before he moves, as his former node would still know it.
  const former = await far.alter((rows) => rows.read(garden.communityId, profile, ben.id))
  await ben.ask(core.moveAccount, { serverAddress: node.address })
  const homeOfBen = async () => (await anna.ask(core.profile, { ...garden, userId: ben.id })).address
  // Anna's page first has to learn of Ben's new home. Until then the other node would still be his
  // home and could rightly hold the conversation.
  await expect.poll(homeOfBen).toContain(node.address)
  const known = { kind: 'direct', seed: directSeed(anna.id, ben.id) } as const
  const communityId = await communityIdOf(known)
  await far.alter((rows) => {
    if (!former) throw new Error('no Ben')
    rows.put(communityId, about, communityId, { ...noAbout, ...known })
    rows.put(communityId, profile, ben.id, former)
    for (const { id } of [anna, ben]) rows.put(communityId, member, id, emptyOf(member.codec))
    rows.put(anna.id, membership, communityId, { code: '' })
    const news = rows.read(garden.communityId, about, garden.communityId)
    if (news) rows.put(garden.communityId, about, garden.communityId, { ...news, name: 'Later' })
  })
  await expect.poll(async () => (await anna.community(garden.communityId))?.name).toBe('Later')
  // The new name of the garden has arrived, so Anna's page has heard from the former node, yet it
  // shows no conversation from there.
  expect(await anna.community(communityId)).toBeUndefined()
})

test('a home node can’t have its people close or leave a community at another node', async () => {
  const [anna, ben, cleo] = await Promise.all([
    Person.create('Anna', node),
    Person.create('Ben', node),
    Person.create('Cleo', far),
  ])
  const room = await Room.create(anna)
  const { communityId } = room
  await room.addMembers(anna, ben, cleo)
  await room.say(cleo, 'Here I am')
  // Kept before the move so that the first node can later pretend that the community is still
  // there with Anna in it.
  const kept = await node.alter((rows) => ({
    about: rows.read(communityId, about, communityId),
    member: rows.read(communityId, member, anna.id),
  }))
  await anna.ask(core.sync)
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  // Both pages must have followed the community to its new node before the old one makes its
  // claims.
  for (const person of [ben, cleo]) {
    await expect.poll(async () => (await person.community(communityId))?.serverAddress).toBe(far.address)
  }
  const { address } = node
  await node.alter((rows) => {
    if (!kept.about || !kept.member) throw new Error('no community')
    // Puts the old rows back and removes the note about where the community went, as if it had
    // never moved.
    rows.put(communityId, about, communityId, kept.about)
    rows.put(communityId, member, anna.id, kept.member)
    rows.put(anna.id, membership, communityId, { code: '' })
    rows.remove(movesScope, goneTo, communityId)
    // as if she had moved it back, and he had left it while its node was offline
    rows.put(anna.id, communityKeeper, communityId, { node: address, former: [far.address] })
    rows.put(ben.id, communityKeeper, communityId, { node: '', former: [far.address] })
  })
  // The home node is believed as far as Anna's and Ben's own lists go: hers shows the old address
  // and his is empty. What follows checks that their pages don't act on this at the other node.
  await expect.poll(async () => (await anna.community(communityId))?.serverAddress).toBe(address)
  await expect.poll(() => ben.communities()).toEqual([])
  // The test is that nothing happens, and that can't be polled for. The pages get two seconds in
  // which they could wrongly close or leave the community.
  await wait(2000)
  expect(await room.texts(cleo)).toEqual(['Here I am'])
  // Anna, Ben and Cleo are all still members at the new node, and Cleo can still read her message.
  expect(await cleo.ask(core.memberNames, room)).toHaveLength(3)
})

test('a person whom another node calls a bot still counts as a person', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const [room, eve] = [await Room.create(anna), await Person.create('Eve', far)]
  await room.addMembers(anna, ben)
  const garden = await Room.create(eve)
  await garden.addMembers(eve, anna)
  const known = await node.alter((rows) => rows.read(room.communityId, profile, ben.id))
  await far.alter((rows) => {
    if (!known) throw new Error('no Ben')
    rows.put(garden.communityId, profile, ben.id, known)
    // The other node lists Ben with his true profile but marks him as a bot.
    rows.put(garden.communityId, member, ben.id, { ...emptyOf(member.codec), botKind: 'node' })
  })
  // Eve, Anna and the planted Ben make three, so at this point Anna's page has received the member
  // that is called a bot.
  await expect.poll(async () => (await anna.community(garden.communityId))?.memberCount).toBe(3)
  const { conversationId } = await anna.ask(core.messageMember, { ...room, userId: ben.id })
  // No channel of the new conversation may be readable by the server. If the conversation were
  // missing, the result would be undefined rather than false, and the test would fail too.
  expect((await anna.community(conversationId))?.channels.some(({ serverCanRead }) => serverCanRead)).toBe(false)
  await ben.ask(core.sync)
  expect(await ben.ask(core.checkInvites)).toHaveLength(1)
})

const inThousandsOfCommunities = (rows: Rows, accountId: string) => {
  // Just the account's side is written. The communities behind these random ids don't exist, but
  // the node still has 5000 memberships to go through.
  for (let i = 0; i < 5000; i++) rows.put(accountId, membership, randomId(), { code: '' })
}
const amongThousandsOfChannels = (rows: Rows, accountId: string) => {
  const communityId = randomId()
  // The opposite load: one single membership, but a community with 20,000 channels behind it.
  rows.put(communityId, about, communityId, { ...noAbout, ownerId: accountId })
  rows.put(communityId, member, accountId, emptyOf(member.codec))
  rows.put(accountId, membership, communityId, { code: '' })
  for (let i = 0; i < 20_000; i++) {
    const channelId = randomId()
    rows.put(channelScope(communityId, channelId), channel, channelId, newChannel)
  }
}

test.each([
  ['is in thousands of communities', inThousandsOfCommunities],
  ['sees thousands of channels', amongThousandsOfChannels],
])('somebody who %s can start the feed only a few times in a row', async (_where, put) => {
  // The test uses up what a node allows, so it has a node of its own with its own pace setting.
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const eve = await Stranger.create(paced.address)
  await paced.alter((rows) => put(rows, eve.id))
  const begin = () => eve.links.call(eve.node, news, { start: { after: 0, copies: [], needsAll: true, skipped: [] } })
  // The first start has to succeed, so a heavy account isn't shut out altogether. Of the next
  // twenty, sent at once, at most 14 may pass, which means that at least six are refused.
  await begin()
  const others = await Promise.allSettled(Array.from({ length: 20 }, begin))
  expect(others.filter(({ status }) => status === 'fulfilled').length).toBeLessThan(15)
  await eve.links.disconnect(eve.node)
  await paced.end()
})

test('a page that keeps asking expensive questions is refused', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const eve = await Stranger.create(paced.address)
  const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'Mine' })
  const channel = { communityId, name: 'talk', isPrivate: false, roleIds: [] }
  const channelId = await eve.links.ask(eve.node, core.createVoiceChannel, channel)
  const place = { communityId, channelId }
  // Kept as functions so that nothing is sent before the loop gets to it. Each kind of question is
  // then repeated one at a time and has to be refused within 500 calls.
  const questions = [
    () => eve.links.call(eve.node, news, { start: { after: 0, copies: [], needsAll: true, skipped: [] } }),
    () => eve.links.ask(eve.node, findKeys, place),
    () => eve.links.ask(eve.node, enterVoice, { ...place, muted: false, deafened: false }),
  ]
  for (const ask of questions) {
    const asking = async () => {
      for (let i = 0; i < 500; i++) await ask()
    }
    await expect(asking()).rejects.toThrow(/slow down|wait a moment/)
  }
  await eve.links.disconnect(eve.node)
  await paced.end()
})

test('a thousand decisions together are stored before the page gives up waiting', async () => {
  const eve = await Stranger.create(node.address)
  const decide = async () => {
    // Each decision blocks a new random id, so none of them replaces an earlier one and each
    // counts towards the limit.
    const one = () => ({ kind: blocked.number, id: randomId(), value: encode(blocked.codec, {}) })
    const decisions = Array.from({ length: 1000 }, one)
    // The answer lists the decisions that weren't kept, so zero means that all thousand were
    // stored.
    return (await eve.links.ask(eve.node, keepDecisions, { decisions })).length
  }
  // an account can block ten thousand people
  for (let i = 0; i < 10; i++) expect(await decide()).toBe(0)
  expect(await decide()).toBe(1000)
  await eve.links.disconnect(eve.node)
})

test.each(['a community', 'a community that only one other member still has here'])(
  'an owner who pauses the changes of %s all the time keeps its members from nothing else',
  async (which) => {
    const anna = await Person.create('Anna', node)
    const eve = await Stranger.create(node.address)
    const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'Trap' })
    const joinAddress = await eve.links.ask(eve.node, core.createInvite, { communityId, validDays: 1 })
    await anna.ask(core.joinLink, { joinAddress })
    // Gives Anna a second device, so that she has one to remove while the changes are paused.
    await anna.onNewDevice()
    const [, lost] = await anna.ask(core.devices)
    if (which !== 'a community') {
      const away = { communityId, address: 'http://127.0.0.1:1', upTo: Number.MAX_SAFE_INTEGER }
      // In the second case the community is marked as moved away and Eve leaves it behind, so Anna
      // is the one who still has it here.
      await eve.links.ask(eve.node, moveAway, away)
      await eve.links.ask(eve.node, leaveBehind, { communityId })
    }
    // Paused last, right before Anna's requests, so that the pause is in force when they arrive.
    await eve.links.ask(eve.node, listBelongings, { communityId, pause: true })
    // Both requests need no check of their own: if the pause held them up or had them refused, the
    // test would fail by itself.
    await anna.ask(core.removeDevice, { deviceId: lost?.id ?? '' })
    await anna.ask(core.deleteAccount, { dataDirectory: '' })
    await eve.links.disconnect(eve.node)
  },
)

test('a community can’t be handed back and forth so often that it couldn’t be moved any more', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const [eve, friend] = [await Stranger.create(paced.address), await Stranger.create(paced.address)]
  const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'Garden' })
  await friend.join(await eve.links.ask(eve.node, core.createInvite, { communityId, validDays: 1 }))
  const handOn = async () => {
    for (let i = 0; i < 20; i++) {
      // The two take turns: at 0 Eve hands the community to her friend, at 1 the friend hands it
      // back. The owner at that moment signs, and the text includes how many times it has been
      // handed on, so a signature from an earlier turn doesn't fit a later one.
      const [from, { id: userId }] = i % 2 === 0 ? [eve, friend] : [friend, eve]
      const signature = await from.device.signer.sign(handoverPurpose, handoverText(communityId, userId, i))
      await from.links.ask(from.node, handOver, { communityId, userId, signature })
    }
  }
  // The refusal has to come within these twenty turns.
  await expect(handOn()).rejects.toThrow('wait a moment')
  for (const { links, node: address } of [eve, friend]) await links.disconnect(address)
  await paced.end()
})
