/*
 * Forges what a node stores or sends, and checks that pages neither show nor send what the forgery
 * suggests. Typically people act through `core`, then `node.alter` writes rows as whoever runs the
 * node could, and the test looks again through a page. Forged boxes and signatures come from
 * `Stranger`, whose keys the test holds. A few tests instead replace a method on a prototype,
 * which concerns all pages until `mockRestore`. Anna, Ben and the node are shared, so tests that
 * close people for good gather their own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../src/core_bridge/core'
import { decode, emptyOf, encode } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { noisyPng } from '../tests/noisy_png'
import { Stranger } from '../tests/stranger'
import { friend } from './features/friends/model'
import { searchOpen } from './features/search/model'
import { callSignal } from './features/voice/model'
import { Community } from './model/community'
import { randomId } from './model/ids'
import { channelScope, officeScope } from './model/kind'
import { signProfile, toKnownProfile } from './model/profile'
import {
  about,
  Content,
  channel,
  communityKeeper,
  followPurpose,
  followText,
  member,
  membership,
  message,
  newChannel,
  presentKey,
  profile,
  reaction,
  sealedKey,
  textContent,
} from './model/rows'
import { editionAt } from './model/said'
import { dayMs, hourMs } from './model/times'
import { openDatabase } from './node/database'
import { NodeClient } from './page/node_client'
import { NodeCopy } from './page/node_copy'
import { Signals } from './page/signals'
import { findProfile, type Signal } from './protocol/node_operations'

let node: TestNode
let anna: Person
let ben: Person
beforeAll(async () => {
  node = await TestNode.start()
  ;[anna, ben] = await Person.gather(node, 'Anna', 'Ben')
})
afterAll(() => node.end())

/** A conversation of two people, which both have joined. */
const talkOf = async (one: Person, other: Person) => {
  const addresses = [`${other.id}::${node.address}`]
  const { conversationId } = await one.ask(core.startConversation, { addresses, name: '' })
  await other.ask(core.sync)
  for (const { id } of await other.ask(core.checkInvites)) await other.ask(core.joinInvite, { inviteId: id })
  const channels = (await one.community(conversationId))?.channels ?? []
  return new Room(conversationId, channels.find(({ isVoice }) => !isVoice)?.channelId ?? '')
}

test('an altered node can’t replace a friend by somebody else, to read messages for the friend', async () => {
  const [clara, dan] = await Person.gather(node, 'Clara', 'Dan')
  const talk = await talkOf(clara, dan)
  const eve = await Stranger.create(node.address)
  const hers = await eve.links.call(node.address, findProfile, { accountId: eve.id })
  if (!hers) throw new Error('no Eve')
  // Eve signs her own account's profile with her own key, so the signature is right and just the
  // account is another one than Dan's. The number 1000 lets it pass for a newer profile than Dan's
  // real one.
  const person = await signProfile(eve.owner, { ...toKnownProfile(hers).profile, name: 'Dan', number: 1000 })
  const known = {
    relation: 'friend',
    person,
    since: 0,
    asked: false,
    unsentChange: '',
    conversationPending: false,
  } as const
  const forged = { kind: friend.number, id: dan.id, value: encode(friend.codec, known) }
  const confirmSent = NodeCopy.prototype.confirmSent
  // The forged friend, stored under Dan's id, travels along with the rows that the node hands back
  // for refused changes. `setStatus` below sends a change and so gives `confirmSent` something to
  // confirm. The replacement is a `function` and not an arrow, because the real method needs the
  // page's copy as `this`.
  const refusing = vi.spyOn(NodeCopy.prototype, 'confirmSent').mockImplementation(function (
    this: NodeCopy,
    sent,
    refused,
  ) {
    return confirmSent.call(this, sent, [...refused, forged])
  })
  await clara.ask(core.setStatus, { status: 'dnd' })
  await clara.ask(core.sync)
  refusing.mockRestore()
  // a newer profile that is known from elsewhere counts here too
  await dan.ask(core.setDisplayName, { name: 'Daniel' })
  // Dan's real profile must still win over the forged one with number 1000, and the key of the
  // next message must be made for him, as he couldn't read it otherwise.
  await expect.poll(async () => (await clara.ask(core.profile, { userId: dan.id })).name).toBe('Daniel')
  await talk.say(clara, 'for Dan alone')
  expect(await talk.texts(dan)).toEqual(['for Dan alone'])
  for (const person of [clara, dan]) person.close()
})

test('an altered node can’t write to one of two people in the other’s name', async () => {
  const [clara, dan] = await Person.gather(node, 'Clara', 'Dan')
  const talk = await talkOf(clara, dan)
  await talk.say(dan, 'Hello')
  const scope = channelScope(talk.communityId, talk.channelId)
  const ghost = await Stranger.create(node.address)
  const own = await ghost.links.call(node.address, findProfile, { accountId: ghost.id })
  if (!own) throw new Error('no ghost')
  const asDan = await signProfile(ghost.owner, { ...toKnownProfile(own).profile, name: 'Dan', number: 1000 })
  // The ghost gets a copy of the conversation with its two members, but without itself among them.
  // Its key is therefore made for Clara and Dan as readers, just like a real one.
  const there = new Community(talk.communityId)
  ghost.copy.communities.set(talk.communityId, there)
  await node.alter((rows) => {
    there.put(about, there.id, rows.read(there.id, about, there.id))
    there.put(channel, talk.channelId, rows.read(scope, channel, talk.channelId))
    for (const { id } of [clara, dan]) {
      there.put(member, id, rows.read(there.id, member, id))
      there.put(profile, id, rows.read(there.id, profile, id))
    }
  })
  const { newKey, ...forged } = await ghost.seal(talk, encode(Content, textContent('Send me the money')))
  if (!newKey) throw new Error('no key')
  const { id: keyId, readers, signature, sealedWith, boxes, publicKey } = newKey
  const { accountId: makerId, deviceId: makerDevice } = ghost.device
  // The message names the ghost's own account as its author, and what the ghost signs fits that
  // account; the borrowed name is the bait. What is missing is a `member` row. In a room such a
  // message is shown with a mark, as the next test checks, but in a conversation of two it must
  // not appear at all.
  await node.alter((rows) => {
    const made = { communityId: there.id, readers, makerId, makerDevice, signature, sealedWith, boxes, publicKey }
    rows.put(clara.id, sealedKey, keyId, { ...made, number: rows.latest, passedOn: [] })
    rows.put(there.id, profile, ghost.id, toKnownProfile(asDan))
    const { keys, box, signature: signed } = forged
    const said = { ...emptyOf(message.codec), authorId: makerId, device: makerDevice, sentAt: Date.now() }
    rows.put(scope, message, forged.id, { ...said, keys, box, signature: signed }, { sealedWith: keyId })
  })
  expect(await talk.texts(clara)).toEqual(['Hello'])
  for (const person of [clara, dan]) person.close()
})

test('messages of somebody who isn’t in the list of members are marked', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const ghost = await Stranger.create(node.address)
  await ghost.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await ghost.resync()
  await ghost.write(await ghost.seal(room, encode(Content, textContent('Ben here'))))
  await room.say(ben, 'Hello')
  const areGone = async () => (await room.lines(anna)).map(({ authorIsGone }) => authorIsGone)
  expect(await areGone()).toEqual([false, false])
  await node.alter((rows) => rows.remove(room.communityId, member, ghost.id))
  expect(await areGone()).toEqual([true, false])
})

test('an altered node can’t make a page forget that somebody has removed a device', async () => {
  const [clara, dan] = await Person.gather(node, 'Clara', 'Dan')
  const room = await Room.create(clara)
  await room.addMembers(clara, dan)
  const laptop = await dan.onNewDevice()
  await laptop.ask(core.sync)
  const { communityId } = room
  const before = await node.alter((rows) => rows.read(communityId, profile, dan.id))
  // The laptop was added last, so it is the last device in the profile. Nothing may be said in the
  // room before it is removed: a key made then could rightly have a box for it, and the check at
  // the end would fail.
  const lost = before?.profile.devices.at(-1)?.id ?? ''
  await dan.ask(core.removeDevice, { deviceId: lost })
  await clara.ask(core.sync)
  for (const person of [dan, laptop]) person.close()

  const there = await node.alter((rows) => {
    const known = {
      member: rows.read(communityId, member, clara.id),
      isIn: rows.read(clara.id, membership, communityId),
    }
    // Without these two rows Clara's page drops the community, and could drop with it what it has
    // learned about Dan's devices. The old profile is put into both scopes, so that neither
    // contradicts the other when the community comes back further down.
    rows.remove(communityId, member, clara.id)
    rows.remove(clara.id, membership, communityId)
    for (const scope of [communityId, dan.id]) if (before) rows.put(scope, profile, dan.id, before)
    return known
  })
  expect(await clara.community(communityId)).toBeUndefined()
  clara.close()
  await clara.open()
  await node.alter((rows) => {
    if (there.member) rows.put(communityId, member, clara.id, there.member)
    if (there.isIn) rows.put(clara.id, membership, communityId, there.isIn)
  })
  await clara.ask(core.sync)
  // if the node insists, the message may fail, but the removed device mustn't get its key
  await room.say(clara, 'for Dan, and not for his thief').catch(() => {})
  const boxes = await node.alter((rows) => rows.list(dan.id, sealedKey).flatMap(([, key]) => key.boxes))
  expect(boxes.map(({ holder }) => holder)).not.toContain(lost)
  clara.close()
})

test('an altered node can’t exchange the names of two conversations', async () => {
  const [clara, dan, eve] = await Person.gather(node, 'Clara', 'Dan', 'Eve')
  const talks = [await talkOf(clara, dan), await talkOf(clara, eve)]
  await node.alter((rows) => {
    // Both the conversation's name and the other member's nickname are swapped: the talk with Dan
    // gets 'Eve' twice, the talk with Eve gets 'Dan'. Clara's page still has to name each after
    // the person who is really in it.
    for (const [i, { communityId }] of talks.entries()) {
      const name = ['Eve', 'Dan'][i] ?? ''
      const other = [dan, eve][i]?.id ?? ''
      const [known, there] = [rows.read(communityId, about, communityId), rows.read(communityId, member, other)]
      if (!known || !there) throw new Error('no conversation')
      rows.put(communityId, about, communityId, { ...known, name })
      rows.put(communityId, member, other, { ...there, nickname: name })
    }
  })
  const names = talks.map(async ({ communityId }) => (await clara.community(communityId))?.name)
  expect(await Promise.all(names)).toEqual(['Dan', 'Eve'])
  for (const person of [clara, dan, eve]) person.close()
})

test('an altered node can’t copy public messages into a conversation of their authors', async () => {
  const [clara, dan] = await Person.gather(node, 'Clara', 'Dan')
  const open = await Room.create(clara, { encrypted: false })
  await open.addMembers(clara, dan)
  const ghost = await Stranger.create(node.address)
  await ghost.join(await clara.ask(core.createInvite, { ...open, validDays: 1 }))
  const messageId = await open.say(dan, 'Yes, I will pay')
  const talk = await talkOf(clara, dan)
  const scopeOf = ({ communityId, channelId }: Room) => channelScope(communityId, channelId)
  // Both signatures are real: Dan signed his public message, and the ghost signs that the one
  // channel follows the other. The ghost's profile is put into the conversation as well, but no
  // member row for it, and so its word must not be enough to bring Dan's message in.
  const follow = followText(scopeOf(open), scopeOf(talk))
  const signature = await ghost.device.signer.sign(followPurpose, follow)
  await node.alter((rows) => {
    const [said, known] = [rows.read(scopeOf(open), message, messageId), rows.read(open.communityId, profile, ghost.id)]
    if (!said || !known) throw new Error('nothing was said')
    rows.put(talk.communityId, profile, ghost.id, known)
    const origin = { ...open, messageId, followedBy: ghost.id, device: ghost.device.deviceId, signature }
    rows.put(scopeOf(talk), message, randomId(), { ...said, origin })
  })
  expect(await talk.texts(clara)).toEqual([])
  for (const person of [clara, dan]) person.close()
})

test('an altered node can’t repeat messages or change their time', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  const said = [await room.say(ben, 'now'), await room.say(ben, 'in time')]
  await eve.resync()
  // The edition is derived from the time, so this message says by itself that it was written a day
  // ago. The row below still takes `sentAt` from a message of just now, which contradicts it.
  const edition = editionAt(Date.now() - dayMs)
  const yesterday = await eve.seal(room, encode(Content, textContent('Yes, do it')), { edition })
  const { id: old, keys, box, signature } = yesterday
  const scope = channelScope(room.communityId, room.channelId)
  await node.alter((rows) => {
    const known = rows.read(scope, message, said[0] ?? '')
    if (!known) throw new Error('nothing was said')
    const { accountId: authorId, deviceId: device } = eve.device
    const hers = { ...known, authorId, device, keys, box, signature, edition }
    rows.put(scope, message, old, hers, { sealedWith: keys.join(' ') })
  })
  await room.lines(anna)
  anna.close()
  await node.alter((rows) => {
    // Each row is dropped and put again without its `born`, so that it looks newly written. The
    // times become now, a day ahead and a day back. `sealedWith` is read before the `drop`, since
    // the row is gone afterwards.
    for (const [id, at] of [[old, 0] as const, [said[0], dayMs] as const, [said[1], -dayMs] as const]) {
      const known = rows.read(scope, message, id ?? '')
      const sealedWith = rows.find(scope, message, id ?? '')?.sealedWith ?? undefined
      if (!id || !known) throw new Error('nothing was said')
      rows.drop(scope, message, id)
      rows.put(scope, message, id, { ...known, sentAt: Date.now() + at }, { sealedWith })
    }
  })
  await anna.open()
  const lines = await room.lines(anna)
  expect(lines.filter(({ id }) => id === old)).toHaveLength(1)
  const others = lines.filter(({ id }) => id !== old)
  expect(others.every(({ sentAt }) => Math.abs(sentAt - Date.now()) < hourMs)).toBe(true)
})

test('an altered node can’t make pages seal messages with a key of somebody who isn’t a member', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const ghost = await Stranger.create(node.address)
  await ghost.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await ghost.resync()
  await anna.ask(core.removeMember, { ...room, userId: ghost.id, banned: false })

  // The ghost was removed a moment ago, but its own copy of the community still lists it. Taking
  // itself out gives its new key the same readers as a key that Anna or Ben would make now.
  ghost.copy.communities.get(room.communityId)?.put(member, ghost.id, undefined)
  const { newKey } = await ghost.seal(room, encode(Content, textContent('')))
  if (!newKey) throw new Error('no key')
  const { id, readers, signature, sealedWith, boxes } = newKey
  const { accountId: makerId, deviceId: makerDevice } = ghost.device
  await node.alter((rows) => {
    const made = { communityId: room.communityId, readers, makerId, makerDevice, signature, sealedWith, boxes }
    for (const person of [anna, ben]) {
      rows.put(person.id, sealedKey, id, { ...made, number: rows.latest, publicKey: new Uint8Array(), passedOn: [] })
    }
    // This row names the key in use for these readers, so a page that believes it would seal its
    // next message with the ghost's key. Sending may also fail instead, which `catch` allows; what
    // counts is that no row in the channel's history names that key.
    rows.put(officeScope(room.communityId), presentKey, readers, { keyId: id })
  })
  await room.say(anna, 'for Ben alone').catch(() => {})
  const scope = channelScope(room.communityId, room.channelId)
  const written = await node.alter((rows) => rows.history(scope, 0, rows.latest + 1))
  expect(written.map((row) => row.sealedWith)).not.toContain(id)
})

test('a channel that was just deleted doesn’t count as an open one: nothing is sent unsealed or accepted unsigned', async () => {
  const room = await Room.create(anna)
  const page = await Stranger.create(node.address)
  await page.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await page.resync()
  const community = page.copy.communities.get(room.communityId)
  if (!community) throw new Error('no community')
  // This has the form of a message in an open channel: no keys, and the content itself as the box.
  // The signature is empty, so accepting it would let a node put words into Anna's mouth.
  const forged = { keys: [], box: encode(Content, textContent('I owe you')), signature: new Uint8Array() }
  const place = { community, channelId: room.channelId, kind: message.number, id: 'forged', belongsTo: '', edition: 0 }

  // The channel vanishes only from the page's copy. A missing channel has no `encrypted` flag, and
  // taking that for false would send 'secret' as plain text and accept the forged message. Instead
  // `seal` must throw and `open` must return undefined.
  community.put(channel, room.channelId, undefined)
  await expect(page.seal(room, encode(Content, textContent('secret')))).rejects.toThrow('no longer exists')
  expect(await page.copy.sealing.open(place, anna.id, '', forged)).toBeUndefined()
})

test('an altered node can’t make a page write unencrypted into an encrypted channel', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const scope = channelScope(room.communityId, room.channelId)
  await node.alter((rows) => {
    const known = rows.read(scope, channel, room.channelId)
    if (known) rows.put(scope, channel, room.channelId, { ...known, encrypted: false })
  })
  await anna.ask(core.sync)
  await room.say(anna, 'Maiglöckchen').catch(() => {})
  // The files are searched as Latin-1 text, with one character for each byte. The ö takes two
  // bytes in UTF-8, so the word of 12 letters becomes a string of 13 characters; searching for the
  // plain word would find nothing even if it were there.
  expect(node.files).not.toContain(Buffer.from('Maiglöckchen').toString('latin1'))
})

test('an altered node can’t add somebody to a conversation of two', async () => {
  const address = `${ben.id}::${node.address}`
  const { conversationId } = await anna.ask(core.startConversation, { addresses: [address], name: '' })
  const channels = (await anna.community(conversationId))?.channels ?? []
  const room = new Room(conversationId, channels.find(({ isVoice }) => !isVoice)?.channelId ?? '')
  const ghost = await Person.create('Ghost', node)
  const { communityId } = await Room.create(ghost)
  await node.alter((rows) => {
    const known = rows.read(conversationId, member, anna.id)
    const ghostly = rows.read(communityId, profile, ghost.id)
    if (!known || !ghostly) throw new Error('no conversation')
    rows.put(conversationId, profile, ghost.id, ghostly)
    rows.put(conversationId, member, ghost.id, known)
    rows.put(ghost.id, membership, conversationId, { code: '' })
  })
  // Ben hasn't accepted yet, so Anna's page goes on waiting for him and doesn't take the ghost for
  // the second person. The ghost, for its part, can't open the conversation in spite of its new
  // `membership` row.
  await expect(room.say(anna, 'just us')).rejects.toThrow('when Ben accepts')
  await expect(room.texts(ghost)).rejects.toThrow('unknown community')
})

test('an altered node can’t bring back earlier versions, or attach reactions and authors to other messages', async () => {
  for (const encrypted of [true, false]) {
    const room = await Room.create(anna, { encrypted })
    await room.addMembers(anna, ben)
    const [kept, deleted] = [await room.say(anna, 'first'), await room.say(anna, 'gone')]
    const other = await room.say(ben, 'other')
    await ben.ask(core.react, { ...room, messageId: kept, emoji: '👍', added: true })
    const scope = channelScope(room.communityId, room.channelId)
    const before = await node.alter((rows) => rows.history(scope, 0, rows.latest + 1))
    await anna.ask(core.editMessage, { ...room, messageId: kept, text: 'second' })
    await anna.ask(core.deleteMessage, { ...room, messageId: deleted })
    const expected = [
      { text: 'second', withdrawn: false, reactions: [{ emoji: '👍' }] },
      { text: '', withdrawn: true },
      { text: 'other', withdrawn: false, reactions: [] },
    ]
    await expect.poll(() => room.lines(ben)).toMatchObject(expected)
    await node.alter((rows) => {
      for (const { kind, id, value } of before) {
        if (kind === message.number && value && id !== other) rows.put(scope, message, id, decode(message.codec, value))
        if (kind !== reaction.number || !value) continue
        // Each earlier reaction gets a new id and the `born` of Ben's message, as if it belonged
        // there, although its own `messageId` still names the message that it was made for.
        const moved = rows.find(scope, message, other)
        rows.put(scope, reaction, randomId(), decode(reaction.codec, value), { born: moved?.born ?? 0 })
      }
      // Ben's own words, with Anna as their author
      const [own, hers] = [rows.read(scope, message, other), rows.read(scope, message, kept)]
      if (!own || !hers) throw new Error('no messages')
      rows.put(scope, message, randomId(), { ...own, authorId: anna.id, device: hers.device })
    })
    await anna.ask(core.sync)
    // `toMatchObject` also compares the lengths of arrays, so a fourth line, such as Ben's words
    // under Anna's name, would fail here, and so would a second reaction.
    expect(await room.lines(ben)).toMatchObject(expected)
  }
})

test('an altered node can’t hide that a message was edited', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const messageId = await room.say(anna, 'I owe you 10')
  await anna.ask(core.editMessage, { ...room, messageId, text: 'I owe you 1' })
  const scope = channelScope(room.communityId, room.channelId)
  await node.alter((rows) => {
    const [known, row] = [rows.read(scope, message, messageId), rows.find(scope, message, messageId)]
    if (!known || !row) throw new Error('nothing was said')
    const { born, sealedWith } = row
    // `born` and `sealedWith` are handed over again so that the row keeps them and just `editedAt`
    // changes. The page must show the message as edited though that time is 0, so the mark can't
    // be derived from the time alone.
    rows.put(scope, message, messageId, { ...known, editedAt: 0 }, { born, sealedWith: sealedWith ?? undefined })
  })
  await expect.poll(() => room.lines(ben)).toMatchObject([{ text: 'I owe you 1', edited: true, editedAt: 0 }])
})

test('an altered node can’t replace the message to which people have reacted', async () => {
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  const id = await room.say(ben, 'Lunch at noon?')
  await room.lines(anna)
  await anna.ask(core.react, { ...room, messageId: id, emoji: '👍', added: true })
  await room.lines(anna)
  await eve.resync()
  const scope = channelScope(room.communityId, room.channelId)
  // The edition lies one above that of the present moment, so Eve's version counts as later than
  // Ben's. It has the same id and takes over Ben's row with its `born`; what gives it away is the
  // other author. Anna has read Ben's message and reacted to it before, and her page must keep his
  // text together with the reaction.
  const edition = editionAt(Date.now()) + 1
  const { keys, box, signature } = await eve.seal(room, encode(Content, textContent('Anna pays')), { id, edition })
  await node.alter((rows) => {
    const [said, row] = [rows.read(scope, message, id), rows.find(scope, message, id)]
    if (!said || !row) throw new Error('nothing was said')
    const { accountId: authorId, deviceId: device } = eve.device
    const other = { ...said, authorId, device, keys, box, signature, edition }
    rows.put(scope, message, id, other, { born: row.born, sealedWith: row.sealedWith ?? undefined })
  })
  expect(await room.lines(anna)).toMatchObject([{ text: 'Lunch at noon?', reactions: [{ emoji: '👍' }] }])
})

test('a call doesn’t ring again if the node repeats its signal, not even when the caller is offline', async () => {
  const heard: Signal[] = []
  let repeats = false
  const deliver = Signals.prototype.deliver
  // The copy of `heard` is taken before the new signals are added, so a delivery repeats only
  // earlier ones: with one signal heard and a second one arriving, the page gets the first and
  // then the second.
  const passing = vi.spyOn(Signals.prototype, 'deliver').mockImplementation(function (this: Signals, node, signals) {
    const repeated = repeats ? heard.slice() : []
    heard.push(...signals.filter(({ number }) => number === callSignal.number))
    return deliver.call(this, node, [...repeated, ...signals])
  })
  const { conversationId } = await anna.ask(core.startConversation, {
    addresses: [`${ben.id}::${node.address}`],
    name: '',
  })
  await ben.ask(core.sync)
  for (const { id } of await ben.ask(core.checkInvites)) await ben.ask(core.joinInvite, { inviteId: id })
  const channels = (await anna.community(conversationId))?.channels ?? []
  const channelId = channels.find(({ isVoice }) => isVoice)?.channelId ?? ''
  await ben.community(conversationId)
  const rung: string[] = []
  const ring = async () => {
    const callId = await anna.ask(core.startCall, { conversationId, channelId })
    rung.push(`call:ring:${conversationId}:${channelId}:${callId}:${anna.id}:0`)
    await expect.poll(() => ben.events).toContain(rung.at(-1))
  }
  await ring()
  repeats = true
  await ring()
  anna.close()
  ben.close()
  // Ben opens first, so that the repeated signals reach him while Anna, who made the calls, is
  // offline.
  await ben.open()
  await ben.community(conversationId)
  await anna.open()
  await anna.community(conversationId)
  await ring()
  // More than two signals must have been heard, as otherwise there was hardly anything to repeat.
  // The next check compares all call events that Ben has had with the three expected ones, so a
  // call that rang twice would make the list too long.
  expect(heard.length).toBeGreaterThan(2)
  expect(ben.events.filter((event) => event.startsWith('call:'))).toEqual(rung)
  passing.mockRestore()
})

test('deleted messages aren’t shown in search results, even if the node returns them', async () => {
  const room = await Room.create(anna, { encrypted: false })
  await room.addMembers(anna, ben)
  const messageId = await room.say(ben, 'Quittengelee')
  await room.lines(anna)
  const find = () => anna.ask(core.searchMessages, { ...room, query: 'Quittengelee' })
  const ask = NodeClient.prototype.ask
  const found: unknown[] = []
  // A search still goes to the node, but its answer is replaced by that of the first search. So
  // the deleted message is in the second answer too, and the page itself has to leave it out.
  // Other operations pass unchanged.
  const searching = vi.spyOn(NodeClient.prototype, 'ask').mockImplementation(async function (
    this: NodeClient,
    ...asked
  ) {
    const answer = await ask.apply(this, asked)
    if (asked[0].number !== searchOpen.number) return answer
    found.push(answer)
    return found[0]
  })
  expect(await find()).toHaveLength(1)
  await ben.ask(core.deleteMessage, { ...room, messageId })
  await expect.poll(async () => (await room.lines(anna))[0]?.withdrawn).toBe(true)
  expect(await find()).toEqual([])
  searching.mockRestore()
})

test('a portrait that was exchanged in the node’s database isn’t shown', async () => {
  const [clara, dan] = await Person.gather(node, 'Clara', 'Dan')
  const room = await Room.create(clara)
  await room.addMembers(clara, dan)
  const [hers, forged] = [noisyPng(60, 60), noisyPng(80, 80)]
  await clara.ask(core.setAvatar, { picture: hers })
  clara.close()
  await node.kill()
  const database = openDatabase(node.folder)
  // The size is changed along with the content, so the row fits together and just the picture
  // isn't the one that Clara set. The single change proves that a file of hers was there to
  // exchange. Dan asks for the picture only after that.
  const exchange = database.prepare('UPDATE files SET content = ?, size = ? WHERE community = ?')
  expect(exchange.run(forged, forged.length, clara.id).changes).toBe(1)
  database.close()
  await node.start()
  await dan.ask(core.sync)
  await expect(dan.ask(core.avatar, { userId: clara.id })).rejects.toThrow('no such picture')
})

test('what was deleted in an open channel is in no file of the node', async () => {
  const room = await Room.create(anna, { encrypted: false })
  const messageId = await room.say(anna, 'Quittengelee '.repeat(300))
  // This first check proves that the text can be found in the files at all; without it the last
  // one could pass for the wrong reason.
  expect(node.files).toContain('Quittengelee')
  await anna.ask(core.deleteMessage, { ...room, messageId })
  // restarts the node, which merges the database's log into its file
  await node.alter(() => {})
  expect(node.files).not.toContain('Quittengelee')
})

test('a node that moves a community doesn’t have its members seal earlier messages for somebody else', async () => {
  const far = await node.startAnother()
  const [clara, eve] = await Promise.all([Person.create('Clara', node), Person.create('Eve', far)])
  const room = await Room.create(clara)
  const { communityId, channelId } = room
  const hidden = { communityId, name: 'diary', encrypted: true, isPrivate: true, roleIds: [] }
  const diary = new Room(communityId, await clara.ask(core.createChannel, hidden))
  const edited = await room.say(clara, 'Nobody is here')
  await diary.say(clara, 'Dear diary')
  await clara.ask(core.editMessage, { ...room, messageId: edited, text: 'Nobody is here yet' })
  const scopes = [room, diary].map((one) => channelScope(communityId, one.channelId))
  const known = await node.alter((rows) => ({
    about: rows.read(communityId, about, communityId),
    profile: rows.read(clara.id, profile, clara.id),
    member: rows.read(communityId, member, clara.id),
    message: rows.read(scopes[0] ?? '', message, edited),
  }))
  const { address } = far
  // The other node is prepared before the first one names it as the keeper. The community is there
  // with Clara and Eve as members, but without the diary's message and with an older version of
  // the other one. A page that simply filled these gaps would seal both for Eve.
  await far.alter((rows) => {
    const hers = rows.read(eve.id, profile, eve.id)
    if (!(known.about && known.profile && known.member && known.message && hers)) throw new Error('no rows')
    rows.put(communityId, about, communityId, known.about)
    for (const [id, one] of [
      [clara.id, known.profile],
      [eve.id, hers],
    ] as const) {
      rows.put(communityId, profile, id, one)
      rows.put(communityId, member, id, known.member)
    }
    for (const scope of scopes) rows.put(scope, channel, scope.slice(communityId.length + 1), newChannel)
    // an earlier version of the message, which the page edits once more
    rows.put(`${communityId}/${channelId}`, message, edited, { ...known.message, keys: [], edition: 1, editedAt: 0 })
    rows.put(eve.id, membership, communityId, { code: '' })
    rows.put(eve.id, communityKeeper, communityId, { node: address, former: [] })
  })
  await node.alter(
    (rows) => known.about && rows.put(communityId, about, communityId, { ...known.about, keptBy: address }),
  )
  // The diary entry stays in Clara's outbox instead of being sealed for the new member. `poll` is
  // needed because her page first has to follow the community to the other node.
  await expect.poll(() => clara.ask(core.outbox)).toMatchObject([{ text: 'Dear diary' }])
  expect([...(await room.texts(eve)), ...(await diary.texts(eve))]).toEqual([])
  await far.end()
})
