/** An account moves to another home node when its recovery words are typed there, and its other devices follow. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { noteGroupAddress } from '../host/system/node_process'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'
import { noisyPng } from '../tests/noisy_png'

/** All nodes run on this computer; the one with this address counts as one on another computer. */
const elsewhere = vi.hoisted(() => ({ address: '' }))
// The mock is lifted above the imports, so the object it reads has to come from vi.hoisted. The
// address is compared at each call, which lets a test change it after the modules are loaded.
// While it is empty no node's address equals it, so all nodes count as being on this computer.
vi.mock('../src/platform/this_machine', () => ({ isOnThisMachine: (address: string) => address !== elsewhere.address }))

let former: TestNode
let present: TestNode
// The address outlives a test because it belongs to the module, so it is cleared before the nodes
// start. Otherwise a test would inherit the split between computers from the one before it.
beforeEach(async () => {
  elsewhere.address = ''
  former = await TestNode.start()
  present = await former.startAnother()
})
// Several tests have killed the former node by now, so end() also has to cope with a node that is
// no longer running.
afterEach(async () => {
  await present.end()
  await former.end()
})

/** Anna at the former node, in Dora's community at the other one; she has blocked Ben. */
const meet = async () => {
  const [anna, ben] = await Person.gather(former, 'Anna', 'Ben')
  const dora = await Person.create('Dora', present)
  const [home, room] = [await Room.create(ben, { name: 'Home' }), await Room.create(dora, { name: 'Garden' })]
  await home.addMembers(ben, anna)
  await room.addMembers(dora, anna)
  // The block belongs to Anna's account and not to a community, so later tests look at it to see
  // whether the account's own data came along.
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: true })
  await anna.ask(core.confirmRecoveryWords)
  const words = (await anna.ask(core.recoveryWords)).join(' ')
  return { anna, ben, dora, room, words }
}

/**
 * Sorted, so that the expected lists don't depend on the order in which a device learned of its
 * communities.
 */
const names = async (person: Person) => (await person.communities()).map(({ name }) => name).sort()
const livesAt = async (person: Person) => (await person.ask(core.accountInfo)).serverAddress
const relations = async (person: Person) => (await person.ask(core.friends)).map(({ relation }) => relation)

test('an account moves with everything while its former home node is online, and can still be found by its old address', async () => {
  const { anna, ben, dora, room, words } = await meet()
  const typed = { serverAddress: present.address, recoveryWords: words }
  // The question names the present node, yet the answer is the former one: it tells where the
  // account lives now, and asking moves nothing.
  expect(await ben.ask(core.findHome, typed)).toBe(former.address)
  const laptop = anna.onEmptyDevice(present)
  await laptop.open(words)
  // Only the laptop typed the words. Anna's first device was never told to move and has to find
  // out by itself, hence the polling.
  for (const device of [anna, laptop]) {
    await expect.poll(() => livesAt(device)).toBe(present.address)
    await expect.poll(() => names(device)).toEqual(['Garden', 'Home'])
    await expect.poll(() => relations(device)).toEqual(['blocked'])
  }
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: false })
  // Ben uses the address from before the move. The former node still runs here, and the request
  // has to end up with Anna at her new home. She unblocked him first, so the relation can change
  // from blocked to incoming.
  await ben.ask(core.addFriend, { address: `${anna.id}::${former.address}` })
  for (const device of [anna, laptop]) await expect.poll(() => relations(device)).toEqual(['incoming'])
  await anna.ask(core.acceptFriend, { userId: ben.id })
  await expect.poll(() => relations(ben)).toEqual(['friend'])

  // From here on nothing may depend on the former node: the new name, a message in Dora's room and
  // a new community all have to work with the present node alone.
  await former.kill()
  await anna.ask(core.setDisplayName, { name: 'Anna Elsewhere' })
  await room.say(anna, 'I live here')
  expect(await room.lines(dora)).toMatchObject([{ authorName: 'Anna Elsewhere' }])
  expect(await Room.create(laptop, { name: 'New' })).toBeDefined()
})

test('an account whose home node is gone for good is brought back at another one, and its old device asks for the words once', async () => {
  const { anna, dora, room, words } = await meet()
  const [typed, home] = [{ serverAddress: present.address, recoveryWords: words }, former.address]
  await former.kill()
  // the node may only be switched off, and nobody's account moves unless they ask for it
  expect(await dora.ask(core.findHome, typed)).toBe(home)
  const laptop = anna.onEmptyDevice(present)
  await laptop.open(words)
  // Not polled, unlike the check for the old device below: once open() is done, the laptop's
  // account already lives at the present node.
  expect(await livesAt(laptop)).toBe(present.address)
  // Home was kept at the former node, which is dead, so only Dora's Garden can be listed. In the
  // test above both appear because that node was still online.
  await expect.poll(() => names(laptop)).toEqual(['Garden'])
  await room.say(laptop, 'back')
  expect(await room.texts(dora)).toEqual(['back'])
  await expect.poll(() => livesAt(anna)).toBe(present.address)
  await expect.poll(() => relations(laptop)).toEqual(['blocked'])

  // Not awaited on purpose: the call stays pending until the words are given or refused, so
  // waiting for it here would block the test before it could answer.
  const renamed = anna.ask(core.setDisplayName, { name: 'Anna' })
  await expect.poll(() => anna.events).toContain('words')
  // Empty words refuse the request, and the pending rename fails with the message below.
  await anna.ask(core.giveWords, { recoveryWords: '' })
  await expect(renamed).rejects.toThrow('Your recovery words are needed')
  // Given once, the words have to be enough for the rename and the new community that follow; no
  // further request is answered here.
  await anna.ask(core.giveWords, { recoveryWords: words })
  await anna.ask(core.setDisplayName, { name: 'Anna again' })
  await Room.create(anna, { name: 'New' })
  await expect.poll(() => names(laptop)).toEqual(['Garden', 'New'])
})

test('a device that missed the account’s move brings nothing back from before it', async () => {
  const { anna, ben, room } = await meet()
  const diary = await Room.create(anna, { name: 'Diary' })
  await diary.say(anna, 'only mine')
  const laptop = await anna.onAddedDevice()
  await expect.poll(() => names(laptop)).toEqual(['Diary', 'Garden', 'Home'])
  await expect.poll(() => room.texts(laptop)).toEqual([])
  // The laptop is closed with the old state: account and diary at the former node, Ben blocked.
  // All that follows up to its next opening happens without it.
  laptop.close()
  await anna.ask(core.moveAccount, { serverAddress: present.address })
  await expect.poll(() => livesAt(anna)).toBe(present.address)
  await expect.poll(() => relations(anna)).toEqual(['blocked'])
  await anna.ask(core.moveCommunity, { ...diary, serverAddress: present.address })
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: false })
  await anna.ask(core.sync)
  // With the former node gone, the laptop can't learn of the move from the home it remembers.
  await former.kill()

  await laptop.open()
  await expect.poll(() => livesAt(laptop)).toBe(present.address)
  await room.say(laptop, 'back')
  for (const device of [laptop, anna]) {
    await expect.poll(async () => (await device.community(diary.communityId))?.serverAddress).toBe(present.address)
    await diary.say(device, 'still mine')
    // The laptop still had Ben as blocked when it was closed. If its old state won, the block
    // would return on one or both devices, so both are checked after they have written to the
    // diary.
    expect(await relations(device)).toEqual([])
  }
})

test('an account that moves back keeps what was decided meanwhile', async () => {
  const third = await former.startAnother()
  const { anna, ben } = await meet()
  const diary = await Room.create(anna, { name: 'Diary' })
  await diary.say(anna, 'only mine')
  const isAt = async ({ address }: TestNode) =>
    expect.poll(async () => (await anna.community(diary.communityId))?.serverAddress).toBe(address)
  const moveDiary = ({ address }: TestNode) => anna.ask(core.moveCommunity, { ...diary, serverAddress: address })
  // Each move is finished before the next begins: the device has to show the new home, and a sync
  // follows. The steps below rely on that order.
  const moveAccount = async ({ address }: TestNode) => {
    await anna.ask(core.moveAccount, { serverAddress: address })
    await expect.poll(() => livesAt(anna)).toBe(address)
    await anna.ask(core.sync)
  }
  await moveDiary(third)
  await moveAccount(present)
  await expect.poll(() => relations(anna)).toEqual(['blocked'])
  await moveDiary(present)
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: false })
  // When the account left the former node, the diary was at the third one and Ben was blocked.
  // Since then the diary has gone to the present node and Ben was unblocked. Ending the third node
  // makes an outdated place for the diary useless, so going back to the former node's old
  // knowledge would show.
  await third.end()
  await moveAccount(former)
  const laptop = await anna.onAddedDevice()
  for (const device of [anna, laptop]) {
    // A read that fails counts as no messages yet, and the poll tries again.
    await expect.poll(() => diary.texts(device).catch(() => [])).toEqual(['only mine'])
    expect(await relations(device)).toEqual([])
  }
  // The account is back at the former node while the diary stays where it was last moved: a
  // community's home is separate from its owner's.
  await isAt(present)
})

test('an account that lived on this computer moves to a node that has never heard of it', async () => {
  const anna = await Person.create('Anna', former)
  await Room.create(anna, { name: 'Home' })
  const picture = noisyPng(30, 30)
  await anna.ask(core.setAvatar, { picture })
  const words = (await anna.ask(core.recoveryWords)).join(' ')
  const again = anna.onEmptyDevice()
  // Unlike in the tests that use meet(), Anna is in no community at the present node, so that node
  // has had nothing to do with her until this call names it as the new home.
  await again.open(words, present.address)
  for (const device of [anna, again]) {
    await expect.poll(() => livesAt(device)).toBe(present.address)
    await expect.poll(() => names(device)).toEqual(['Home'])
  }
  const dora = await Person.create('Dora', present)
  await (await Room.create(again, { name: 'New' })).addMembers(again, dora)
  // A picture that can't be fetched yet becomes undefined, so the poll goes on until all three
  // people get the same bytes.
  const seenBy = (person: Person) => person.ask(core.avatar, { userId: anna.id }).catch(() => undefined)
  for (const person of [anna, again, dora]) await expect.poll(() => seenBy(person)).toEqual(picture)
  // Eleven times the first word and then the last one make twelve, a well-known test phrase that
  // is valid in form. The refusal is therefore about the missing account and not about a typing
  // mistake.
  await expect(again.onEmptyDevice().open(`${'abandon '.repeat(11)}about`)).rejects.toThrow(
    'No account with these words',
  )
})

test('an account can move while it is open, and a device that reaches only the new node can then be added', async () => {
  elsewhere.address = present.address
  const anna = await Person.create('Anna', former)
  await Room.create(anna, { name: 'Home' })
  await anna.ask(core.confirmRecoveryWords)
  const words = await anna.ask(core.recoveryWords)
  await anna.ask(core.moveAccount, { serverAddress: present.address })
  await expect.poll(() => livesAt(anna)).toBe(present.address)
  const dora = await Person.create('Dora', present)
  await dora.ask(core.addFriend, { address: `${anna.id}::${present.address}` })
  await expect.poll(() => relations(anna)).toEqual(['incoming'])
  await former.kill()
  expect(await anna.ask(core.recoveryWords)).toEqual(words)
  const laptop = anna.onEmptyDevice(present)
  const { code } = await anna.ask(core.startLink)
  // Linking ends only after the other device has approved it, so the promise is kept and awaited
  // after approveDevice. Awaiting it here would never end.
  const linked = laptop.link(code)
  // Asks again until a device is waiting. Approving before that would have nothing to approve.
  while (!(await anna.ask(core.waitLink)));
  await anna.ask(core.approveDevice, { withHistory: true, withFiles: false, deviceName: 'Linux' })
  await linked
  expect(await livesAt(laptop)).toBe(present.address)
  // the node on the first computer can't be reached from the laptop
  expect(await laptop.ask(core.nodeLatencies)).toMatchObject([{ address: present.address }])
})

test('a group that is started by somebody with a home node on their own computer is created where the others can reach it', async () => {
  elsewhere.address = present.address
  const anna = await Person.create('Anna', former)
  const ben = await Person.create('Ben', present)
  const addresses = [`${ben.id}::${present.address}`]
  const { conversationId } = await anna.ask(core.startConversation, { addresses, name: 'Plans' })
  expect(await anna.community(conversationId)).toMatchObject({ serverAddress: present.address })
  await expect.poll(() => ben.ask(core.checkInvites)).toHaveLength(1)
})

test.for(['here', 'on another device', 'by its words on another computer'])(
  'a group that nobody could join at its founder’s computer moves with the account: %s',
  async (way) => {
    elsewhere.address = present.address
    // Only the present node's address counts as elsewhere, so this third node counts as being on
    // this computer, just like the former one. Neither offers the group a place on another
    // computer until Anna's account moves to the present node.
    const own = await former.startAnother()
    const anna = await Person.create('Anna', former)
    const [ben, cleo] = await Person.gather(own, 'Ben', 'Cleo')
    const addresses = [ben, cleo].map(({ id }) => `${id}::${own.address}`)
    const { conversationId } = await anna.ask(core.startConversation, { addresses, name: 'Plans' })
    // The channel is looked up at each call because it can change when the group moves. A person
    // who doesn't have the group yet gets an empty list and no channel, and the lookup itself
    // doesn't throw.
    const roomOf = async (person: Person) => {
      const [channel] = (await person.community(conversationId))?.channels ?? []
      return new Room(conversationId, channel?.channelId ?? '')
    }
    await (await roomOf(anna)).queue(anna, 'Who comes?')
    if (way === 'by its words on another computer') {
      const dora = await Person.create('Dora', present)
      await (await Room.create(dora)).addMembers(dora, anna)
      await anna.onEmptyDevice(present).open((await anna.ask(core.recoveryWords)).join(' '))
      await expect.poll(() => livesAt(anna)).toBe(present.address)
      // The words were typed on an empty device. Anna's first device, which wrote the message, is
      // closed and opened again only after it has followed to the new home.
      anna.close()
      await anna.open()
    } else {
      // In the second case the new device asks for the move and Anna's first one merely follows;
      // the checks below still look at the first.
      const device = way === 'here' ? anna : await anna.onNewDevice()
      await device.ask(core.moveAccount, { serverAddress: present.address })
    }
    await expect.poll(async () => (await anna.community(conversationId))?.serverAddress).toBe(present.address)
    await expect
      .poll(() => ben.ask(core.checkInvites))
      .toMatchObject([{ serverAddress: present.address, kind: 'group' }])
    // The fallback only covers an empty list; the poll above has already made sure that there is
    // exactly one invitation.
    const [{ id: inviteId } = { id: 0 }] = await ben.ask(core.checkInvites)
    // Killed before Ben joins, so the message he reads must have travelled to the present node
    // with the group.
    await former.kill()
    await ben.ask(core.joinInvite, { inviteId })
    await expect.poll(async () => (await roomOf(ben)).texts(ben)).toEqual(['Who comes?'])
    // a new device may not have had the group's name yet: then another one shares it
    await expect.poll(() => ben.community(conversationId)).toMatchObject({ name: 'Plans', pendingNames: [] })
    expect(await anna.community(conversationId)).toMatchObject({ name: 'Plans', pendingNames: ['Cleo'] })
    await own.end()
  },
)

test('a group in which somebody wrote stays when its founder moves with a device that can’t read it', async () => {
  const [anna, ben, cleo] = await Person.gather(former, 'Anna', 'Ben', 'Cleo')
  const addresses = [ben, cleo].map(({ id }) => `${id}::${former.address}`)
  const { conversationId } = await anna.ask(core.startConversation, { addresses, name: 'Plans' })
  const [{ id: inviteId } = { id: 0 }] = await ben.ask(core.checkInvites)
  await ben.ask(core.joinInvite, { inviteId })
  const [channel] = (await anna.community(conversationId))?.channels ?? []
  const room = new Room(conversationId, channel?.channelId ?? '')
  await room.say(ben, 'goodbye')
  await ben.ask(core.leaveCommunity, room)
  // One member is also what a group has that nobody ever joined. The count alone can't tell the
  // two apart, and here Ben's message would be lost if the group were treated as empty.
  await expect.poll(async () => (await anna.community(conversationId))?.memberCount).toBe(1)
  const laptop = await anna.onNewDevice()
  await laptop.ask(core.moveAccount, { serverAddress: present.address })
  expect(await laptop.community(conversationId)).toMatchObject({ serverAddress: former.address })
  await expect.poll(() => livesAt(anna)).toBe(present.address)
  // A failed read becomes its error text, which never equals the expected list, so the poll
  // continues and a final failure shows the reason.
  await expect.poll(() => room.texts(anna).catch(String)).toEqual(['goodbye'])
})

test('somebody who has left a conversation and begins it at another node comes back to what was written', async () => {
  const people = await Person.gather(former, 'Anna', 'Ben')
  // Ids differ from run to run, so the two are sorted to make Ben the one with the smaller id each
  // time. The names given at creation may therefore be swapped, which doesn't matter here.
  const [ben, anna] = people.sort((one, other) => (one.id < other.id ? -1 : 1)) as [Person, Person]
  const { conversationId } = await anna.ask(core.messagePeer, { userId: `${ben.id}::${former.address}` })
  await expect.poll(() => ben.ask(core.checkInvites)).toHaveLength(1)
  const [{ id: inviteId } = { id: 0 }] = await ben.ask(core.checkInvites)
  await ben.ask(core.joinInvite, { inviteId })
  const roomOf = async (person: Person) => {
    const [channel] = (await person.community(conversationId))?.channels ?? []
    return new Room(conversationId, channel?.channelId ?? '')
  }
  await (await roomOf(anna)).say(anna, 'Why?')
  await ben.ask(core.leaveCommunity, { communityId: conversationId })
  await ben.ask(core.moveAccount, { serverAddress: present.address })
  await ben.ask(core.messagePeer, { userId: `${anna.id}::${former.address}` })
  // Looked up by the id from the first conversation: beginning it again at another node gives the
  // same id, which is what lets both halves come together.
  expect(await ben.community(conversationId)).toMatchObject({ serverAddress: present.address })
  await (await roomOf(ben)).queue(ben, 'Sorry')
  // Each round has both people check their invitations before Anna's channel is looked up again,
  // since the two conversations may not have been joined yet.
  const texts = async () => {
    for (const person of [anna, ben]) await person.ask(core.checkInvites)
    return (await roomOf(anna)).texts(anna)
  }
  await expect.poll(texts).toEqual(['Why?', 'Sorry'])
})

test('people can’t be invited to a community on this computer if they can’t reach it', async () => {
  elsewhere.address = present.address
  const [anna, cleo] = await Person.gather(former, 'Anna', 'Cleo')
  const ben = await Person.create('Ben', present)
  const { communityId } = await Room.create(anna, { name: 'Home' })
  const invite = ({ id }: Person, { address }: TestNode) =>
    anna.ask(core.invitePerson, { communityId, userId: id, serverAddress: address })
  await expect(invite(ben, present)).rejects.toThrow('People elsewhere can join once it has moved')
  expect(await ben.ask(core.checkInvites)).toEqual([])
  // Cleo's home is the former node, which counts as being on this computer like the community, so
  // the same call that was refused for Ben succeeds for her.
  await invite(cleo, former)
  await expect.poll(() => cleo.ask(core.checkInvites)).toHaveLength(1)
})

test('an open account leaves a home node that is gone for good with its recovery words', async () => {
  const { anna, words } = await meet()
  await former.kill()
  // Left pending, as the device asks for the words in the middle of the move and goes on only once
  // they are given.
  const moving = anna.ask(core.moveAccount, { serverAddress: present.address })
  await expect.poll(() => anna.events).toContain('words')
  await anna.ask(core.giveWords, { recoveryWords: words })
  await moving
  await expect.poll(() => livesAt(anna)).toBe(present.address)
  await expect.poll(() => relations(anna)).toEqual(['blocked'])
  expect((await anna.ask(core.recoveryWords)).join(' ')).toBe(words)
  await Room.create(anna, { name: 'New' })
})

test('what people wrote to each other while one could not be reached arrives at once when that one has moved', async () => {
  const anna = await Person.create('Anna', former)
  const [ben, dora] = await Person.gather(present, 'Ben', 'Dora')
  const garden = await Room.create(dora)
  await garden.addMembers(dora, anna, ben)
  await dora.communities()
  const conversation = async (person: Person, conversationId: string) => {
    const [channel] = (await person.community(conversationId))?.channels ?? []
    return new Room(conversationId, channel?.channelId ?? '')
  }
  const write = async (from: Person, to: Person, text: string) => {
    const { conversationId } = await from.ask(core.messageMember, { ...garden, userId: to.id })
    await (await conversation(from, conversationId)).queue(from, text)
  }
  // Waits for the single invitation, joins, and then waits for exactly one message, so a lost
  // message and a duplicate both fail.
  const read = async (person: Person) => {
    await expect.poll(() => person.ask(core.checkInvites)).toHaveLength(1)
    const [{ id: inviteId } = { id: 0 }] = await person.ask(core.checkInvites)
    const joined = await person.ask(core.joinInvite, { inviteId })
    // where both have begun the conversation, its channel becomes the one at the node that keeps it
    const texts = async () => (await conversation(person, joined)).texts(person)
    await expect.poll(texts).toHaveLength(1)
    return texts()
  }
  const address = `${anna.id}::${former.address}`
  await former.kill()
  // Anna's home is down at this point, so neither this message nor the friend request can reach
  // her there. Both have to turn up after her move, in the last two checks.
  await write(dora, anna, 'from Dora')
  await dora.ask(core.addFriend, { address })
  await former.start()
  // the conversation begins at Anna's former home, since the other node is offline
  await present.kill()
  await write(anna, ben, 'from Anna')
  await present.start()
  await anna.ask(core.moveAccount, { serverAddress: present.address })
  // The former node held the conversation with Ben. It goes before Ben reads, so Anna's message
  // can only arrive if it left with her account.
  await former.kill()
  expect(await read(ben)).toEqual(['from Anna'])
  expect(await read(anna)).toEqual(['from Dora'])
  await expect.poll(() => relations(anna)).toEqual(['incoming'])
})

test('a node doesn’t start with another address than the one that its people know', async () => {
  await Person.create('Anna', former)
  // Leaves the address that people know in the node's folder, where the next start finds it. The
  // environment below then names a different one, talk instead of chat, and the start has to fail.
  noteGroupAddress(former.folder, 'https://chat.example.org')
  await former.kill()
  vi.stubEnv('VELWYN_URL', 'https://talk.example.org')
  await expect(former.start()).rejects.toThrow('the node ended with 1')
  vi.unstubAllEnvs()
})
