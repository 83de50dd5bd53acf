/*
 * Checks that messages in encrypted channels stay readable for the people who should read them,
 * and that removed people and devices drop out of the keys used afterwards. The tests share one
 * node but each makes its own people and communities on it, so a test that kills the node has to
 * start it again before it ends. People act through their pages, Eve seals and writes her messages
 * and keys by hand, and altering the node reads or plants rows behind both. Changes reach pages
 * with a delay, so the tests sync or poll before they rely on them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { emptyOf, encode } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { Stranger } from '../tests/stranger'
import { randomId } from './model/ids'
import { channelScope, type Kind, officeScope } from './model/kind'
import { Content, groupedKey, Member, member, message, profile, sealedKey, textContent } from './model/rows'
import { editionAt } from './model/said'
import { openDatabase } from './node/database'
import { HomeNode } from './node/home_node'
import { dropUnusedKeys } from './node/unused_keys'

/**
 * Assigned once the node has started. The helpers and hooks below read it when they run, not when
 * they are defined, so they may refer to it here already.
 */
let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

const saying = (text: string) => encode(Content, textContent(text))

/**
 * Goes where a holder expects a sealed key. The holder is still listed as having a box, but can't
 * open it.
 */
const rubbish = new Uint8Array(60)

/** Anna and Ben, and with them Eve, whose page is altered. */
const joinedByEve = async () => {
  // Eve joins last, through an invite, so Anna and Ben are already members when she makes a key
  // for the room.
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await eve.resync()
  /** Has Anna write something, and returns what Ben then reads. */
  const next = async () => {
    // Each call sends another message, so polling this function gives the pages a new chance in
    // every round to use a key that Ben can open. Texts from earlier rounds don't count, because
    // just the last one is returned.
    await room.say(anna, 'for all')
    return (await room.texts(ben)).at(-1)
  }
  return { eve, room, ben, next }
}

test('somebody who can’t open a channel’s key sees that there is a message, and can read the next ones', async () => {
  const { eve, room, ben, next } = await joinedByEve()
  // Keys that have a public key are the group's and pass unchanged. In a channel's key, which has
  // none, the holders stay the same but each box is spoiled, so the others find a box addressed to
  // them that doesn't open.
  eve.alterKey = (key) =>
    key.publicKey.length > 0 ? key : { ...key, boxes: key.boxes.map(({ holder }) => ({ holder, box: rubbish })) }
  // This write has no catch, unlike the one in the next test: the node has to accept the message,
  // or Ben would have no unreadable line to see.
  await eve.write(await eve.seal(room, saying('not for you')))
  await expect.poll(() => room.lines(ben)).toMatchObject([{ text: '', unreadable: true }])
  // a moment later the pages that can't open the key have replaced it by themselves
  await expect.poll(next).toBe('for all')
})

test('somebody who can’t open their group’s key can read the next messages', async () => {
  const { eve, room, next } = await joinedByEve()
  const isOwn = (holder: string) => holder === eve.device.deviceId
  // The reverse of the test above: the channel's key passes unchanged and the group's key is
  // spoiled. Eve keeps her own box intact, so that she can still open the group's key and seal
  // with it herself.
  eve.alterKey = (key) => ({
    ...key,
    boxes: key.boxes.map((one) => (key.publicKey.length === 0 || isOwn(one.holder) ? one : { ...one, box: rubbish })),
  })
  // fails if the others' pages have replaced the key before she writes
  await eve.write(await eve.seal(room, saying('not for you'))).catch(() => {})
  await expect.poll(next).toBe('for all')
})

/** The keys that open the newest message: its own, and those that this one is sealed to. */
const keysOfNewest = ({ communityId, channelId }: Room, people: readonly string[]) =>
  node.alter((rows) => {
    // Collects the key ids of the whole history in order and keeps the last one. Messages that
    // name no key are skipped, so this is the newest message that was sealed with one; with none
    // at all the id is empty and the lookups below have nothing to find.
    const [keyId = ''] = rows
      .history(channelScope(communityId, channelId), 0, rows.latest + 1)
      .flatMap(({ sealedWith }) => sealedWith ?? [])
      .slice(-1)
    const grouped = rows.read(officeScope(communityId), groupedKey, keyId)
    // A grouped key's boxes name other keys as holders, so those are looked up as well. With one
    // key sealed to two others and two people, 3 ids times 2 people give up to 6 rows; a row that
    // a person doesn't have is left out.
    const ids = [keyId, ...(grouped?.boxes.map(({ holder }) => holder) ?? [])]
    return ids.flatMap((id) => people.flatMap((userId) => rows.read(userId, sealedKey, id) ?? []))
  })

test('a device that was linked with its history and removed opens no later key', async () => {
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  await room.say(anna, 'before')
  const laptop = await anna.onAddedDevice()
  const { id: laptopId = '' } = (await anna.ask(core.devices)).find(({ isThisDevice }) => !isThisDevice) ?? {}
  // A device can hold a key through one of its boxes or because the key was passed on to it later,
  // so both lists count.
  const holders = async () =>
    (await keysOfNewest(room, [anna.id])).flatMap((key) => [...key.boxes, ...key.passedOn]).map(({ holder }) => holder)
  // Shows that the laptop does hold the key of the message from before it was linked. Without
  // this, the last check would prove nothing, as the laptop might not have held any key.
  expect(await holders()).toContain(laptopId)
  await anna.ask(core.sync)
  await anna.ask(core.removeDevice, { deviceId: laptopId })
  laptop.close()
  await room.say(anna, 'after')
  expect(await holders()).not.toContain(laptopId)
})

test('after a member has left, no key that they have made is used any more', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const eve = await Stranger.create(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await eve.resync()
  // Eve writes the room's first message, so the key in use is one that she has made. The check on
  // the makers confirms this before she is removed.
  await eve.write(await eve.seal(room, saying('the first word')))
  const makers = async () => (await keysOfNewest(room, [anna.id, ben.id])).map(({ makerId }) => makerId)
  expect(await makers()).toContain(eve.id)
  await anna.ask(core.sync)
  await anna.ask(core.removeMember, { ...room, userId: eve.id, banned: false })
  await room.say(anna, 'without her')
  expect(await makers()).not.toContain(eve.id)
})

test('a new member and an old one write at the same moment, and everybody can read both messages', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'first')
  await room.addMembers(anna, cleo)
  // Neither waits for the other, so Cleo and Ben may each choose a key without knowing the other's
  // choice. The order of the two messages is open, which is why the texts are sorted before they
  // are compared.
  await Promise.all([room.say(cleo, 'hello'), room.say(ben, 'welcome')])
  for (const person of [anna, ben, cleo]) {
    await expect.poll(async () => (await room.texts(person)).slice(-2).sort()).toEqual(['hello', 'welcome'])
  }
})

test('a key with the id of another community’s key doesn’t make messages there unreadable', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const eve = await Stranger.create(node.address)
  const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'Trap' })
  const channel = { communityId, name: 'general', encrypted: true, isPrivate: false, roleIds: [] }
  const trap = { communityId, channelId: await eve.links.ask(eve.node, core.createChannel, channel) }
  const joinAddress = await eve.links.ask(eve.node, core.createInvite, { ...trap, validDays: 1 })
  await ben.ask(core.joinLink, { joinAddress })
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await ben.ask(core.sync)
  // Ben's page is closed before the message is sent, so it hasn't stored the key of that message
  // when it later meets Eve's key with the same id.
  ben.close()

  await room.say(anna, 'for all')
  await eve.resync()
  // Sealing without writing is enough to learn the id of the key that the room uses now. Eve then
  // gives this id to the new key of her own community, where Ben is a member too.
  const [taken = ''] = (await eve.seal(room, saying(''))).keys
  const bait = await eve.seal(trap, saying('look here'))
  const newKey = bait.newKey && { ...bait.newKey, id: taken }
  // refused if everybody has the other key in their own rows
  await eve.write({ ...bait, newKey, keys: [taken] }).catch(() => {})
  await node.kill()
  await node.start()
  await ben.open()
  expect(await room.texts(ben)).toEqual(['for all'])
})

test('nobody gets keys of a community that only lists them as a member, and that they can’t leave', async () => {
  const anna = await Person.create('Anna', node)
  const eve = await Stranger.create(node.address)
  const communityId = await eve.links.ask(eve.node, core.createCommunity, { name: 'Mine' })
  const made = { communityId, name: 'trap', encrypted: true, isPrivate: false, roleIds: [] }
  const channelId = await eve.links.ask(eve.node, core.createChannel, made)
  // as if Eve had moved the community here with this list
  await node.alter((rows) => {
    // Anna gets a profile and a member row in the community, but no membership row in her own
    // account. That is the difference between being listed and having joined.
    const known = rows.read(anna.id, profile, anna.id)
    if (known) rows.put(communityId, profile, anna.id, known)
    rows.put(communityId, member, anna.id, emptyOf(Member))
  })
  await eve.resync()
  for (const text of ['for us', 'with the same key'])
    await eve.write(await eve.seal({ communityId, channelId }, saying(text), { edition: editionAt(Date.now()) }))
  const count = ({ number }: Kind<unknown>, scope: string) =>
    Number(
      node.select(
        'SELECT count(*) FROM rows JOIN scopes ON scope = scopes.number WHERE kind = ? AND scopes.id = ?',
        number,
        scope,
      )[0],
    )
  // Both messages were stored and Eve got keys, so the zero for Anna isn't just the result of a
  // refused write.
  expect(count(message, channelScope(communityId, channelId))).toBe(2)
  expect(count(sealedKey, eve.id)).toBeGreaterThan(0)
  expect(count(sealedKey, anna.id)).toBe(0)
})

test('keys that open nothing any more are dropped, and a device that is linked then reads all that is left', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.say(anna, 'alone')
  await room.addMembers(anna, ben)
  const messageId = await room.say(ben, 'for two')
  await room.addMembers(anna, cleo)
  // the only thing that was ever sealed for all three, and it is removed again
  for (const added of [true, false]) await anna.ask(core.react, { ...room, messageId, emoji: '🌻', added })
  await anna.ask(core.removeMember, { ...room, userId: cleo.id, banned: false })
  await room.say(anna, 'for two again')

  // The test opens the node's database itself, so the node is stopped first and started again
  // after the database is closed.
  await node.kill()
  const database = openDatabase(node.folder)
  const home = new HomeNode(database, '')
  const { rows, communities } = home
  const keys = () => [
    ...rows.stored(officeScope(room.communityId), groupedKey),
    ...[anna, ben, cleo].flatMap(({ id }) => rows.stored(id, sealedKey)),
  ]
  const before = keys().length
  communities.find(room.communityId)
  await dropUnusedKeys(home)
  const after = keys().length
  database.close()
  await node.start()
  expect(after).toBeLessThan(before)

  await anna.ask(core.sync)
  // This device is linked after the keys were dropped, so it can read the older messages only if
  // the keys they need were kept.
  const laptop = await anna.onAddedDevice()
  await room.say(ben, 'welcome')
  for (const person of [anna, laptop]) {
    await expect.poll(() => room.texts(person)).toEqual(['alone', 'for two', 'for two again', 'welcome'])
  }
})

test('a page gets any number of keys in parts that a slow line takes', async () => {
  const { eve, room, next } = await joinedByEve()
  await next()
  await node.alter((rows) => {
    // Sixty keys with signatures of 100,000 bytes make at least 6,000,000 bytes. As no answer may
    // reach 1,048,576 bytes, they need six answers or more. The count must exceed 60 because Eve
    // also has a key from the room itself.
    const key = { ...emptyOf(sealedKey.codec), communityId: room.communityId, signature: new Uint8Array(100_000) }
    for (let i = 0; i < 60; i++) rows.put(eve.id, sealedKey, randomId(), key)
  })
  await eve.links.disconnect(node.address)
  await eve.resync()
  expect(eve.copy.accountRows.all(sealedKey).size).toBeGreaterThan(60)
  expect(eve.largestAnswer).toBeLessThan(1024 ** 2)
})
