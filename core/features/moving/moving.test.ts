/*
 * Moves communities between nodes that really run, and checks what their members can still read,
 * write and join afterwards. Two nodes, `node` and `far`, serve the whole run, while tests that
 * end a node or need special limits start one of their own. `Person` acts through the operations
 * that a page offers, and `Stranger` sends protocol operations to a node directly, so these tests
 * check what the node itself refuses. Where a state can't be reached through a page, `alter`
 * writes rows into a node's store and `select` reads them back. Pages follow a move in their own
 * time, so many expectations are polled rather than checked once.
 */
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { decode, emptyOf, encode } from '../../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { noisyPng } from '../../../tests/noisy_png'
import { connectionsOf, newDevice, Stranger } from '../../../tests/stranger'
import { deletedAccount } from '../../model/deletion'
import { randomId } from '../../model/ids'
import { Signer } from '../../model/keys'
import { channelScope, linksScope, movesScope, officeScope } from '../../model/kind'
import { accountIdOf } from '../../model/profile'
import { newLinkCode } from '../../model/protection'
import {
  about,
  ban,
  blocked,
  category,
  channel,
  goneTo,
  handoverPurpose,
  handoverText,
  invitation,
  inviteLink,
  member,
  membership,
  message,
  noAbout,
  profile,
  sealedKey,
  threadMark,
} from '../../model/rows'
import { dayMs } from '../../model/times'
import { communityIdOf } from '../../node/signatures'
import {
  bringHandovers,
  bringLinks,
  bringRows,
  comeAfter,
  expectCommunity,
  handOver,
  leaveBehind,
  moveAway,
  takeRows,
} from '../../protocol/moving_operations'
import {
  findProfile,
  joinByCode,
  keepDecisions,
  leaveInvitation,
  offerKey,
  passKeysOn,
} from '../../protocol/node_operations'
import { bot } from '../bots/model'
import { mostChannels } from '../channels/model'
import { source } from '../follows/model'

/**
 * These nodes keep their rows from one test to the next. The tests don't disturb each other
 * because they create their own people and communities, so a new test should select by community
 * or account, not count whole tables.
 */
let node: TestNode
let far: TestNode
beforeAll(async () => {
  node = await TestNode.start()
  far = await node.startAnother()
})
afterAll(async () => {
  await far.end()
  await node.end()
})

/** How many scopes and files a node keeps of a community. */
const storedBy = (keeper: TestNode, { communityId }: Room) => ({
  scopes: keeper.select('SELECT id FROM scopes WHERE id LIKE ?', `%${communityId}%`).length,
  files: keeper.select('SELECT id FROM files WHERE community = ?', communityId).length,
})

/** A node keeps a community that has left it for a month, in case the new one loses it. */
const expectDeletedAfterMonth = async (keeper: TestNode, room: Room) => {
  // Without this check the poll at the end would also succeed if the node had thrown the community
  // away at the moment of the move.
  expect(storedBy(keeper, room).scopes).toBeGreaterThan(0)
  // Dates the departure back by 31 days instead of waiting. The helper deletes nothing itself: the
  // poll waits until the node has noticed that the month is over.
  await keeper.alter((rows) => {
    const gone = rows.read(movesScope, goneTo, room.communityId)
    if (gone) rows.put(movesScope, goneTo, room.communityId, { ...gone, at: Date.now() - 31 * dayMs })
  })
  await expect.poll(() => storedBy(keeper, room)).toEqual({ scopes: 0, files: 0 })
}

const move = (person: Person, { communityId }: Room, to: TestNode) =>
  person.ask(core.moveCommunity, { communityId, serverAddress: to.address })

test('a member who is offline while a community moves there and back, or further, reads what was written meanwhile', async () => {
  const third = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'before')
  // Ben reads the channel while it is still at the first node, so his device has a state from
  // before the moves that it has to continue.
  await room.lines(ben)
  const written = ['before']
  // The first way ends where it began, at `node`. The second starts there again and ends at
  // `third`, so Ben has to find the community two stops further on. The stops are numbered by the
  // length of `written`, so the texts are 'at stop 1' and 'at stop 2' on the first way, 3 and 4 on
  // the second.
  for (const way of [
    [far, node],
    [far, third],
  ]) {
    // Ben is closed for both moves of a way, so he can't follow them one by one.
    ben.close()
    for (const to of way) {
      await move(anna, room, to)
      const text = `at stop ${written.length}`
      await room.say(anna, text)
      written.push(text)
    }
    await ben.open()
    // While Ben's page hasn't followed yet, reading may fail. That counts as an empty list, so the
    // poll tries again instead of ending the test.
    await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(written)
  }
  await third.end()
})

test('a community can move though others have made more invite links than a node accepts; those of its owner still work', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 7 })
  const link = { communityId: room.communityId, until: Date.now() + dayMs, movedTo: '', isPublic: false }
  // 500 made-up accounts with 20 links each give 10,000 links, none of them by Anna. Her own link
  // was made above through her page.
  const others = Array.from({ length: 500 }, randomId)
  await node.alter((rows) => {
    for (let i = 0; i < 20; i++)
      for (const by of others) rows.put(linksScope, inviteLink, newLinkCode(room.communityId), { ...link, by })
  })
  await room.addMembers(anna, ben)
  await move(anna, room, far)
  // Cleo uses the address that Anna got before the move, so the owner's link must have survived
  // among the 10,000 others.
  await cleo.ask(core.joinLink, { joinAddress })
  await room.say(cleo, 'here')
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['here'])
})

test('of thousands of files the old node lists some at a time, and the last ones move too', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  const database = new Database(join(node.folder, 'node.db'))
  // The recursion has no end of its own: LIMIT stops it after 5000 rows. The files get the numbers
  // 1 to 5000 as ids and hold one byte each, so their number is what matters here and not their
  // size.
  database
    .prepare(
      `WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers LIMIT 5000)
       INSERT INTO files (id, community, channel, account, belongs_to, size, stored, content)
       SELECT n, ?, 'unused', 'anybody', '', 1, ?, x'00' FROM numbers`,
    )
    .run(room.communityId, Date.now())
  database.close()
  // This file is posted in the usual way after the 5000 others are stored, and it is the one whose
  // content is compared in the end.
  const picture = noisyPng(20, 20)
  const messageId = await anna.ask(core.queueMessage, { ...room, text: 'look', picture, files: [], fallbackText: '' })
  await anna.ask(core.sendQueued, { localId: messageId })
  await move(anna, room, far)
  // The picture is asked for on an added device, since Anna's first device made it and could show
  // it without the new node.
  const laptop = await anna.onAddedDevice()
  await expect.poll(() => laptop.ask(core.lineImage, { ...room, messageId }).catch(() => undefined)).toEqual(picture)
})

test('somebody with unread mentions in a thousand threads follows their community', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'before')
  await room.lines(ben)
  // Ben has read everything so far, so the marks written below are the only unusual thing about
  // his account.
  await ben.ask(core.markRead, room)
  await ben.ask(core.sync)
  await node.alter((rows) => {
    const scope = channelScope(room.communityId, room.channelId)
    // The marks are rows of Ben's account, not of the community. Each names a thread by the
    // channel's scope and a random id, so there are 1000 different ones.
    for (let i = 0; i < 1000; i++) rows.put(ben.id, threadMark, `${scope}/${randomId()}`, { upTo: 1 })
  })
  // Both pages catch up before the move begins, so that Ben's page deals with the marks as well.
  await Promise.all([anna, ben].map(({ ask }) => ask(core.sync)))
  await move(anna, room, far)
  await room.say(anna, 'after')
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['before', 'after'])
})

test('a device that was added at another node reads the older messages also when the community is back', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'before')
  await move(anna, room, far)
  // Ben's first device must have followed to `far` before the laptop is added. Otherwise the
  // laptop would be added while the account still took the community to be at `node`.
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['before'])
  const laptop = await ben.onAddedDevice()
  await expect.poll(() => room.texts(laptop).catch(() => [])).toEqual(['before'])
  // With the first device closed, the laptop has to find the way back by itself.
  ben.close()
  await move(anna, room, node)
  await room.say(anna, 'after')
  // 'before' was written before the laptop existed and at the node to which the community returns,
  // so it checks more than 'after' does.
  await expect.poll(() => room.texts(laptop).catch(() => [])).toEqual(['before', 'after'])
})

test('somebody who was removed at another node can join again when the community is back', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // Ben misses the move, the removal and the return. His device still takes him for a member when
  // it opens again.
  ben.close()
  await move(anna, room, far)
  // He is removed without a ban, so a new invitation may let him in again.
  await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: false })
  await move(anna, room, node)
  await ben.open()
  // The node had Ben as a member when the community left. His old membership there must not come
  // to life again when the community returns.
  expect(await ben.communities()).toEqual([])
  await room.addMembers(anna, ben)
  await room.say(anna, 'Welcome back')
  await expect.poll(() => room.texts(ben)).toEqual(['Welcome back'])
})

test('a member who missed the move reads everything after a new invitation, though the old node is gone for good', async () => {
  // This node is ended for good within the test, so it can't be one of the shared two. Only Anna
  // has her account there: Ben's home node keeps running.
  const old = await node.startAnother()
  const anna = await Person.create('Anna', old)
  const ben = await Person.create('Ben', node)
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'read')
  await room.lines(ben)
  ben.close()
  // Ben is already closed, so this message can reach him only through the copy that was carried to
  // `far`.
  await room.say(anna, 'not read')
  await move(anna, room, far)
  await room.say(anna, 'elsewhere')
  // The old node ends only after the move, because the copying reads from it.
  await old.end()
  await ben.open()
  // Ben's device still has the community at a node that doesn't answer any more. He leaves it
  // there first, so that the invitation brings him in anew.
  await ben.ask(core.leaveCommunity, room)
  await room.addMembers(anna, ben)
  // The three texts come from three situations: read before the move, written at the old node
  // while Ben was away, and written at the new node.
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['read', 'not read', 'elsewhere'])
  await room.say(ben, 'here again')
  // Anna's home node is gone too, so `room.lines` would fail
  const shown = async () => (await anna.ask(core.linesUpdate, { ...room, limit: 1, token: '' })).lines
  await expect.poll(shown).toMatchObject([{ text: 'here again' }])
})

test('a member who was offline during a move learns the new node from the owner’s page, though the old node is gone for good', async () => {
  const old = await node.startAnother()
  // a node that claims to be the keeper of every community
  const liar = await TestNode.startAltered((source) =>
    source.replace(/(if \(!known\) return \{ isHere: )false/, '$1true'),
  )
  const anna = await Person.create('Anna', old)
  const ben = await Person.create('Ben', node)
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'read')
  await room.lines(ben)
  // A stranger leaves Ben an invitation to the community that he already belongs to, but with the
  // address of the node that claims to keep it.
  const { links } = await Stranger.create(node.address)
  const about = { accountId: ben.id, communityId: room.communityId, kind: 'community' as const, present: '' }
  await links.ask(node.address, leaveInvitation, { ...about, node: liar.address, serverReads: false })
  await links.disconnect(node.address)
  // Makes Ben's page look at its invitations and then tells where it takes the community to be.
  // The order matters, since checking the invitations is what could change the address.
  const where = async () => {
    await ben.ask(core.checkInvites)
    return (await ben.community(room.communityId))?.serverAddress
  }
  // Gives undefined if there is no such row, and null if the row has lost its value. Both are
  // falsy, as the poll below needs.
  const storedInvitation = () =>
    node.select('SELECT value FROM rows WHERE id = ? AND kind = ?', room.communityId, invitation.number)[0]
  // Shows that the invitation has arrived. Otherwise its absence later on would prove nothing.
  expect(storedInvitation()).toBeTruthy()
  // Only the effect of `where` is needed here, and its result is dropped. The poll goes on until
  // Ben's page has dealt with the invitation and the row is gone.
  await expect.poll(() => where().then(storedInvitation)).toBeFalsy()
  const known = await ben.ask(core.nodeLatencies)
  // The address of the lying node must not be among those that Ben's account knows. Both lists are
  // sorted because the nodes come in the order of their speed, which differs from run to run.
  expect(known.map(({ address }) => address).sort()).toEqual([node.address, old.address].sort())

  ben.close()
  const isThere = async () => (await anna.ask(core.statuses)).some(({ userId }) => userId === ben.id)
  // The move waits until Anna no longer sees Ben. If his connection were still open, he could
  // learn the new address from the old node, and the test would prove nothing about the owner's
  // page.
  await expect.poll(isThere).toBe(false)
  await move(anna, room, far)
  await room.say(anna, 'elsewhere')
  await old.end()
  await ben.open()
  // An error becomes a string, which differs from the address, so the poll continues. It gets 20
  // seconds, since the node that Ben's device knows doesn't answer any more.
  await expect.poll(() => where().catch(String), { timeout: 20_000 }).toBe(far.address)
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['read', 'elsewhere'])
  await room.say(ben, 'here I am')
  // Anna's home node is gone too, so `room.lines` would fail
  const shown = async () => (await anna.ask(core.linesUpdate, { ...room, limit: 1, token: '' })).lines
  await expect.poll(shown).toMatchObject([{ text: 'here I am' }])
  await liar.end()
})

test('a community moves with all that was said there, while people write and one of them is away', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, cleo)
  const { communityId } = room
  // The picture in a message, the emoji and Ben's reading mark stand for the different things that
  // have to come along: files, settings and what belongs to a single member.
  const picture = noisyPng(300, 200)
  const shown = { ...room, text: 'look', picture, files: [], fallbackText: '' }
  const messageId = await anna.ask(core.queueMessage, shown)
  await anna.ask(core.sendQueued, { localId: messageId })
  const rose = { communityId, kind: 'emoji' as const, name: 'rose', bytes: noisyPng(20, 20) }
  const itemId = await anna.ask(core.addCommunityEmoji, rose)
  await room.say(ben, 'nice')
  await room.lines(ben)
  await ben.ask(core.markRead, room)
  ben.close()
  await room.say(anna, 'Ben hasn’t read this')

  // Collects what Cleo writes during the move, in the order in which it was queued. How many texts
  // these are depends on how long the move takes.
  const said: string[] = []
  let isOver = false
  const talking = (async () => {
    // The flag is looked at between two messages only, so the last message is still queued, noted
    // and sent after the move is over.
    for (let i = 0; !isOver; i++) {
      const text = `${i}`
      await room.queue(cleo, text)
      said.push(text)
      await cleo.ask(core.flushOutbox)
    }
  })()
  await move(anna, room, far)
  isOver = true
  // Without waiting here, `said` could still grow while the lists below are compared.
  await talking

  expect(await anna.community(communityId)).toMatchObject({ serverAddress: far.address })
  // Messages from before and during the move must be there once each and in order: none lost while
  // the old node closed, none doubled by a repeated round of copying.
  await expect.poll(() => room.texts(anna)).toEqual(['look', 'nice', 'Ben hasn’t read this', ...said])
  expect(await room.texts(cleo)).toEqual(await room.texts(anna))

  await ben.open()
  await expect.poll(async () => (await ben.community(communityId))?.serverAddress).toBe(far.address)
  expect(await room.texts(ben)).toEqual(await room.texts(anna))
  // Ben marked everything as read before he left. Unread are Anna's message after that and all of
  // Cleo's: if she wrote 4 during the move, the count is 5.
  expect(await room.channel(ben)).toMatchObject({ unreadCount: said.length + 1 })
  // Ben's device opened again after the move, so this also checks that the files can be had
  // through the new node's address.
  expect(await ben.ask(core.lineImage, { ...room, messageId })).toEqual(picture)
  expect(await ben.ask(core.emojiPicture, { communityId, itemId, still: false })).toEqual(rose.bytes)
  await room.say(ben, 'here I am')
  expect((await room.texts(cleo)).at(-1)).toBe('here I am')

  // The old copy has to be gone before the community returns. Then everything that is read at
  // `node` afterwards has come back from `far`.
  await expectDeletedAfterMonth(node, room)
  await move(anna, room, node)
  for (const person of [ben, cleo])
    await expect.poll(async () => (await person.community(communityId))?.serverAddress).toBe(node.address)
  await room.say(cleo, 'home again')
  expect((await room.texts(ben)).at(-1)).toBe('home again')
})

test('after a move too, members see when another one goes offline', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // Tells whether `one` finds `other` among the statuses. People who are offline aren't expected
  // in that list.
  const sees = async (one: Person, other: Person) =>
    (await one.ask(core.statuses)).some(({ userId }) => userId === other.id)
  // Before the move they see each other, so a later absence means that something has changed.
  await expect.poll(() => sees(ben, anna)).toBe(true)
  await move(anna, room, far)
  await expect.poll(async () => (await ben.community(room.communityId))?.serverAddress).toBe(far.address)
  await room.say(ben, 'here too')
  // Both directions are tried after the move: first Ben goes and Anna looks, then Anna goes and
  // Ben looks.
  ben.close()
  await expect.poll(() => sees(anna, ben)).toBe(false)
  await ben.open()
  await expect.poll(() => sees(ben, anna)).toBe(true)
  anna.close()
  await expect.poll(() => sees(ben, anna)).toBe(false)
})

test('somebody who left before a move and joins again after it writes and reads like the others', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'both of us')
  // Ben leaves while the community is at the old node, so he isn't a member when it is copied.
  await ben.ask(core.leaveCommunity, room)
  await move(anna, room, far)
  await room.addMembers(anna, ben)
  await room.say(anna, 'the same two again')
  await room.say(ben, 'I am back')
  // What was said before Ben left isn't expected, though he was there at the time. He starts with
  // what is written after he joined again.
  expect(await room.texts(ben)).toEqual(['the same two again', 'I am back'])
  // Anna stayed a member throughout, so her list has the older message too, and the same two as
  // Ben's after it.
  expect(await room.texts(anna)).toEqual(['both of us', 'the same two again', 'I am back'])
})

test('a message that is queued on one device arrives though another device has followed the community first', async () => {
  // Anna's account lives at `far` and the community at `node`, so the move brings the community to
  // Anna's home node.
  const anna = await Person.create('Anna', far)
  const ben = await Person.create('Ben', node)
  const room = await Room.create(ben)
  await room.addMembers(ben, anna)
  const laptop = await anna.onNewDevice()
  // The laptop needs the channel before it can write into it without a connection, so the test
  // waits until it can show its lines.
  await expect.poll(() => room.lines(laptop).catch(() => undefined)).toBeDefined()
  // With the community's node down, the message below can only be queued on the laptop.
  await node.kill()
  await room.queue(laptop, 'from the laptop')
  laptop.close()
  // The node has to run again for the move, since the community is copied from there. The laptop
  // stays closed, so its message is still addressed to the old place.
  await node.start()
  await move(ben, room, far)
  await room.say(anna, 'from the desk')
  // Now Anna's home node is down too, which is also the community's new one. The laptop opens and
  // tries to send before it can have learnt of the move from there.
  await far.kill()
  await laptop.open()
  await laptop.ask(core.flushOutbox)
  await far.start()
  // The message isn't queued a second time: the attempt that failed must be continued. It comes
  // last because the other one reached the node earlier.
  await expect.poll(() => room.texts(ben)).toEqual(['from the desk', 'from the laptop'])
})

test('a community can move back though one of its members never followed it', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'where it began')
  await room.lines(ben)
  ben.close()
  await move(anna, room, far)
  await room.say(anna, 'elsewhere')
  // The community returns before Ben has opened his page, so from his side it has never been
  // anywhere else.
  await move(anna, room, node)
  // After this Ben couldn't get anything from `far` even if his page looked there.
  await expectDeletedAfterMonth(far, room)
  await ben.open()
  await expect.poll(() => room.texts(ben)).toEqual(['where it began', 'elsewhere'])
  await room.say(ben, 'here as ever')
  expect((await room.texts(anna)).at(-1)).toBe('here as ever')
})

test('a community is kept for members who haven’t followed it yet, also when all others have left', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.lines(ben)
  ben.close()
  await move(anna, room, far)
  await room.say(anna, 'take care of it')
  // Ben becomes the owner while he is away, and then Anna leaves. At `far` there is now nobody
  // left who has already followed the community.
  await anna.ask(core.transferOwnership, { ...room, userId: ben.id })
  await anna.ask(core.leaveCommunity, room)
  await ben.open()
  await expect.poll(() => room.texts(ben)).toEqual(['take care of it'])
  await ben.ask(core.leaveCommunity, room)
  // Once the last member leaves, everything goes at once. This is checked without a poll and
  // without moving any date, unlike the month for which a node keeps a community that has moved
  // away.
  expect(storedBy(far, room)).toEqual({ scopes: 0, files: 0 })
})

test('a move can’t overwrite a community that exists, nor bring one under another id', async () => {
  const anna = await Person.create('Anna', node)
  const { communityId } = await Room.create(anna)
  // Takes the stored row itself, so that the claim below differs from the real community only in
  // its owner and its address.
  const [value] = node.select('SELECT value FROM rows WHERE id = ? AND kind = ?', communityId, about.number)
  const known = decode(about.codec, value as Buffer)
  const { id, links } = await Stranger.create(node.address)
  const claimed = { ...known, ownerId: id, keptBy: far.address }
  await expect(links.ask(node.address, expectCommunity, { about: claimed, profiles: [] })).rejects.toThrow(
    'bad community',
  )
  const rows = [{ kind: about.number, id: communityId, value: encode(about.codec, claimed), born: 1 }]
  // The same forged row is tried under the community itself, under its owner's account and under
  // the stranger's own account.
  for (const scope of [communityId, anna.id, id]) {
    await expect(links.ask(node.address, bringRows, { communityId, carried: [{ scope, rows }] })).rejects.toThrow()
  }
  await links.disconnect(node.address)
})

test('a new owner can move the community, and the former one can’t', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'take care of it')
  await anna.ask(core.transferOwnership, { ...room, userId: ben.id })
  await expect(move(anna, room, far)).rejects.toThrow("Only the community's owner can move it.")
  // Ben's page must have learnt that he is the owner before it is asked to move the community.
  await ben.ask(core.sync)
  await move(ben, room, far)
  expect(await room.texts(ben)).toEqual(['take care of it'])
  expect(await ben.community(room.communityId)).toMatchObject({ isOwner: true, serverAddress: far.address })
})

test('a community is replaced only with a handover that its present owner has signed, on a device that wasn’t removed', async () => {
  const [eve, friend] = [await Stranger.create(node.address), await Stranger.create(node.address)]
  await friend.links.to(node.address)
  const communityId = await eve.links.ask(node.address, core.createCommunity, { name: 'Garden' })
  const joinAddress = await eve.links.ask(node.address, core.createInvite, { communityId, validDays: 1 })
  // Anna is made from raw keys instead of a `Person`, because the test needs to sign with each of
  // her devices, also with the one that is listed as removed.
  const [owner, phone, laptop] = [await Signer.from(randomBytes(32)), await newDevice(), await newDevice()]
  const devices = [phone.listed, { ...laptop.listed, removedAt: 1 }]
  const anna = await connectionsOf(owner, node.address, 1, devices, phone)
  const annaId = await accountIdOf(owner.publicKey)
  await anna.ask(node.address, joinByCode, { code: joinAddress.split('#')[1] ?? '' })
  const given = async (to: string, by: Pick<Stranger['device'], 'signer' | 'deviceId'>, earlier: number) => {
    // The signed text holds the community, the receiver and the number of earlier handovers. A
    // signature therefore fits one place in the chain only: 0 for the first handover, 1 for the
    // second.
    const signature = await by.signer.sign(handoverPurpose, handoverText(communityId, to, earlier))
    return { to, device: by.deviceId, signature, at: 0, mark: new Uint8Array() }
  }
  const toAnna = await given(annaId, eve.device, 0)
  // This handover really takes place, so from here on the node has Anna as the present owner.
  await eve.links.ask(node.address, handOver, { communityId, userId: annaId, signature: toAnna.signature })

  await eve.resync()
  const known = eve.copy.communities.get(communityId)?.about ?? noAbout
  const people = [eve.id, friend.id, annaId].map((accountId) =>
    eve.links.call(node.address, findProfile, { accountId }),
  )
  const profiles = (await Promise.all(people)).flatMap((person) => person ?? [])
  // Claims at the node that the community comes from `far`, with the given person as its owner and
  // the given handovers as proof.
  const claim = ({ id: ownerId, links }: Stranger, ...handovers: (typeof known)['handovers']) => {
    const claimed = { ...known, ownerId, handovers, keptBy: far.address }
    return links.ask(node.address, expectCommunity, { about: claimed, profiles })
  }
  // Anna's handover is the second one after Eve's, hence the 1. Only the device that signs differs
  // between the two uses below.
  const fromAnna = ({ signer, listed }: typeof phone) => given(friend.id, { signer, deviceId: listed.id }, 1)
  // From Eve to her friend and back: both signatures are genuine and numbered correctly, but Anna,
  // to whom the node has given the community, has signed neither.
  const thereAndBack = [await given(friend.id, eve.device, 0), await given(eve.id, friend.device, 1)]
  await expect(claim(eve, ...thereAndBack)).rejects.toThrow('community exists')
  // The chain runs as it should, from Eve to Anna to the friend. Its last signature comes from the
  // laptop, though, which is listed as removed.
  await expect(claim(friend, toAnna, await fromAnna(laptop))).rejects.toThrow('community exists')
  // The same chain signed by the phone is accepted. So the refusal before it was due to the device
  // and not to some other part of the claim.
  await claim(friend, toAnna, await fromAnna(phone))
  for (const { links } of [eve, friend]) await links.disconnect(node.address)
  await anna.disconnect(node.address)
})

/** Eve's community, which a friend of hers also belongs to. Eve can claim at the node that it comes from elsewhere. */
const eveAndFriend = async () => {
  const [eve, friend] = [await Stranger.create(node.address), await Stranger.create(node.address)]
  const communityId = await eve.links.ask(node.address, core.createCommunity, { name: 'Garden' })
  const joinAddress = await eve.links.ask(node.address, core.createInvite, { communityId, validDays: 1 })
  await friend.join(joinAddress)
  // Reads through the friend's copy, brought up to date first. If the community isn't there,
  // `noAbout` stands for it.
  const read = async () => {
    await friend.resync()
    return friend.copy.communities.get(communityId)?.about ?? noAbout
  }
  // Hands the community over as its present owner would. The number of handovers is read first
  // because it is part of the signed text, and the result is what the node says afterwards.
  const give = async ({ device, links }: Stranger, userId: string) => {
    const { handovers } = await read()
    const signature = await device.signer.sign(handoverPurpose, handoverText(communityId, userId, handovers.length))
    await links.ask(node.address, handOver, { communityId, userId, signature })
    return read()
  }
  const people = [eve, friend].map(({ id: accountId }) => eve.links.call(node.address, findProfile, { accountId }))
  const profiles = (await Promise.all(people)).flatMap((person) => person ?? [])
  const claim = (known: typeof noAbout) => {
    // A chain of n handovers names n + 1 owners, so that many profiles are sent. Without handovers
    // this is Eve's alone, with one it is hers and her friend's; the order of `people` has to stay
    // that way.
    const claimed = {
      about: { ...known, keptBy: far.address },
      profiles: profiles.slice(0, known.handovers.length + 1),
    }
    return eve.links.ask(node.address, expectCommunity, claimed)
  }
  return { eve, friend, communityId, joinAddress, read, give, claim }
}

test.each(['deleted', 'moved'])('a former owner can’t bring back a community that the new one has %s', async (how) => {
  const { eve, friend, communityId, give, claim } = await eveAndFriend()
  const known = await give(eve, friend.id)
  if (how === 'deleted') await friend.links.ask(node.address, core.deleteCommunity, { communityId })
  else {
    // `upTo` is the number up to which the changes were copied. With the greatest possible one no
    // later change can keep the node from closing the community, although nothing was copied here.
    const there = { communityId, address: far.address, upTo: Number.MAX_SAFE_INTEGER }
    await friend.links.ask(node.address, moveAway, there)
    // Both members also leave the community behind, as pages do that have followed it. The node
    // must remember who owned it even then.
    for (const { links } of [eve, friend]) await links.ask(node.address, leaveBehind, { communityId })
  }
  // Eve presents herself as the first owner, as if she had never handed the community over. The
  // node still has to refuse when it no longer serves the community.
  await expect(claim({ ...known, ownerId: eve.id, handovers: [] })).rejects.toThrow('community exists')
  for (const { links } of [eve, friend]) await links.disconnect(node.address)
})

test('whoever gets a community keeps it, though a former owner has tried to make its node forget an earlier handover', async () => {
  const { eve, friend, communityId, joinAddress, read, give, claim } = await eveAndFriend()
  const ben = await Person.create('Ben', node)
  await ben.ask(core.joinLink, { joinAddress })
  // This keeps the first handover alone, from Eve to her friend. The friend tries to use it once
  // more at the end.
  const { handovers } = await give(eve, friend.id)
  const known = await give(friend, eve.id)
  // Eve, the owner again, lets the community leave and come back. While it is coming she can bring
  // rows for it, which is the moment for the altered row below.
  await eve.links.ask(node.address, moveAway, { communityId, address: far.address, upTo: Number.MAX_SAFE_INTEGER })
  await claim(known)
  // The row says that there were no handovers. If the node believed it, it would count from 0
  // again, and the friend's first handover would fit as the first one.
  const value = encode(about.codec, { ...known, handovers: [] })
  const rows = [{ kind: about.number, id: communityId, value, born: 1 }]
  await eve.links.ask(node.address, bringRows, { communityId, carried: [{ scope: communityId, rows }] })
  await eve.links.ask(node.address, comeAfter, { communityId, marks: [], code: '' })
  await give(eve, ben.id)
  await friend.links.ask(node.address, bringHandovers, { communityId, handovers, profiles: [] })
  // Ben has the community from Eve's last handover. The older one that was brought afterwards must
  // not replace him.
  expect((await read()).ownerId).toBe(ben.id)
  for (const { links } of [eve, friend]) await links.disconnect(node.address)
})

test('a former owner can’t bring anybody into a community by a copy at the node to which it comes back', async () => {
  const [eve, friend, ben, cleo] = await Person.gather(node, 'Eve', 'Friend', 'Ben', 'Cleo')
  const room = await Room.create(eve)
  await room.addMembers(eve, ben, cleo)
  const { communityId } = room
  await room.say(eve, 'here')
  await room.lines(cleo)
  cleo.close()
  await move(eve, room, far)
  // Ben has to be at `far` before he is given the community there.
  await expect.poll(async () => (await ben.community(communityId))?.serverAddress).toBe(far.address)
  // The ownership changes at `far` only. The copy at the old node still names Eve.
  await eve.ask(core.transferOwnership, { communityId, userId: ben.id })
  await expect.poll(async () => (await ben.community(communityId))?.isOwner).toBe(true)
  // an altered page of Eve's can bring this to the old node, which takes her for the owner
  await node.alter((rows) => {
    const known = rows.read(communityId, about, communityId) ?? noAbout
    rows.put(communityId, about, communityId, { ...known, isComing: true })
    rows.put(communityId, member, friend.id, emptyOf(member.codec))
  })
  // Ben, the real owner, now brings the community to the node where the altered copy lies.
  await move(ben, room, node)
  await cleo.open()
  // Cleo has been away since before the first move. Her membership has to come through both moves,
  // or she couldn't write here.
  await room.say(cleo, 'still in it')
  expect(await room.texts(ben)).toEqual(['here', 'still in it'])
  // Friend was put into the copy at the old node but doesn't belong to the community that Ben
  // brought, so the name must be absent.
  expect((await ben.ask(core.memberNames, room)).map(({ name }) => name)).toEqual(['Ben', 'Cleo', 'Eve'])
})

test('a node that a community has left can’t make pages delete messages at the new one', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(ben, 'to stay')
  await room.lines(ben)
  ben.close()
  await move(anna, room, far)
  // Marks all messages in the copy that stayed behind as withdrawn, before Ben's page has heard of
  // the move.
  await node.alter((rows) => {
    const scope = channelScope(room.communityId, room.channelId)
    for (const [id, said] of rows.list(scope, message)) rows.put(scope, message, id, { ...said, withdrawn: true })
  })
  await ben.open()
  const stillThere = 'SELECT id FROM rows WHERE kind = ? AND id = ? AND value IS NOT NULL'
  // Waits until no membership in this community is stored at the old node any more, which means
  // that Ben's page has moved on. Had it passed the withdrawal on, this would show in Anna's list
  // below.
  await expect.poll(() => node.select(stillThere, membership.number, room.communityId)).toEqual([])
  expect(await room.texts(anna)).toEqual(['to stay'])
})

test('only its owner moves a community, and only to somewhere else', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await expect(move(ben, room, far)).rejects.toThrow("Only the community's owner can move it.")
  await expect(move(anna, room, node)).rejects.toThrow('The community is already on that node.')
  // Ben's refused attempt must not leave a trace: after catching up, his account knows the one
  // node that it had before.
  await ben.ask(core.sync)
  expect(await ben.ask(core.nodeLatencies)).toEqual([{ address: node.address, latencyMs: expect.any(Number) }])
})

test('a community that two devices move to two nodes at once is at one of them', async () => {
  const third = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const laptop = await anna.onNewDevice()
  // The laptop can move the community only once it knows it.
  await expect.poll(() => laptop.communities()).toHaveLength(1)
  // One of the moves has to fail, so `allSettled` is needed: `all` would reject at once and
  // wouldn't wait for the other.
  const moves = await Promise.allSettled([move(anna, room, far), move(laptop, room, third)])
  // Which device wins is left open, hence the sorting.
  expect(moves.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  const people = [anna, laptop, ben]
  for (const [i, person] of people.entries()) await room.say(person, `${i}`)
  // All three devices must show all three messages. If the community had been split between the
  // two nodes, somebody would lack a message.
  for (const person of people) await expect.poll(() => room.texts(person)).toEqual(['0', '1', '2'])
  await third.end()
})

test('an invite link made before a move leads to where the community is', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  const joinAddress = await anna.ask(core.createInvite, { communityId: room.communityId, validDays: 7 })
  await move(anna, room, far)
  expect(await ben.ask(core.joinLink, { joinAddress })).toBe(room.communityId)
  await room.say(anna, 'Welcome')
  expect(await room.texts(ben)).toEqual(['Welcome'])
})

test('an invite link that ended after a move broke off doesn’t work at the new node', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const { communityId } = await Room.create(anna)
  const code = newLinkCode(communityId)
  const link = { communityId, by: ben.id, until: 2 ** 50, movedTo: '', isPublic: false }
  // Stands for a link that an earlier, broken move brought to `far`. The old node doesn't have it
  // any more, and its time is far in the future, so it can't simply have expired.
  await far.alter((rows) => rows.put(linksScope, inviteLink, code, link))
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  // The move that succeeds has to leave only the links that the old node still had. The code is
  // tried at the new node's own address.
  await expect(ben.ask(core.joinLink, { joinAddress: `${far.address}/join#${code}` })).rejects.toThrow("doesn't exist")
})

test('files that are posted while a community moves are there afterwards', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const posted = new Map<string, Uint8Array>()
  let isOver = false
  // Posts files without a pause, so that some are sent before the move, some during it and perhaps
  // one just after it.
  const posting = (async () => {
    while (!isOver) {
      const content = randomBytes(300_000)
      const files = [{ name: 'plan.txt', type: '', bytes: content }]
      posted.set(await ben.ask(core.queueMessage, { ...room, text: 'look', files, fallbackText: '' }), content)
      await ben.ask(core.flushOutbox)
    }
  })()
  // The move begins only when several files are there. So the first round of copying has something
  // to carry and later rounds get what was added.
  await expect.poll(() => posted.size).toBeGreaterThan(3)
  // A map keeps the order in which its entries were added, so this is the first message posted,
  // and all replies go to its thread.
  const [threadId = ''] = posted.keys()
  let replies = 0
  const replying = (async () => {
    while (!isOver) {
      await ben.ask(core.sendReply, { ...room, threadId, text: `${++replies}` })
      // as fast as the node allows
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
  })()
  await move(anna, room, far)
  isOver = true
  await Promise.all([posting, replying])
  // Each post makes one line in the channel. Replies are left out of this number and are checked
  // by the count at the thread's first message.
  await expect.poll(async () => (await room.texts(anna)).length).toBe(posted.size)
  const begun = async () => (await room.lines(anna)).find(({ id }) => id === threadId)
  await expect.poll(async () => (await begun())?.replyCount).toBe(replies)
  for (const [messageId, content] of posted) {
    const path = await anna.ask(core.saveFile, { ...room, messageId, fileIndex: 0, directory: anna.folder })
    // Compares whole contents: a file whose pieces were mixed up or cut off would still have its
    // name and its line.
    expect(readFileSync(path).equals(content)).toBe(true)
  }
})

test('a file that was uploaded just before a community moved away stays when it is back', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  await move(anna, room, far)
  const shown = { ...room, text: '', picture: noisyPng(20, 20), files: [], fallbackText: '' }
  const messageId = await anna.ask(core.queueMessage, shown)
  await anna.ask(core.sendQueued, { localId: messageId })
  const [id] = far.select('SELECT id FROM files WHERE community = ?', room.communityId)
  // A file with the same id but without a message, as it would lie at the old node if it had been
  // uploaded there just before the community left.
  const unused = { ...room, id: String(id), accountId: anna.id, belongsTo: '' }
  await node.alter((_rows, files) => files.put(unused, randomBytes(100)))
  await move(anna, room, node)
  // After the return the file has to belong to its message. If the unused one had stayed as it
  // was, its `belongs_to` would still be empty.
  expect(node.select('SELECT belongs_to FROM files WHERE community = ?', room.communityId)).toEqual([messageId])
})

test('a move doesn’t make the files of a community stay longer', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  const files = [{ name: 'plan.txt', type: '', bytes: randomBytes(100) }]
  const localId = await anna.ask(core.queueMessage, { ...room, text: '', files, fallbackText: '' })
  await anna.ask(core.sendQueued, { localId })
  // With a limit of 30 days the storing time decides how long a file stays, so a new time at each
  // move would start the 30 days again.
  const rules = { oldestFirst: true, keepDays: 30 }
  await anna.ask(core.setCommunityStorage, { ...room, ...rules })
  const storedAt = (keeper: TestNode) => keeper.select('SELECT stored FROM files WHERE community = ?', room.communityId)
  const before = storedAt(node)
  await move(anna, room, far)
  expect(await anna.ask(core.communityStorage, room)).toMatchObject(rules)
  // Both the rules and the time at which the file was first stored are carried over. The time at
  // `far` is that of the original, not that of the copy.
  expect(storedAt(far)).toEqual(before)
})

test('a forged list of members doesn’t show its author when these people do something elsewhere', async () => {
  const [anna, eve] = [await Person.create('Anna', node), await Stranger.create(node.address)]
  // The community's id is computed from this row, so Eve can make up one of her own and be its
  // owner without touching anybody else's.
  const ownAbout = { ...noAbout, kind: 'community', seed: `${eve.id} x`, ownerId: eve.id, keptBy: far.address } as const
  const communityId = communityIdOf(ownAbout)
  await eve.links.ask(node.address, expectCommunity, { about: ownAbout, profiles: [] })
  const value = encode(member.codec, emptyOf(member.codec))
  // Eve simply lists Anna as a member, though Anna has never joined.
  const rows = [eve.id, anna.id].map((id) => ({ kind: member.number, id, value, born: 1 }))
  await eve.links.ask(node.address, bringRows, { communityId, carried: [{ scope: communityId, rows }] })
  // Eve adds so many rows of her own that a single row of Anna's would fill the answer, and show in `reached`
  const nobody = encode(blocked.codec, {})
  // The number of rows that just fit into an answer of 512 KiB if each counts 100 bytes more than
  // its value. With an empty value that is 5242: they take 524,200 of 524,288 bytes, and one more
  // row would exceed it.
  const fills = Math.ceil((512 * 1024) / (100 + nobody.length)) - 1
  // Rows are added in batches of 1000 until there are more than `fills`: for 5242 these are 6
  // batches.
  for (let i = 0; i <= fills; i += 1000) {
    const decisions = Array.from({ length: 1000 }, () => ({ kind: blocked.number, id: randomId(), value: nobody }))
    await eve.links.ask(node.address, keepDecisions, { decisions })
  }
  // The latest change comes first, so exactly `fills` rows of Eve's were changed after the one at
  // the index `fills`. Asking from there on leaves just those to be sent.
  const changes = node.select('SELECT changed FROM rows WHERE kind = ? ORDER BY changed DESC', blocked.number)
  const reached = { scope: eve.id, change: Number(changes[fills]) }
  const asked = { communityId, after: 0, upTo: Number.MAX_SAFE_INTEGER, reached }
  // No `reached` means that the answer held all the rest. A single row of Anna's would have made
  // it too large, and Eve could have seen from this that Anna had done something.
  expect((await eve.links.ask(node.address, takeRows, asked)).reached).toBeUndefined()
  await eve.links.disconnect(node.address)
})

test('moving communities to a node can’t fill its disk or memory', async () => {
  const small = await node.startAnother({ VELWYN_NODE_PACE: '', VELWYN_COMMUNITY_STORAGE_MB: '1' })
  // Each mover is a new account with a community of its own, all from the same address.
  const mover = async () => {
    const { id, links } = await Stranger.create(small.address)
    const ownAbout = { ...noAbout, kind: 'community', seed: `${id} x`, ownerId: id, keptBy: node.address } as const
    const communityId = communityIdOf(ownAbout)
    await links.ask(small.address, expectCommunity, { about: ownAbout, profiles: [] })
    const bring = (scope: string, { number: kind }: typeof message | typeof category, value: Uint8Array, count = 1) => {
      const rows = Array.from({ length: count }, () => ({ kind, id: randomId(), value, born: 1 }))
      return links.ask(small.address, bringRows, { communityId, carried: [{ scope, rows }] })
    }
    // One call brings 20 such messages, about 1.8 MB.
    const said = encode(message.codec, { ...emptyOf(message.codec), box: new Uint8Array(90_000) })
    const name = encode(category.codec, { name: 'x'.repeat(90_000), position: 0 })
    return {
      messages: () => bring(channelScope(communityId, randomId()), message, said, 20),
      // settings stay in memory, so fewer of them are allowed, and all accounts of one address share that limit
      names: () => bring(communityId, category, name),
    }
  }
  const [eve, friend] = [await mover(), await mover()]
  await Promise.all([eve.names(), friend.names()])
  // One setting of 90,000 bytes from each was accepted, the next is refused to both. As they share
  // the limit, a further account doesn't help, which the next line checks.
  for (const { names } of [eve, friend]) await expect(names()).rejects.toThrow("you've uploaded too much today")
  await expect(mover()).rejects.toThrow("you've uploaded too much today")
  // Messages are still accepted after the settings were refused, so the two are counted
  // separately. Two calls bring about 3.6 MB, and the third is too much.
  await Promise.all([eve.messages(), eve.messages()])
  await expect(eve.messages()).rejects.toThrow("you've uploaded too much today")
  await small.end()
})

test('rows that would affect other people can’t be moved with a community', async () => {
  const eve = await Stranger.create(far.address)
  const ownAbout = {
    ...noAbout,
    kind: 'community',
    seed: `${eve.id} y`,
    ownerId: eve.id,
    keptBy: node.address,
  } as const
  const communityId = communityIdOf(ownAbout)
  await eve.links.ask(far.address, expectCommunity, { about: ownAbout, profiles: [] })
  // Each of these kinds is refused in the scope it is paired with. The last one shows that the
  // scope matters too: `about` is brought with the community's own id, but into a channel.
  const foreign = [
    [officeScope(communityId), deletedAccount, randomId()],
    [officeScope(communityId), source, randomId()],
    [officeScope(communityId), bot, randomId()],
    [communityId, membership, randomId()],
    [channelScope(communityId, randomId()), about, communityId],
  ] as const
  for (const [scope, { number: kind, codec }, id] of foreign) {
    // The values are empty but properly encoded, so a refusal can't come from a row that the node
    // is unable to read.
    const rows = [{ kind, id, value: encode<unknown>(codec, emptyOf<unknown>(codec)), born: 1 }]
    const brought = { communityId, carried: [{ scope, rows }] }
    // A soft expectation lets the loop go on, so one run shows all the pairs that were wrongly
    // accepted.
    await expect.soft(eve.links.ask(far.address, bringRows, brought)).rejects.toThrow('bad community')
  }
  // the node reads each channel of a community that somebody opens, deleted ones too, so their number is limited
  const named = { kind: channel.number, value: undefined, born: 1 }
  // One more than allowed. The rows have no value, which is how deleted channels are brought, and
  // each lies in a scope of its own.
  const channels = Array.from({ length: mostChannels + 1 }, randomId)
  const all = channels.map((id) => ({ scope: channelScope(communityId, id), rows: [{ ...named, id }] }))
  await expect(eve.links.ask(far.address, bringRows, { communityId, carried: all })).rejects.toThrow('too large')
  await eve.links.disconnect(far.address)
})

test('a community can’t be moved with more bans than a node can read at once', async () => {
  const eve = await Stranger.create(far.address)
  const ownAbout = {
    ...noAbout,
    kind: 'community',
    seed: `${eve.id} z`,
    ownerId: eve.id,
    keptBy: node.address,
  } as const
  const communityId = communityIdOf(ownAbout)
  await eve.links.ask(far.address, expectCommunity, { about: ownAbout, profiles: [] })
  const scope = officeScope(communityId)
  const bring = () => {
    const rows = [{ kind: ban.number, id: randomId(), value: encode(ban.codec, { by: eve.id, at: 1 }), born: 1 }]
    return eve.links.ask(far.address, bringRows, { communityId, carried: [{ scope, rows }] })
  }
  // A single ban is accepted. So when the same call is refused below, the reason is the number of
  // bans already stored.
  await bring()
  // Written into the store directly, since bringing 100,000 bans through the protocol would itself
  // meet the limits.
  await far.alter((rows) => {
    for (let i = 0; i < 100_000; i++) rows.put(scope, ban, String(i), { by: eve.id, at: 1 })
  })
  await expect(bring()).rejects.toThrow('too large')
  await eve.links.disconnect(far.address)
})

test('a member who says repeatedly that they follow a community is announced once', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  // The highest change number among the rows of Eve's profile. Each time the row is written it
  // would get a later number, and the members would be told of her again.
  const latestChange = () =>
    node.select('SELECT max(changed) FROM rows WHERE kind = ? AND id = ?', profile.number, eve.id)
  const before = latestChange()
  await eve.links.ask(node.address, comeAfter, { communityId: room.communityId, marks: [], code: '' })
  expect(latestChange()).toEqual(before)
})

test('a key that a stranger stored under the same id doesn’t keep a member from reading messages after a move', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const dora = await Person.create('Dora', far)
  // Ben belongs to both communities: Anna's, which will move, and Dora's, which already is at the
  // node to which the other one goes.
  const [room, trap] = [await Room.create(anna), await Room.create(dora)]
  await room.addMembers(anna, ben)
  await trap.addMembers(dora, ben)
  await room.say(anna, 'for Ben too')
  // `alter` also hands back what its function returns. Here it only reads the id of a key that is
  // stored for Ben.
  const [keyId = ''] = await node.alter((rows) => rows.list(ben.id, sealedKey).map(([id]) => id))
  const eve = await Stranger.create(far.address)
  await eve.join(await dora.ask(core.createInvite, { ...trap, validDays: 1 }))
  await eve.resync()
  const { newKey } = await eve.seal(trap, new Uint8Array())
  if (!newKey) throw new Error('no key')
  // Eve offers a key of Dora's community under the id of Ben's key. At `far` that id is now taken
  // before Anna's community arrives.
  await eve.links.ask(far.address, offerKey, { ...trap, key: { ...newKey, id: keyId } })
  await eve.links.disconnect(far.address)
  await move(anna, room, far)
  // Ben can read this only if the right key has come along in spite of the id being taken.
  await expect.poll(() => room.texts(ben)).toEqual(['for Ben too'])
  // a device that comes later gets the key too
  const laptop = await ben.onAddedDevice()
  await expect.poll(() => room.texts(laptop)).toEqual(['for Ben too'])
})

test('a deleted account is also gone from a community that has only just moved', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.lines(ben)
  ben.close()
  await move(anna, room, far)
  // Ben learns of the move only now and deletes his account right away, so his page may not have
  // followed yet.
  await ben.open()
  await ben.ask(core.deleteAccount, { dataDirectory: '' })
  // Anna asks at the new node, where Ben was brought as a member by the copying. The deletion has
  // to reach that node too.
  await expect.poll(async () => (await anna.ask(core.memberNames, room)).map(({ name }) => name)).toEqual(['Anna'])
})

test('somebody who knows an invite link can’t keep its community from moving', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  const joinAddress = await anna.ask(core.createInvite, { communityId: room.communityId, validDays: 7 })
  const eve = await Stranger.create(far.address)
  const ownAbout = {
    ...noAbout,
    kind: 'community',
    seed: `${eve.id} ${randomId()}`,
    ownerId: eve.id,
    keptBy: node.address,
  } as const
  const communityId = communityIdOf(ownAbout)
  await eve.links.ask(far.address, expectCommunity, { about: ownAbout, profiles: [] })
  const link = { communityId, by: eve.id, until: 2 ** 50, movedTo: '', isPublic: false }
  // Eve brings the code of Anna's link as if it belonged to her own community.
  const taken = { communityId, links: [{ code: joinAddress.split('#')[1] ?? '', link }] }
  // If the node took it, the code would already be in use there when Anna's community brings its
  // links.
  await expect(eve.links.ask(far.address, bringLinks, taken)).rejects.toThrow('bad community')
  await eve.links.disconnect(far.address)
  await move(anna, room, far)
  expect(await ben.ask(core.joinLink, { joinAddress })).toBe(room.communityId)
})

test('a member with hundreds of devices can’t keep their community from moving', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  const joinAddress = await anna.ask(core.createInvite, { communityId: room.communityId, validDays: 7 })
  const owner = await Signer.from(randomBytes(32))
  const device = await newDevice()
  // Together with the first one the account has 271 devices, made directly because no page would
  // be needed for them.
  const others = await Promise.all(Array.from({ length: 270 }, newDevice))
  const devices = [device, ...others].map(({ listed }) => listed)
  const eve = await connectionsOf(owner, node.address, 1, devices, device)
  await eve.ask(node.address, joinByCode, { code: joinAddress.split('#')[1] ?? '' })
  // Writing a message makes a key that is sealed for the members, and its id is read from the
  // store below.
  await room.say(anna, 'Hello')
  const eveId = await accountIdOf(owner.publicKey)
  const keyIds = await node.alter((rows) => rows.list(eveId, sealedKey).map(([id]) => id))
  // The boxes hold random bytes. Their number and size is what counts: the same keys are passed on
  // to each of the 271 devices.
  const keys = keyIds.map((id) => ({ id, communityId: room.communityId, box: randomBytes(200) }))
  for (const { id: deviceId } of devices)
    await eve.ask(node.address, passKeysOn, { deviceId, sealedWith: randomBytes(32), keys })
  // Anna's page catches up with all this first, so that it moves the community in its present
  // state.
  await anna.ask(core.sync)
  await move(anna, room, far)
  expect(await room.texts(anna)).toEqual(['Hello'])
})
