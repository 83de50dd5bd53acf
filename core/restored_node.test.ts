/*
 * Takes nodes and the devices of several people through one cycle: back up, change something,
 * restore, then check which state wins. The tests share one node but make their own people and
 * rooms; further nodes, to which communities move, are started and ended inside the test that
 * needs them. Closing a person before a change gives a device that missed it, and the order in
 * which people are opened after the restore decides whose knowledge reaches the node first. What
 * pages and nodes settle in the background is polled, while a check without a poll means that the
 * result must hold at once.
 */
import { cpSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
/**
 * A home node is restored from a backup: afterwards everybody sees the same, and what devices know better than the node stays.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../src/core_bridge/core'
import { make } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { noisyPng } from '../tests/noisy_png'
import { newDevice, Stranger } from '../tests/stranger'
import { randomBytes, Signer } from './model/keys'
import { officeScope } from './model/kind'
import { accountIdOf, Profile, signProfile, toKnownProfile } from './model/profile'
import { handoverPurpose, handoverText, noAbout, nodeStart, profile } from './model/rows'
import { Connections } from './page/connections'
import {
  comeAfter,
  expectCommunity,
  findKeeper,
  handOver,
  listBelongings,
  moveAway,
} from './protocol/moving_operations'
import { findProfile } from './protocol/node_operations'

/**
 * Stays the same object for all tests, which vitest runs one after another by default. Tests kill
 * and restore this node, so they couldn't run side by side.
 */
let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('somebody who was offline while others wrote at a restored node sees the same as they do, and can write', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'before')
  await node.backUp()
  await room.say(anna, 'lost')
  // Ben has to read the lost message before he leaves. His device then knows one message more than
  // the restored node does, which is the state that could make him miss what the others write
  // afterwards.
  expect(await room.texts(ben)).toEqual(['before', 'lost'])
  ben.close()
  await node.restore()
  await room.addMembers(anna, cleo)
  // Ten new messages stand against one lost, so the room grows well past the point that Ben had
  // reached. He must end up with eleven texts, 'before' and 'since 0' to 'since 9', while 'lost'
  // is gone for him as for Anna.
  const since = Array.from({ length: 10 }, (_, i) => `since ${i}`)
  for (const text of since) await room.say(cleo, text)
  await ben.open()
  expect(await room.texts(ben)).toEqual(['before', ...since])
  expect(await room.texts(anna)).toEqual(['before', ...since])
  await room.say(ben, 'here again')
  expect((await room.texts(cleo)).at(-1)).toBe('here again')
})

test('people can go on at once at a restored node that has lost the newest profiles of hundreds of others', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  const anna = await Person.create('Anna', paced)
  const { communityId } = await Room.create(anna)
  const { listed } = await newDevice()
  // Makes 400 accounts that exist as signed profiles only, without a page behind them. Each gets a
  // random key and two profiles, number 1 and number 2, which list the same device.
  const others = await Promise.all(
    Array.from({ length: 400 }, async () => {
      const owner = await Signer.from(randomBytes(32))
      const sign = async (number: number) =>
        toKnownProfile(
          await signProfile(owner, make(Profile, { accountKey: owner.publicKey, number, devices: [listed] })),
        )
      return { id: await accountIdOf(owner.publicKey), former: await sign(1), newest: await sign(2) }
    }),
  )
  // The first write gives the node all profiles with number 2, so that Anna's sync can fetch them.
  // The second puts number 1 in their place, as a restore from an older backup would, while Anna's
  // device still has the newer ones.
  await paced.alter((rows) => {
    for (const { id, newest } of others) rows.put(communityId, profile, id, newest)
  })
  await anna.ask(core.sync)
  await paced.alter((rows) => {
    for (const { id, former } of others) rows.put(communityId, profile, id, former)
  })
  // The node's 400 profiles are now older than those that Anna has synced. The three communities
  // are created right after this, with no wait or retry, so the test fails if putting the profiles
  // right makes the node refuse her next requests.
  await anna.ask(core.sync)
  for (let i = 0; i < 3; i++) await Room.create(anna)
  anna.close()
  await paced.end()
})

test('messages stay readable if their author’s profile has changed since the backup and the author is offline', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(ben, 'before')
  await node.backUp()
  await ben.ask(core.setDisplayName, { name: 'Benjamin' })
  const seen = async () => (await room.lines(anna)).map(({ authorName, text }) => `${authorName}: ${text}`)
  // Anna's device must have Ben's newer profile before the node loses it. Once Ben is closed, he
  // can't supply it himself.
  await expect.poll(seen).toEqual(['Benjamin: before'])
  ben.close()
  await node.restore()
  await room.say(anna, 'since')
  // Not polled: the name has to be right as soon as Anna has written. 'Benjamin' shows that the
  // older message goes with the profile that Anna's device kept, though the node is back at the
  // one that says 'Ben'.
  expect(await seen()).toEqual(['Benjamin: before', 'Anna: since'])
})

test('a device that was added since the backup keeps the older messages', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const recoveryWords = (await anna.ask(core.recoveryWords)).join(' ')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(ben, 'older')
  await node.backUp()
  await anna.ask(core.sync)
  const laptop = await anna.onAddedDevice()
  // Waits until the laptop has the older message. The backup is from before the laptop was added,
  // so the restored node knows neither this device nor what was stored for it.
  await expect.poll(() => room.texts(laptop)).toEqual(['older'])
  await node.restore()
  await room.say(ben, 'newer')
  await expect.poll(() => room.texts(laptop)).toEqual(['older', 'newer'])

  // the node has also lost the secret with which the laptop opened the recovery words
  const renamed = laptop.ask(core.setDisplayName, { name: 'Anna at home' })
  // The rename was started without await, because it can't be expected to finish before the words
  // are given. The 'words' event shows that the laptop has asked for them, and then the test gives
  // them and awaits the rename.
  await expect.poll(() => laptop.events).toContain('words')
  await laptop.ask(core.giveWords, { recoveryWords })
  await renamed
  const names = async () => (await ben.ask(core.memberNames, room)).map(({ name }) => name)
  await expect.poll(names).toContain('Anna at home')
})

test('a removed device doesn’t get the recovery words from a restored node that has forgotten the removal', async () => {
  const anna = await Person.create('Anna', node)
  await anna.ask(core.confirmRecoveryWords)
  const recoveryWords = (await anna.ask(core.recoveryWords)).join(' ')
  const stolen = await anna.onNewDevice()
  // While the device still belongs to the account, this request succeeds. The same request after
  // the removal and the restore is the one that must not.
  await stolen.ask(core.recoveryWords)
  stolen.close()
  // The backup still lists the stolen device, since the removal comes after it. Anna is closed
  // before the restore, so her page can't tell the node about the removal until she is opened
  // again further down.
  await node.backUp()
  // The account has two devices at this point, so the one that isn't Anna's current device is the
  // stolen one.
  const lost = (await anna.ask(core.devices)).find(({ isThisDevice }) => !isThisDevice)?.id ?? ''
  await anna.ask(core.removeDevice, { deviceId: lost })
  anna.close()
  await node.restore()
  // a further start makes no difference
  await node.kill()
  await node.start()

  await stolen.open()
  await stolen.ask(core.sync)
  // This request is left pending: the device has to be asked for the words instead of getting them
  // from the node. The empty catch on the next line keeps a rejection from ending the run as an
  // unhandled one.
  const shown = stolen.ask(core.recoveryWords)
  shown.catch(() => {})
  await expect.poll(() => stolen.events).toContain('words')
  await anna.open()
  const renamed = anna.ask(core.setDisplayName, { name: 'Annette' })
  await expect.poll(() => anna.events).toContain('words')
  await anna.ask(core.giveWords, { recoveryWords })
  await renamed
  // Catching with String turns the error into text that can be searched. A sync that still
  // succeeds doesn't contain the word, so the poll goes on until the node has learned of the
  // removal from Anna's page.
  await expect.poll(() => stolen.ask(core.sync).catch(String)).toContain('DEVICE_REMOVED')
})

test('friends, blocked people, status, picture and read marks from after the backup still hold, on all devices', async () => {
  const far = await node.startAnother()
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const dora = await Person.create('Dora', far)
  // Garden is at the node that gets restored and Kitchen is at the other one. Anna joins Kitchen
  // after the backup, so her home node forgets this community while Dora's node still has her as a
  // member.
  const [garden, kitchen] = [await Room.create(ben), await Room.create(dora, { name: 'Kitchen' })]
  await garden.addMembers(ben, anna, cleo)
  await ben.ask(core.addFriend, { address: `${cleo.id}::${node.address}` })
  await anna.ask(core.setBlocked, { userId: cleo.id, blocked: true })
  await expect.poll(() => cleo.ask(core.friendNews)).toHaveLength(1)
  // At this moment Ben's friend request is unanswered and Anna blocks Cleo. The steps up to the
  // restore turn that round: the request is accepted, Cleo is unblocked and Ben is blocked. A node
  // that simply went back would show the opposite of what is expected below.
  await node.backUp()

  await kitchen.addMembers(dora, anna)
  await kitchen.say(dora, 'hello')
  await expect.poll(() => kitchen.texts(anna)).toEqual(['hello'])
  await anna.ask(core.setBlocked, { userId: cleo.id, blocked: false })
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: true })
  await anna.ask(core.setStatus, { status: 'dnd' })
  const picture = noisyPng(30, 30)
  await anna.ask(core.setAvatar, { picture })
  await cleo.ask(core.acceptFriend, { userId: ben.id })
  await expect.poll(async () => (await ben.ask(core.friends))[0]?.relation).toBe('friend')
  await garden.say(ben, 'unread')
  await expect.poll(() => garden.channel(cleo)).toMatchObject({ unreadCount: 1 })
  await cleo.ask(core.markRead, garden)
  await anna.ask(core.sync)

  await node.restore()
  // The laptop is added after the restore and has no memory of its own of the time before. If it
  // shows the same as Anna's first device, the changes have been passed on and aren't just kept on
  // the device that made them.
  const laptop = await anna.onNewDevice()
  for (const device of [anna, laptop]) {
    // Nobody in this test is Anna's friend, so her list holds just the people she blocks. That was
    // Cleo at the time of the backup and must be Ben now.
    const blocked = async () => (await device.ask(core.friends)).map(({ id }) => id)
    await expect.poll(blocked).toEqual([ben.id])
    await expect
      .poll(async () => (await device.communities()).map(({ name }) => name).sort())
      .toEqual(['Garden', 'Kitchen'])
    expect(await device.ask(core.statusOwn)).toBe('dnd')
  }
  // Cleo's request can fail while the node doesn't have the picture yet. Turning the failure into
  // undefined lets the poll try again instead of ending the test.
  const shown = () => cleo.ask(core.avatar, { userId: anna.id }).catch(() => undefined)
  await expect.poll(shown).toEqual(picture)
  await kitchen.say(anna, 'still here')
  expect(await kitchen.texts(dora)).toEqual(['hello', 'still here'])
  for (const person of [ben, cleo])
    await expect.poll(() => person.ask(core.friends)).toMatchObject([{ relation: 'friend' }])
  // The message that Cleo marked as read was written after the backup and is lost. The next one
  // must count as 1 unread: a read mark that still pointed past the end of the restored channel
  // would hide it.
  await garden.say(ben, 'new')
  await expect.poll(() => garden.channel(cleo)).toMatchObject({ unreadCount: 1 })
  await far.end()
})

test('what somebody decides while their node is being restored holds at once', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  await node.backUp()
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await ben.ask(core.sync)
  await node.kill()
  // Ben decides while his node is down, so his device has to keep the block until the node is
  // back. After the restore he gets a single sync, and the check that follows doesn't poll.
  await ben.ask(core.setBlocked, { userId: anna.id, blocked: true })
  await node.restore()
  await ben.ask(core.sync)
  expect(await ben.ask(core.blockedIds)).toEqual([anna.id])
})

test('who has left a community or was removed isn’t in it again when its node is restored, and a deleted one stays deleted', async () => {
  const [anna, ben, cleo, dora] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora')
  const [garden, kitchen] = [await Room.create(anna), await Room.create(anna, { name: 'Kitchen' })]
  const orchard = await Room.create(anna, { name: 'Orchard' })
  for (const room of [garden, kitchen, orchard]) await room.addMembers(anna, ben, cleo, dora)
  await node.backUp()
  // Three ways in which something ends: Orchard is deleted, Ben leaves Garden, and Cleo is removed
  // from Garden without a ban. Kitchen isn't touched, so it must stay for all four, which shows
  // that the devices don't give up more than they should.
  await anna.ask(core.deleteCommunity, orchard)
  await ben.ask(core.leaveCommunity, garden)
  await anna.ask(core.removeMember, { ...garden, userId: cleo.id, banned: false })
  const names = (person: Person) => async () =>
    (await person.ask(core.memberNames, garden)).map(({ name }) => name).sort()
  await expect.poll(names(anna)).toEqual(['Anna', 'Dora'])
  // Ben and Cleo sync before the restore, so that their own devices know that they are out. The
  // restored node has both of them in Garden again.
  for (const person of [ben, cleo]) await person.ask(core.sync)
  dora.close()
  await node.restore()
  // Dora was closed before the restore and has done nothing herself. She must still see the
  // outcome: two communities, and Garden with just Anna and herself.
  await dora.open()
  const shown = (person: Person) => async () => (await person.communities()).map(({ name }) => name).sort()
  for (const person of [ben, cleo]) await expect.poll(shown(person)).toEqual(['Kitchen'])
  for (const person of [anna, dora]) {
    await expect.poll(shown(person)).toEqual(['Garden', 'Kitchen'])
    await expect.poll(names(person)).toEqual(['Anna', 'Dora'])
  }
})

test('if two devices have each added another one, because their home node forgot the first, all four stay', async () => {
  const far = await node.startAnother()
  const [anna, dora] = [await Person.create('Anna', node), await Person.create('Dora', far)]
  const room = await Room.create(dora)
  await room.addMembers(dora, anna)
  const laptop = await anna.onNewDevice()
  await expect.poll(() => anna.ask(core.devices)).toHaveLength(2)
  await anna.ask(core.confirmRecoveryWords)
  const recoveryWords = (await anna.ask(core.recoveryWords)).join(' ')
  // The backup knows Anna's first device and the laptop. Then the first device adds the phone,
  // which the restore forgets, and the laptop, which was away, adds the tablet. That makes two
  // lists with three devices each, which have to be merged into one with four.
  await node.backUp()
  laptop.close()
  const phone = await anna.onNewDevice()
  // Waits until the phone has reached Dora's room, where nobody has written yet, hence the empty
  // list. As long as the phone doesn't know the room, the caught error keeps the poll going.
  await expect.poll(() => room.texts(phone).catch(() => undefined)).toEqual([])
  for (const device of [anna, phone]) device.close()
  await node.restore()
  // The laptop has to be opened while Anna's first device and the phone are closed. Otherwise it
  // could hear of the phone before it adds the tablet, and the two lists would never differ.
  await laptop.open()
  await laptop.ask(core.giveWords, { recoveryWords })
  const tablet = await laptop.onNewDevice()
  for (const device of [anna, phone]) {
    await device.open()
    await device.ask(core.giveWords, { recoveryWords })
  }
  for (const device of [anna, laptop, phone, tablet]) {
    await expect.poll(() => device.ask(core.devices)).toHaveLength(4)
    await expect.poll(() => device.community(room.communityId)).toBeDefined()
    // Writing goes to Dora's node, which wasn't restored and has to accept all four devices. Dora
    // must then find four texts, one from each.
    await room.say(device, 'one of four')
  }
  await expect.poll(() => room.texts(dora)).toEqual(Array(4).fill('one of four'))
  await anna.ask(core.setDisplayName, { name: 'Annette' })
  const shown = async () => (await room.lines(dora)).map(({ authorName }) => authorName)
  // One rename has to change the author of all four lines, which shows that the devices still
  // write for the same account.
  await expect.poll(shown).toEqual(Array(4).fill('Annette'))
  await far.end()
})

test('a community that has moved stays at its new node for everybody when the old one is restored', async () => {
  const far = await node.startAnother()
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, cleo)
  await room.say(anna, 'here')
  await node.backUp()
  // Cleo misses the move. When she comes back, the restored node still has the community from the
  // backup, so she depends on the others having corrected it.
  cleo.close()
  await anna.ask(core.moveCommunity, { communityId: room.communityId, serverAddress: far.address })
  await room.say(ben, 'there')
  await node.restore()
  await cleo.open()
  for (const person of [anna, ben, cleo]) {
    await expect.poll(() => room.texts(person).catch(() => [])).toEqual(['here', 'there'])
    await expect.poll(async () => (await person.community(room.communityId))?.serverAddress).toBe(far.address)
  }
  await room.say(cleo, 'all of us')
  expect((await room.texts(anna)).at(-1)).toBe('all of us')
  // Moves the community back to the node that was restored, which must accept it although it has
  // an older copy from the backup. The three messages 'here', 'there' and 'all of us' have to come
  // along.
  await anna.ask(core.moveCommunity, { communityId: room.communityId, serverAddress: node.address })
  for (const person of [anna, ben, cleo]) {
    await expect.poll(async () => (await room.texts(person).catch(() => [])).length).toBe(3)
    await expect.poll(async () => (await person.community(room.communityId))?.serverAddress).toBe(node.address)
  }
  await far.end()
})

test('a community that has moved is closed at its restored old node, even if the new one was offline at first', async () => {
  const far = await node.startAnother()
  const anna = await Person.create('Anna', node)
  const { communityId } = await Room.create(anna)
  await node.backUp()
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  const { address } = far
  await far.kill()
  await node.restore()
  // Anna syncs while the new node is down. After that node has started, the test asks nothing more
  // of her, so her page has to come back to the matter by itself.
  await anna.ask(core.sync)
  await far.start()
  const stranger = await Stranger.create(node.address)
  // Asks the old node as somebody with no part in the community. The answer must say that it isn't
  // here and name the new node's address.
  const keeper = () => stranger.links.ask(node.address, findKeeper, { communityId })
  await expect.poll(keeper, { timeout: 20_000 }).toMatchObject({ isHere: false, address })
  await far.end()
})

test('a community that has moved away twice is closed at its old node though the backup is from before the first time', async () => {
  const far = await node.startAnother()
  const anna = await Person.create('Anna', node)
  const { communityId } = await Room.create(anna)
  await node.backUp()
  await anna.ask(core.sync)
  // Away, back and away again. The restored node knows none of the three moves, not even that it
  // took the community back in the second, and must still end up naming the other node.
  for (const { address } of [far, node, far])
    await anna.ask(core.moveCommunity, { communityId, serverAddress: address })
  await node.restore()
  const stranger = await Stranger.create(node.address)
  const keeper = () => stranger.links.ask(node.address, findKeeper, { communityId })
  await expect.poll(keeper, { timeout: 20_000 }).toMatchObject({ isHere: false, address: far.address })
  await far.end()
})

test('a community that has come back to a node isn’t closed there by a new device whose home node is from before that', async () => {
  const far = await node.startAnother()
  const [anna, cleo] = await Promise.all([Person.create('Anna', node), Person.create('Cleo', far)])
  const room = await Room.create(anna)
  await room.addMembers(anna, cleo)
  const { communityId } = room
  const words = (await anna.ask(core.recoveryWords)).join(' ')
  const isAt = async (person: Person, { address }: TestNode) =>
    expect.poll(async () => (await person.community(communityId))?.serverAddress).toBe(address)
  const moveTo = async (to: TestNode) => {
    await anna.ask(core.moveCommunity, { communityId, serverAddress: to.address })
    await isAt(cleo, to)
  }
  // The first two moves are in the backup, so by that backup the community has been away and is
  // here again. The third move, made after it, is the one that the restored node has forgotten.
  await moveTo(far)
  await moveTo(node)
  await node.backUp()
  await anna.ask(core.sync)
  await moveTo(far)
  await room.say(cleo, 'back again')
  anna.close()
  await node.restore()

  // This device starts with nothing but the recovery words, so it learns from the restored node
  // where the community is. The check that it takes the community to be at the old place sets up
  // the case: without it, the phone would have no reason to close anything at the other node.
  const phone = anna.onEmptyDevice()
  await phone.open(words)
  await isAt(phone, node)
  // whenever a node is back, the page closes what has moved away from it
  await far.kill()
  await far.start()
  // The test wants something not to happen, so there is nothing to poll for. Two seconds give the
  // phone time to react to the other node's return; Cleo can then still read there if the
  // community wasn't closed.
  await wait(2000)
  expect(await room.texts(cleo)).toEqual(['back again'])
  await anna.open()
  // Anna's first device made the last move. Once it is open, the phone has to follow it and give
  // up the older place.
  for (const person of [anna, phone, cleo]) await isAt(person, far)
  await far.end()
})

test('a community that has come back to a node isn’t left there after a restore by a device that missed its return', async () => {
  const far = await node.startAnother()
  const anna = await Person.create('Anna', node)
  const [diary, kitchen] = [await Room.create(anna, { name: 'Diary' }), await Room.create(anna, { name: 'Kitchen' })]
  const move = ({ communityId }: Room, { address: serverAddress }: TestNode) =>
    anna.ask(core.moveCommunity, { communityId, serverAddress })
  for (const room of [diary, kitchen]) await move(room, far)
  await diary.say(anna, 'only mine')
  const laptop = await anna.onAddedDevice()
  // The other node's backup has the diary from its first stay. The diary then goes home and
  // returns, so the restored node has it again, but as it was before those two moves.
  await far.backUp()
  await move(diary, node)
  await kitchen.say(anna, 'the diary has moved')
  // The laptop is open during the first of the two moves, and this message shows that it still
  // gets news from the other node. It is closed before the second, so what it saw last is the
  // diary leaving the node at which it really is.
  await expect.poll(() => kitchen.texts(laptop).catch(() => [])).toHaveLength(1)
  laptop.close()
  await move(diary, far)
  anna.close()

  // The other node has to be down when the laptop opens, so that the laptop first hears from its
  // home node and meets the other one only after the restore.
  await far.kill()
  await laptop.open()
  // hears from the home node that the diary is back
  await laptop.ask(core.syncCommunity, { communityId: '' })
  await far.restore()
  await kitchen.say(laptop, 'here again')
  await anna.open()
  // The diary has no other members, so no other person's page could put this right. Both of Anna's
  // devices must find the one text in it.
  for (const device of [laptop, anna])
    await expect.poll(() => diary.texts(device).catch(() => [])).toEqual(['only mine'])
  await far.end()
})

test('a restored home node learns where a community is, though a device comes first that knows only an earlier node', async () => {
  const [second, third] = [await node.startAnother(), await node.startAnother()]
  const anna = await Person.create('Anna', node)
  const diary = await Room.create(anna, { name: 'Diary' })
  const isAt = async (device: Person, { address }: TestNode) =>
    expect.poll(async () => (await device.community(diary.communityId))?.serverAddress).toBe(address)
  const move = ({ address }: TestNode) => anna.ask(core.moveCommunity, { ...diary, serverAddress: address })
  const laptop = await anna.onAddedDevice()
  await node.backUp()
  await move(second)
  await isAt(laptop, second)
  // The laptop has seen the move to the second node and misses the one to the third. It will come
  // back with a place that is newer than the backup and yet outdated.
  laptop.close()
  await move(third)
  await diary.say(anna, 'only mine')
  // The second node ends for good, so it can't send the laptop on to the third. Anna's first
  // device, which made both moves, knows where the diary is.
  await second.end()
  anna.close()
  await node.restore()

  // The laptop comes first and can tell the home node about the second node. That mustn't keep
  // Anna's first device from replacing it with the third a moment later.
  await laptop.open()
  await laptop.ask(core.sync)
  await anna.open()
  for (const device of [anna, laptop]) {
    await isAt(device, third)
    await expect.poll(() => diary.texts(device).catch(() => [])).toEqual(['only mine'])
  }
  await third.end()
})

test('what somebody does at a restored node from which their community had moved reaches the others', async () => {
  const far = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await anna.ask(core.sendPoll, { ...room, question: 'When?', options: ['Now', 'Later'], multiple: false })
  const [poll] = await room.lines(ben)
  const vote = { ...room, messageId: poll?.id ?? '' }
  // Ben's vote for the first option is in the backup. Later he changes it to the second at the
  // restored node, so the poll has to end with 0 and 1 votes and a total of 1. A total of 2 would
  // mean that both votes were counted.
  await ben.ask(core.vote, { ...vote, chosenIndexes: Uint8Array.of(0) })
  // All three messages are in the backup and each is changed at the old node later: 'here' gets a
  // reply in a thread and a reaction, 'yse' is corrected, and 'no' is deleted.
  const [here, typo, regretted] = [await room.say(anna, 'here'), await room.say(ben, 'yse'), await room.say(ben, 'no')]
  await node.backUp()
  ben.close()
  await anna.ask(core.moveCommunity, { communityId: room.communityId, serverAddress: far.address })
  await room.say(anna, 'there')
  anna.close()
  await node.restore()

  // Anna is closed, so nobody has told the restored node about the move. It takes everything that
  // Ben does here as if the community were still its own.
  await ben.open()
  await room.lines(ben)
  const picture = noisyPng(20, 20)
  const shown = { ...room, text: 'look', picture, files: [], fallbackText: '' }
  // The message keeps the id from the queue when it is sent, and must keep it when it goes on to
  // the new node: the expected lines and the request for the picture both use it.
  const messageId = await ben.ask(core.queueMessage, shown)
  await ben.ask(core.sendQueued, { localId: messageId })
  await room.say(ben, 'and again')
  await ben.ask(core.sendReply, { ...room, threadId: here, text: 'in the thread' })
  await ben.ask(core.editMessage, { ...room, messageId: typo, text: 'yes' })
  await ben.ask(core.deleteMessage, { ...room, messageId: regretted })
  await ben.ask(core.react, { ...room, messageId: here, emoji: '👍', added: true })
  await ben.ask(core.vote, { ...vote, chosenIndexes: Uint8Array.of(1) })
  // after this the page has what was written only in the device's store
  ben.close()
  await ben.open()
  // Anna's page knows of the move. Now that both pages are open, what Ben did at the old node has
  // to find its way to the new one.
  await anna.open()

  // The text 'there' was written at the new node, and Ben's two new messages come after it,
  // although he wrote them elsewhere. The edit, the deletion and the reaction stay with the older
  // messages, which keep their places.
  const lines = [
    { poll: { voteCount: 1, options: [{ voteCount: 0 }, { voteCount: 1 }] } },
    { text: 'here', replyCount: 1, reactions: [{ emoji: '👍', personIds: [ben.id] }] },
    { text: 'yes', edited: true },
    { withdrawn: true },
    { text: 'there' },
    { text: 'look', id: messageId },
    { text: 'and again' },
  ]
  for (const person of [anna, ben]) {
    await expect.poll(() => room.lines(person).catch(() => [])).toMatchObject(lines)
    const thread = await person.ask(core.threadLines, { ...room, threadId: here, token: '' })
    expect(thread.lines?.at(-1)).toMatchObject({ text: 'in the thread', authorId: ben.id })
    // Checks the picture's content as well, since a line could arrive without the image that
    // belongs to it.
    expect(await person.ask(core.lineImage, { ...room, messageId })).toEqual(picture)
  }
  await far.end()
})

test('what somebody writes while their community’s new node is away arrives there, though the old one is restored and accepts it', async () => {
  // The community goes from the home node to the old one and then to the far one. The home node
  // isn't restored here, so it can tell Ben about a move that the old node has forgotten.
  const [old, far] = [await node.startAnother(), await node.startAnother()]
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  const laptop = await ben.onAddedDevice()
  const isAt = (device: Person, { address }: TestNode) =>
    expect.poll(async () => (await device.community(communityId))?.serverAddress).toBe(address)
  await anna.ask(core.moveCommunity, { communityId, serverAddress: old.address })
  for (const device of [ben, laptop]) await isAt(device, old)
  await room.say(anna, 'before')
  await room.lines(ben)
  await old.backUp()
  ben.close()
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  // Anna's second move must have reached one of Ben's devices before everything is closed. His
  // other device is already closed and last knew the community at the old node.
  await isAt(laptop, far)
  for (const device of [anna, laptop]) device.close()
  await far.kill()
  await old.restore()

  await ben.open()
  await ben.ask(core.syncCommunity, { communityId: '' })
  await room.queue(ben, 'on the way')
  // The far node is still down while the old one is up and would take the message. Wherever this
  // goes at first, it must be in the room at the far node in the end, after 'before'.
  await ben.ask(core.flushOutbox)
  // A message can wait, but the nickname and the invitation have to fail at once with a reason. If
  // the old node simply accepted them, Ben would take for done what the others don't see.
  await expect(ben.ask(core.setNickname, { communityId, userId: ben.id, nickname: 'B.' })).rejects.toThrow('has moved')
  const invited = { communityId, userId: cleo.id, serverAddress: node.address }
  await expect(ben.ask(core.invitePerson, invited)).rejects.toThrow('has moved')
  await far.start()
  await anna.open()
  for (const device of [anna, ben])
    await expect.poll(() => room.texts(device).catch(() => [])).toEqual(['before', 'on the way'])
  for (const one of [old, far]) await one.end()
})

test.for(['a move', 'a move and a ban'])(
  'a device that missed %s doesn’t keep asking the new node while the restored old one waits for the owner',
  async (missed) => {
    const [old, far] = [await node.startAnother(), await node.startAnother()]
    const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
    const room = await Room.create(anna)
    await room.addMembers(anna, ben)
    const laptop = await ben.onAddedDevice()
    const moveTo = async ({ address }: TestNode, ...devices: readonly Person[]) => {
      await anna.ask(core.moveCommunity, { ...room, serverAddress: address })
      for (const device of devices)
        await expect.poll(async () => (await device.community(room.communityId))?.serverAddress).toBe(address)
    }
    await moveTo(old, ben, laptop)
    await room.lines(ben)
    await old.backUp()
    ben.close()
    await moveTo(far, laptop)
    laptop.close()
    // In the second case the new node has also banned Ben, so following the community there can't
    // succeed for him. His page must not answer that by asking again and again.
    if (missed === 'a move and a ban') await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: true })
    anna.close()
    await old.restore()
    await ben.open()
    // The first 1.7 seconds after opening aren't counted, so that the requests of a normal start
    // don't matter. In the 2 seconds after that, fewer than three may be seen: a page that asked
    // every half second would make about four and fail.
    await wait(1700)
    // The spy sits on the prototype, so it also sees connections that were made earlier, and it
    // still calls the real method. The second argument of a call is the number of the operation,
    // by which comeAfter is picked out below.
    const passedOn = vi.spyOn(Connections.prototype, 'passOn')
    await wait(2000)
    const asked = passedOn.mock.calls.filter(([, number]) => number === comeAfter.number)
    passedOn.mockRestore()
    expect(asked.length).toBeLessThan(3)
    for (const one of [old, far]) await one.end()
  },
)

test('people who join by link at a restored node follow the community to its new one, unless they or the link were removed', async () => {
  const far = await node.startAnother()
  const [anna, ben, cleo, zoe, eve] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Zoe', 'Eve')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, cleo)
  const { communityId } = room
  const joinAddress = await anna.ask(core.createInvite, { communityId, validDays: 7 })
  // Both links are made before the backup, so the restored node lets people in by either of them,
  // whatever has become of the links at the new node since.
  const ended = await ben.ask(core.createInvite, { communityId, validDays: 7 })
  await room.say(anna, 'here')
  await node.backUp()
  for (const person of [ben, cleo]) person.close()
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  // the invite links that Ben has made end when he is removed
  await anna.ask(core.removeMember, { communityId, userId: ben.id, banned: false })
  // Ben was removed without a ban and Cleo with one. The restored node has forgotten both and has
  // them as members again, yet neither may get to the new node this way.
  await anna.ask(core.removeMember, { communityId, userId: cleo.id, banned: true })
  anna.close()
  await node.restore()

  await zoe.ask(core.joinLink, { joinAddress })
  await eve.ask(core.joinLink, { joinAddress: ended })
  for (const person of [ben, cleo]) await person.open()
  // All four can write, since the old node doesn't know about the move yet. Of these four
  // messages, just Zoe's may arrive at the new node.
  for (const person of [zoe, eve, ben, cleo]) await room.say(person, `${person.name} at the old node`)
  await anna.open()
  // Eve has done nothing wrong herself, but her link had ended at the new node before she used it.
  // So she loses the community like the two who were removed.
  for (const person of [ben, cleo, eve]) await expect.poll(() => person.communities()).toEqual([])
  // the channel has other readers at the new node, so Zoe is asked
  await expect.poll(() => zoe.ask(core.outbox)).toMatchObject([{ error: expect.stringContaining('has moved') }])
  // Sending the message again by its id stands for Zoe's consent. The poll before this makes sure
  // that the message is back in her outbox.
  for (const { localId } of await zoe.ask(core.outbox)) await zoe.ask(core.sendQueued, { localId })
  for (const person of [anna, zoe]) {
    await expect.poll(async () => (await person.community(communityId))?.serverAddress).toBe(far.address)
    await expect.poll(async () => (await room.texts(person)).at(-1)).toBe('Zoe at the old node')
  }
  expect(await room.texts(anna)).toEqual(['here', 'Zoe at the old node'])
  expect((await anna.ask(core.memberNames, room)).map(({ name }) => name)).toEqual(['Anna', 'Zoe'])
  await far.end()
})

test('a community that was handed over since the backup belongs to its new owner, whatever the former one did meanwhile', async () => {
  const [ben, cleo] = await Person.gather(node, 'Ben', 'Cleo')
  // Eve and her friend are Strangers, for whom the test picks the requests itself. That lets it
  // send requests that contradict each other, such as two handovers of one community.
  const [eve, friend] = [await Stranger.create(node.address), await Stranger.create(node.address)]
  const communityId = await eve.links.ask(node.address, core.createCommunity, { name: 'Garden' })
  const joinAddress = await eve.links.ask(node.address, core.createInvite, { communityId, validDays: 1 })
  for (const person of [ben, cleo]) await person.ask(core.joinLink, { joinAddress })
  await friend.join(joinAddress)
  // The signature covers the community, the new owner and the value of earlier. Both calls pass 0,
  // so after the restore Eve's handover to her friend competes with the one to Ben, which the node
  // has forgotten.
  const give = async (from: Stranger, userId: string, earlier: number) => {
    const signature = await from.device.signer.sign(handoverPurpose, handoverText(communityId, userId, earlier))
    await from.links.ask(node.address, handOver, { communityId, userId, signature })
  }
  await node.backUp()
  await give(eve, ben.id, 0)
  const isBens = async () => (await ben.community(communityId))?.isOwner
  await expect.poll(isBens).toBe(true)
  // Ben and Cleo stay away during all that follows, so for a while the restored node hears just
  // from Eve and her friend.
  for (const person of [ben, cleo]) person.close()
  await node.restore()

  for (const { id: userId } of [ben, cleo])
    await eve.links.ask(node.address, core.removeMember, { communityId, userId, banned: true })
  await give(eve, friend.id, 0)
  // This names a place under the reserved domain for examples, where no node can answer. The value
  // of upTo is the largest up to which JavaScript holds integers exactly, so no ordinary count
  // lies above it.
  const elsewhere = { communityId, address: 'https://elsewhere.example', upTo: Number.MAX_SAFE_INTEGER }
  await friend.links.ask(node.address, moveAway, elsewhere)
  // the node is told that it comes back from there, with a handover that claims to be older than Ben's
  await friend.resync()
  const known = friend.copy.communities.get(communityId)?.about ?? noAbout
  const owners = [eve, friend].map(({ id: accountId }) => eve.links.call(node.address, findProfile, { accountId }))
  const profiles = (await Promise.all(owners)).flatMap((person) => person ?? [])
  const handovers = known.handovers.map((one) => ({ ...one, at: 0 }))
  await friend.links.ask(node.address, expectCommunity, { about: { ...known, handovers }, profiles })
  await friend.links.ask(node.address, comeAfter, { communityId, marks: [], code: '' })
  // nor does it help to have the node refuse all changes, as if the community were about to move
  const pause = () => friend.links.ask(node.address, listBelongings, { communityId, pause: true }).catch(() => {})
  await pause()
  // Asks for the pause every second while Ben comes back, so he has to become the owner against
  // requests that are still coming in. The interval is cleared after that, as it would otherwise
  // run on beyond the test.
  const pausing = setInterval(pause, 1000)
  await ben.open()
  await expect.poll(isBens).toBe(true)
  clearInterval(pausing)
  await cleo.open()
  // Creating a channel shows that Ben can act in the community again. When Cleo reads in it, the
  // ban that Eve made after the restore has been undone for her as well.
  const room = new Room(
    communityId,
    await ben.ask(core.createChannel, { communityId, name: 'new', encrypted: true, isPrivate: false, roleIds: [] }),
  )
  await room.say(ben, 'still here')
  await expect.poll(() => room.texts(cleo).catch(() => [])).toEqual(['still here'])
  for (const { links } of [eve, friend]) {
    // Both former claimants are refused, Eve because she gave the community away and her friend
    // because the second handover doesn't count.
    await expect(links.ask(node.address, core.deleteCommunity, { communityId })).rejects.toThrow('only the owner')
    await links.disconnect(node.address)
  }
  const zoe = await Person.create('Zoe', node)
  // The link that Eve made before the backup still lets somebody new in: the change of owner
  // doesn't end what was valid before it.
  expect(await zoe.ask(core.joinLink, { joinAddress })).toBe(communityId)
})

test('who was offline when a community came back to a node is still in it when that is restored from before', async () => {
  const far = await node.startAnother()
  const [anna, ...others] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora')
  const room = await Room.create(anna)
  await room.addMembers(anna, ...others)
  const { communityId } = room
  await node.backUp()
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  // The others close as soon as they know that the community is at the far node, so they miss its
  // return. Their devices then name a different place than the restored node, which has it from
  // before both moves.
  for (const person of others) {
    await expect.poll(async () => (await person.community(communityId))?.serverAddress).toBe(far.address)
    person.close()
  }
  await anna.ask(core.moveCommunity, { communityId, serverAddress: node.address })
  await node.restore()
  for (const person of others) await person.open()
  // The backup already has all four members, so a poll alone would succeed at once. Three seconds
  // give the returning devices time to change the list before it is checked.
  await wait(3000)
  const names = async () => (await anna.ask(core.memberNames, room)).map(({ name }) => name)
  await expect.poll(names).toEqual(['Anna', 'Ben', 'Cleo', 'Dora'])
  for (const person of others)
    await expect.poll(async () => (await person.community(communityId))?.serverAddress).toBe(node.address)
  await far.end()
})

test('who has followed a community to its new node is still in it when that is restored from before, and repeats deletions', async () => {
  const far = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const messageId = await room.say(ben, 'my password')
  await room.say(anna, 'here')
  await room.lines(ben)
  ben.close()
  await anna.ask(core.moveCommunity, { communityId: room.communityId, serverAddress: far.address })
  // Ben is away during the move and this backup, and follows the community afterwards. So the
  // restored far node doesn't know that he has come, nor his message 'there', nor his deletion.
  await far.backUp()
  await ben.open()
  await expect.poll(async () => (await ben.community(room.communityId))?.serverAddress).toBe(far.address)
  await room.say(ben, 'there')
  await ben.ask(core.deleteMessage, { ...room, messageId })
  await far.restore()
  await room.say(anna, 'all of us')
  // The text 'there' is lost, but 'my password' must not become readable again, so Ben's device
  // has to repeat the deletion. That leaves three lines: the withdrawn one, 'here' and 'all of
  // us'.
  await expect
    .poll(() => room.lines(ben).catch(() => []))
    .toMatchObject([{ withdrawn: true }, { text: 'here' }, { text: 'all of us' }])
  await far.end()
})

test('what was written before and after a restore is all there when the community comes back to that node', async () => {
  const far = await node.startAnother()
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna, { encrypted: false })
  await room.addMembers(anna, ben, cleo)
  const isAt = (person: Person, { address }: TestNode) =>
    expect.poll(async () => (await person.community(room.communityId))?.serverAddress).toBe(address)
  const move = ({ address }: TestNode) => anna.ask(core.moveCommunity, { ...room, serverAddress: address })
  // Ten texts from each of the two. Anna's are written after the backup and go to the far node
  // with the move, while Ben's are written at the restored node, which has lost hers. So each node
  // has a half that the other one lacks.
  const written = (['Anna', 'Ben'] as const).map((name) => Array.from({ length: 10 }, (_, i) => `${name} ${i}`))
  const [hers = [], his = []] = written
  await node.backUp()
  // Cleo stays away, so the node keeps what it has of the community
  for (const person of [ben, cleo]) person.close()
  for (const text of hers) await room.say(anna, text)
  await move(far)
  anna.close()
  await node.restore()
  await ben.open()
  for (const text of his) await room.say(ben, text)
  await anna.open()
  await isAt(ben, far)
  // The community comes back to a node that has kept its own copy since the restore. The two have
  // to be joined: replacing one with the other could lose ten texts.
  await move(node)
  await cleo.open()
  for (const person of [anna, ben, cleo]) {
    await isAt(person, node)
    // Compares sorted lists, because what counts is that nothing is lost or doubled, not in which
    // order the halves end up. All of Anna's texts sort before Ben's, so the expected list is in
    // order already.
    await expect.poll(async () => (await room.texts(person)).toSorted()).toEqual([...hers, ...his])
  }
  await far.end()
})

test.for(['at once', 'while its node was away'])(
  'a community that was handed over since the backup isn’t lost if its founder, who left it %s, comes first',
  async (when) => {
    const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
    const room = await Room.create(anna, { encrypted: false })
    await room.say(anna, 'Welcome')
    // The backup is from the time when Anna was the owner and the sole member. If the restored
    // node simply let her leave, the community would have nobody left before Ben, to whom it
    // belongs, is back.
    await node.backUp()
    await room.addMembers(anna, ben)
    await anna.ask(core.transferOwnership, { ...room, userId: ben.id })
    await anna.ask(core.sync)
    await expect.poll(() => ben.community(room.communityId)).toMatchObject({ isOwner: true })
    ben.close()
    // With the node down, Anna's leaving can't reach it before the restore and has to wait on her
    // device. In the other case the node has already carried it out and then forgets it.
    if (when === 'while its node was away') await node.kill()
    await anna.ask(core.leaveCommunity, room)
    await node.restore()
    await anna.ask(core.sync)
    // For a second the node has nothing but Anna's side, in which nothing may be thrown away. Ben
    // comes after that.
    await wait(1000)
    await ben.open()
    await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['Welcome'])
    // A count of 1 means that Ben is a member and that Anna's leaving still holds.
    await expect.poll(() => ben.community(room.communityId)).toMatchObject({ isOwner: true, memberCount: 1 })
  },
)

test('who has joined a community is still in it after its node has run with too old a backup, and what they wrote is sent', async () => {
  const far = await node.startAnother()
  const [anna, ben] = [await Person.create('Anna', far), await Person.create('Ben', node)]
  await far.backUp()
  const older = `${far.peopleFolder}/older`
  // Puts the first backup aside before the second one is made. This copy is from before the
  // community existed; the second backup has the community, Ben's membership and 'here'.
  cpSync(`${far.folder}-backup`, older, { recursive: true })
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(ben, 'here')
  await far.backUp()
  await far.kill()
  // The node is down, so this message exists just in Ben's outbox when the node comes back with
  // the older state.
  await room.queue(ben, 'still here')
  await far.continueFrom(older)
  // A node with that older state doesn't know the community, so Ben's page shows none. It may hide
  // it but must not forget it: the membership and the queued message have to last through the next
  // second and a restart of the page.
  await expect.poll(() => ben.communities()).toEqual([])
  await wait(1000)
  ben.close()
  await ben.open()
  await ben.ask(core.sync)
  await far.restore()
  await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['here', 'still here'])
  await far.end()
})

/** From then on, the node says for good that it has lost a community. */
const passADay = (node: TestNode) =>
  node.alter((rows) => {
    // Sets the time in all stored starts of the node to 1 and keeps their other values. The tests
    // thus get past the day without waiting for it.
    const scope = officeScope('starts')
    for (const [id, start] of rows.list(scope, nodeStart)) rows.put(scope, nodeStart, id, { ...start, at: 1 })
  })

test.for(['have all followed it', 'haven’t all followed it'])(
  'a community comes back if its new node is restored from before the move, when its members %s',
  async (who) => {
    const far = await node.startAnother()
    const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
    const room = await Room.create(anna)
    await room.addMembers(anna, ben, cleo)
    await room.say(ben, 'years of work')
    await room.lines(cleo)
    // This backup is from before the move, when the far node had nothing of the community yet. So
    // what returns later has to come from somewhere else.
    await far.backUp()
    // Closing Cleo before the move makes her the member who hasn't followed. In both cases she is
    // banned at the new node afterwards, and the ban has to hold even though that node forgets it.
    if (who === 'haven’t all followed it') cleo.close()
    await anna.ask(core.moveCommunity, { ...room, serverAddress: far.address })
    await expect.poll(async () => (await ben.community(room.communityId))?.serverAddress).toBe(far.address)
    await anna.ask(core.removeMember, { ...room, userId: cleo.id, banned: true })
    await anna.ask(core.sync)
    await far.restore()
    await wait(1000)
    // A second after the restore Ben still has no community. It is expected back once the day has
    // passed and not before, since the new node might still get its data again.
    expect(await ben.communities()).toEqual([])
    await passADay(far)
    await expect.poll(() => room.texts(anna).catch(() => [])).toEqual(['years of work'])
    ben.close()
    await ben.open()
    await expect.poll(() => room.texts(ben).catch(() => [])).toEqual(['years of work'])
    await room.say(ben, 'more of it')
    expect(await room.texts(anna)).toEqual(['years of work', 'more of it'])
    // Cleo wasn't told of her ban while she was closed. She must find no community, and the list
    // of names must leave her out.
    if (who === 'haven’t all followed it') await cleo.open()
    await expect.poll(() => cleo.communities()).toEqual([])
    expect((await anna.ask(core.memberNames, room)).map(({ name }) => name)).toEqual(['Anna', 'Ben'])
    await far.end()
  },
)

test('a community that was deleted after it had moved doesn’t come back at its old node when the new one is restored', async () => {
  const far = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const laptop = await anna.onAddedDevice()
  await far.backUp()
  await anna.ask(core.moveCommunity, { ...room, serverAddress: far.address })
  for (const device of [ben, laptop])
    await expect.poll(async () => (await device.community(room.communityId))?.serverAddress).toBe(far.address)
  await anna.ask(core.deleteCommunity, room)
  // The laptop has to know of the deletion before the far node forgets it. That node's backup has
  // neither the move nor the deletion, so after the restore it is in the same state as in the test
  // before, where the community did come back.
  await expect.poll(() => laptop.communities()).toEqual([])
  await far.restore()
  await passADay(far)
  // Nothing is supposed to happen, so there is nothing to poll for. Two seconds leave time for the
  // community to reappear, and then all three devices are checked.
  await wait(2000)
  for (const device of [anna, laptop, ben]) expect(await device.communities()).toEqual([])
  await far.end()
})

test('a community returns with everything to a node that had run with the wrong folder for more than a day', async () => {
  const far = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(ben, 'before')
  await far.backUp()
  await anna.ask(core.moveCommunity, { ...room, serverAddress: far.address })
  await expect.poll(async () => (await ben.community(room.communityId))?.serverAddress).toBe(far.address)
  await room.say(ben, 'years of work')
  await far.kill()
  const rightFolder = `${far.folder}-right`
  // Copies the right folder while the node is down, so that its files don't change during the
  // copy. The node then goes on from its backup, which has nothing of the community and plays the
  // wrong folder.
  cpSync(far.folder, rightFolder, { recursive: true })
  await far.restore()
  await passADay(far)
  // The community is back at the old node as it was at the move: 'before' is there, while 'years
  // of work' was written at the far node and isn't.
  await expect.poll(() => room.texts(anna).catch(() => [])).toEqual(['before'])
  await room.say(anna, 'meanwhile')
  // The far node gets its own data again after the community has gone on elsewhere. Both sides
  // have to be joined, with 'meanwhile' added after the two messages that the far node has.
  await far.continueFrom(rightFolder)
  for (const person of [anna, ben])
    await expect.poll(() => room.texts(person).catch(() => [])).toEqual(['before', 'years of work', 'meanwhile'])
  rmSync(rightFolder, { recursive: true })
  await far.end()
})

test('a community that was deleted after it had moved is deleted at its old node too when that is restored', async () => {
  const far = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await node.backUp()
  // Ben misses both the move and the deletion, and then meets a node whose backup still has the
  // community. It must have been told of the end by Anna's page for his list to become empty.
  ben.close()
  await anna.ask(core.moveCommunity, { ...room, serverAddress: far.address })
  await anna.ask(core.deleteCommunity, room)
  await node.restore()
  await ben.open()
  await expect.poll(() => ben.communities()).toEqual([])
  await far.end()
})

test('a community that was handed over at another node and is back belongs to its new owner, also after a restore', async () => {
  const far = await node.startAnother()
  const [anna, ben, friend] = await Person.gather(node, 'Anna', 'Ben', 'Friend')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, friend)
  const { communityId } = room
  await node.backUp()
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  await expect.poll(async () => (await ben.community(communityId))?.serverAddress).toBe(far.address)
  await anna.ask(core.transferOwnership, { ...room, userId: ben.id })
  const isBens = async () => (await ben.community(communityId))?.isOwner
  await expect.poll(isBens).toBe(true)
  // their pages won't tell the node that the community is no longer Anna's
  for (const person of [anna, friend]) person.close()
  await ben.ask(core.moveCommunity, { communityId, serverAddress: node.address })
  // Ben holds the knowledge of the handover to him, so he is closed as well before the restore.
  // The node then starts with a backup in which the community is Anna's and has not been anywhere
  // else.
  ben.close()
  await node.restore()

  await anna.open()
  // Makes sure that Anna counts as the owner again, without which she couldn't hand the community
  // over a second time. Her handover to Friend is made later than the one to Ben, and still Ben's
  // must win.
  await expect.poll(async () => (await anna.community(communityId))?.isOwner).toBe(true)
  await anna.ask(core.transferOwnership, { ...room, userId: friend.id })
  await ben.open()
  await expect.poll(isBens).toBe(true)
  await far.end()
})

test.for(['has come along', 'has joined it there'])(
  'a community that moved, and belongs to somebody who %s, stays at its new node when the old one is restored',
  async (how) => {
    const far = await node.startAnother()
    const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
    const room = await Room.create(anna)
    await room.addMembers(anna, cleo)
    // In this case the backup has Ben as a member. In the other he joins at the far node after the
    // move, so the restored node doesn't know that the owner belongs to the community at all.
    if (how === 'has come along') await room.addMembers(anna, ben)
    await node.backUp()
    cleo.close()
    await anna.ask(core.moveCommunity, { communityId: room.communityId, serverAddress: far.address })
    if (how === 'has joined it there') await room.addMembers(anna, ben)
    await expect.poll(async () => (await ben.community(room.communityId))?.serverAddress).toBe(far.address)
    await anna.ask(core.transferOwnership, { ...room, userId: ben.id })
    await expect.poll(async () => (await ben.community(room.communityId))?.isOwner).toBe(true)
    await node.restore()
    // Cleo missed the move and the handover. The restored node still has Anna as the owner, and
    // must nevertheless send Cleo to where Ben's community is.
    await cleo.open()
    await expect.poll(async () => (await cleo.community(room.communityId))?.serverAddress).toBe(far.address)
    await room.say(cleo, 'all of us')
    expect(await room.texts(ben)).toEqual(['all of us'])
    await far.end()
  },
)

test('bans, deletions and other moderation since the backup are repeated, unless they were undone', async () => {
  const [anna, ben, cleo, dora, eve] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora', 'Eve')
  const room = await Room.create(anna)
  const { communityId } = room
  const joinAddress = await anna.ask(core.createInvite, { communityId, validDays: 7 })
  for (const person of [ben, cleo, dora, eve]) await person.ask(core.joinLink, { joinAddress })
  const { perms } = await anna.ask(core.moderation, { communityId })
  const roleId = await anna.ask(core.saveRole, { communityId, name: 'Helpers', perms: { ...perms, manageBots: false } })
  const give = (to: Person, given: boolean) =>
    anna.ask(core.setMemberRole, { communityId, userId: to.id, roleId, given })
  for (const person of [ben, cleo]) await give(person, true)
  const council = await anna.ask(core.createChannel, {
    ...{ communityId, name: 'council', encrypted: true },
    ...{ isPrivate: false, roleIds: [] },
  })
  const [secret, rude] = [await room.say(ben, 'my password'), await room.say(eve, 'rude')]
  // Everybody has both messages on their device before the backup. So the later checks show
  // whether a device hides a text that it already had.
  for (const person of [ben, cleo, dora, eve]) await room.lines(person)
  await node.backUp()

  // From here to the restore, the node is given what it will forget: a deletion by the author and
  // one by Anna, two bans, a timeout, two roles taken away and a denial for the council channel.
  // Dora's ban and the loss of Ben's role are undone again, so these two must not be repeated.
  await ben.ask(core.deleteMessage, { ...room, messageId: secret })
  await anna.ask(core.deleteMessage, { ...room, messageId: rude })
  for (const { id: userId } of [dora, eve]) await anna.ask(core.removeMember, { communityId, userId, banned: true })
  await anna.ask(core.unban, { communityId, userId: dora.id })
  await anna.ask(core.setTimeout, { communityId, userId: cleo.id, seconds: 600, reason: 'rude' })
  for (const person of [ben, cleo]) await give(person, false)
  await give(ben, true)
  const everyone = { communityId, channelId: council, kind: 'role', targetId: '0', allow: 0 } as const
  await anna.ask(core.setChannelOverwrite, { ...everyone, deny: 1 })
  for (const person of [anna, ben, cleo]) await person.ask(core.sync)
  for (const person of [anna, ben]) person.close()
  await node.restore()
  const deleted = [{ withdrawn: true }, { withdrawn: true }]
  // Anna and Ben, who made the deletions, are still closed. Cleo's device has to hold on to them
  // by itself, and at once, as there is no poll.
  expect(await room.lines(cleo)).toMatchObject(deleted)
  for (const person of [anna, ben]) await person.open()

  // Cleo's added device can't go by anything that it saw before the restore. If it shows both
  // messages as withdrawn, the deletions have been made known again.
  for (const person of [anna, ben, await cleo.onAddedDevice()])
    await expect.poll(() => room.lines(person)).toMatchObject(deleted)
  await expect.poll(() => anna.ask(core.bans, { communityId })).toMatchObject([{ memberId: eve.id }])
  // One and the same link tells the two apart: Eve's ban holds again, while Dora's was lifted
  // before the restore and must not come back.
  await expect(eve.ask(core.joinLink, { joinAddress })).rejects.toThrow('banned')
  await dora.ask(core.joinLink, { joinAddress })
  const members = async () => {
    const { members = [] } = await anna.ask(core.membersUpdate, { communityId, token: '' })
    // A row has the name, the ids of the roles and whether a timeout is set. Ben has his role,
    // since it was given back to him; Cleo has lost hers and has the timeout.
    return members.map(({ name, roleIds, timeoutUntil }) => [name, ...roleIds, timeoutUntil > 0]).sort()
  }
  await expect.poll(members).toEqual([
    ['Anna', false],
    ['Ben', roleId, false],
    ['Cleo', true],
    ['Dora', false],
  ])
  // The denial for the channel is in force again too, so Cleo, who has no role left, doesn't get
  // it.
  await expect.poll(() => new Room(communityId, council).channel(cleo)).toBeUndefined()
})

test('who was banned or has left since the backup is out, also if the community moves away before the pages that know it are back', async () => {
  const far = await node.startAnother()
  const [anna, moderator, ben, cleo] = await Person.gather(node, 'Anna', 'Moderator', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  const { communityId } = room
  await room.addMembers(anna, moderator, ben, cleo)
  const { perms } = await anna.ask(core.moderation, { communityId })
  const roleId = await anna.ask(core.saveRole, { communityId, name: 'Helpers', perms: { ...perms, manageBots: false } })
  await anna.ask(core.setMemberRole, { communityId, userId: moderator.id, roleId, given: true })
  const messageId = await room.say(ben, 'rude')
  await room.lines(moderator)
  await node.backUp()
  await moderator.ask(core.sync)
  await moderator.ask(core.deleteMessage, { ...room, messageId })
  await moderator.ask(core.removeMember, { communityId, userId: ben.id, banned: true })
  await cleo.ask(core.leaveCommunity, room)
  const away = [moderator, ben, cleo]
  // The three sync before they close, so that their devices know what was decided. Anna stays
  // open, but the deletion, the ban and the leaving were done by others.
  for (const person of away) await person.ask(core.sync)
  for (const person of away) person.close()
  await node.restore()
  // The restored node has Ben and Cleo as members again, and Ben's message too. Anna moves the
  // community in this state, so what the three devices know has to take effect at the far node and
  // not where it happened.
  await anna.ask(core.moveCommunity, { communityId, serverAddress: far.address })
  for (const person of away) await person.open()
  const names = async () => (await anna.ask(core.memberNames, room)).map(({ name }) => name)
  await expect.poll(names).toEqual(['Anna', 'Moderator'])
  await expect.poll(() => room.lines(anna)).toMatchObject([{ withdrawn: true }])
  await expect.poll(() => anna.ask(core.bans, { communityId })).toMatchObject([{ memberId: ben.id }])
  await far.end()
})

test('a ban that another device or person has lifted isn’t made again after a restore', async () => {
  const [anna, ben, cleo, dora] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora')
  const room = await Room.create(anna)
  const { communityId } = room
  await room.addMembers(anna, ben, cleo, dora)
  await node.backUp()
  // Anna's first device makes both bans and the timeout, so it is the one to repeat them after a
  // restore. Ben's ban is lifted on the laptop, which the first device can't know without asking.
  for (const { id: userId } of [ben, cleo]) await anna.ask(core.removeMember, { communityId, userId, banned: true })
  await anna.ask(core.setTimeout, { communityId, userId: dora.id, seconds: 600, reason: '' })
  const laptop = await anna.onNewDevice()
  await laptop.ask(core.unban, { communityId, userId: ben.id })
  anna.close()
  const asking = vi.spyOn(Connections.prototype, 'ask')
  await anna.open()
  // Waits until Anna's page, opened anew, has asked for the list of bans, from which it can see
  // that Ben's was lifted elsewhere. A restore before that would put the ban back on the node with
  // nothing to contradict it.
  await expect.poll(() => asking.mock.calls.some(([, { number }]) => number === core.bans.number)).toBe(true)
  asking.mockRestore()
  await node.restore()
  // the timeout is repeated after the bans
  const log = () => anna.ask(core.moderationLog, { communityId, offset: 0, pageSize: 100 })
  // The timeout in the log is the sign that the bans have had their turn. Without this wait, Ben
  // could be absent from the list merely because nothing had been repeated yet.
  await expect.poll(async () => (await log()).entries.map(({ action }) => action)).toContain('timeout')
  expect(await anna.ask(core.bans, { communityId })).toMatchObject([{ memberId: cleo.id }])
})
