/*
 * Checks direct and group conversations from start to end: inviting, joining, leaving, starting
 * again, and sharing a group's sealed name. People act through their own pages, while a `Stranger`
 * sends node operations directly and so can do what a page wouldn't. Invitations, names and
 * presence in a group reach other pages with a delay, so the tests either sync first or poll. The
 * node is shared by all the tests, which therefore make new people each time.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { newAccount } from '../../../tests/floods'
import { Stranger } from '../../../tests/stranger'
import { randomBytes } from '../../model/keys'
import { invite, joinInvited } from '../../protocol/node_operations'
import { groupName, shareGroupName } from './model'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Opens the direct conversation from one person's side and returns it as a room with its text
 * channel, the one that isn't for voice. Two people share a single conversation, so calling this
 * again with the two swapped makes the other person join the same one instead of creating a
 * second.
 */
const openWith = async (person: Person, other: Person) => {
  const address = `${other.id}::${other.account.serverAddress}`
  const { conversationId } = await person.ask(core.startConversation, { addresses: [address], name: '' })
  const channels = (await person.community(conversationId))?.channels ?? []
  return new Room(conversationId, channels.find(({ isVoice }) => !isVoice)?.channelId ?? '')
}

test('nobody invites more than fifty people to a group, whose pages would have to seal its name for all their devices', async () => {
  const anna = await Person.create('Anna', node)
  const eve = await Stranger.create(node.address)
  await eve.resync()
  const { conversationId: communityId } = await anna.ask(core.startConversation, {
    addresses: [`${eve.id}::${node.address}`],
    name: 'Friends',
  })
  await eve.links.ask(node.address, joinInvited, { communityId })
  const inviteOne = async () => {
    const { profile: person } = await newAccount(node.address, 0)
    await eve.links.ask(node.address, invite, { communityId, person })
  }
  // Anna and Eve are the first two, so this runs for 2 to 49, which is 48 invitations, and fills
  // the group to exactly 50. The next one must fail.
  for (let present = 2; present < 50; present++) await inviteOne()
  await expect(inviteOne()).rejects.toThrow('too large')
})

test('everybody in a group gets its name, however long it is, and however many devices they have', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const eve = await Stranger.create(node.address)
  await eve.resync()
  const addresses = [ben.id, eve.id].map((id) => `${id}::${node.address}`)
  // Each of these letters takes two bytes in UTF-8, so the name has 100 characters but 200 bytes.
  const name = 'ж'.repeat(100)
  const { conversationId: communityId } = await anna.ask(core.startConversation, { addresses, name })
  await ben.ask(core.sync)
  const [invitation] = await ben.ask(core.checkInvites)
  await ben.ask(core.joinInvite, { inviteId: invitation?.id ?? 0 })
  await expect.poll(async () => (await ben.community(communityId))?.name).toBe(name)

  await eve.links.ask(node.address, joinInvited, { communityId })
  const { id, profile: person } = await newAccount(node.address, 270)
  await eve.links.ask(node.address, invite, { communityId, person })
  // The id of a name row is that of the person it is sealed for. The new account never acts here,
  // so a row with its id shows that a page of somebody who can read the name has sealed it for
  // them. Pages wait a random time before they share, hence the poll.
  const named = () => node.select('SELECT id FROM rows WHERE kind = ?', groupName.number)
  await expect.poll(named).toContain(id)
})

test('one person leaves a direct conversation; the other sees it, and both can start it again', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await openWith(anna, ben)
  await openWith(ben, anna)
  await room.say(anna, 'Hello Ben')
  expect(await room.texts(ben)).toEqual(['Hello Ben'])
  // his invitation has ended, since he is in the conversation
  expect(await ben.ask(core.checkInvites)).toEqual([])

  await ben.ask(core.leaveCommunity, room)
  expect(await ben.communities()).toEqual([])
  expect(await anna.community(room.communityId)).toMatchObject({
    name: 'Ben',
    userIds: [ben.id],
    memberCount: 1,
    pendingNames: [],
  })
  expect(await room.texts(anna)).toEqual(['Hello Ben'])

  // opening the conversation again doesn't invite Ben; a message from Anna does, and waits for him
  await openWith(anna, ben)
  expect(await ben.ask(core.checkInvites)).toEqual([])
  // The error only tells Anna that the message has to wait. It isn't lost: after Ben has joined,
  // it arrives without being sent again.
  await expect(room.say(anna, 'Come back')).rejects.toThrow('it goes by itself when Ben accepts the conversation')
  expect(await anna.community(room.communityId)).toMatchObject({ pendingNames: ['Ben'] })
  await ben.ask(core.sync)
  const [invite] = await ben.ask(core.checkInvites)
  await ben.ask(core.joinInvite, { inviteId: invite?.id ?? 0 })
  await expect.poll(() => room.texts(ben)).toContain('Come back')

  // this time Ben, who has left, writes first
  await ben.ask(core.leaveCommunity, room)
  // Anna is still in the conversation, so Ben comes back to the same id and the same channel, with
  // the old messages in it.
  expect(await openWith(ben, anna)).toEqual(room)
  await room.say(ben, 'It is me')
  expect(await room.texts(anna)).toEqual(['Hello Ben', 'Come back', 'It is me'])

  // a person whose account was deleted can't be invited
  const cleo = await Person.create('Cleo', node)
  const ended = await openWith(anna, cleo)
  await openWith(cleo, anna)
  await ended.say(anna, 'Hello Cleo')
  await cleo.ask(core.deleteAccount, { dataDirectory: '' })
  expect(await anna.community(ended.communityId)).toMatchObject({
    name: 'Cleo',
    memberCount: 1,
    declined: [{ id: cleo.id, reason: 'deleted' }],
  })
  // The second attempt shows that the refusal lasts, and that the first one left nothing behind
  // that changes the answer.
  for (let i = 0; i < 2; i++)
    await expect(ended.say(anna, 'Are you there?')).rejects.toThrow('There is no such account')

  // when both have left, the conversation begins without its old messages
  await ben.ask(core.leaveCommunity, room)
  await anna.ask(core.leaveCommunity, room)
  // The id is derived from the two people, so it is the same again. The channels are created anew
  // with random ids, which is why only the id is compared and no old text is found.
  expect(await openWith(anna, ben)).toEqual(expect.objectContaining({ communityId: room.communityId }))
  expect(await (await openWith(anna, ben)).texts(anna)).toEqual([])
})

test('polls and replies in threads are refused while the other person of a conversation couldn’t read them', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await openWith(anna, ben)
  const poll = { ...room, question: 'When?', options: ['Today', 'Tomorrow'], multiple: false }
  await expect(anna.ask(core.sendPoll, poll)).rejects.toThrow('Nobody else is here')
  await openWith(ben, anna)
  await anna.ask(core.sync)
  await anna.ask(core.sendPoll, poll)
  const [asked] = await room.lines(ben)
  expect(asked?.poll).toMatchObject({ question: 'When?' })

  await ben.ask(core.leaveCommunity, room)
  const answer = { ...room, threadId: asked?.id ?? '', text: 'Today, then' }
  await expect(anna.ask(core.sendReply, answer)).rejects.toThrow('Nobody else is here')
})

test('after a person was unblocked, their next message invites again', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await openWith(ben, anna)
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: true })
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: false })
  // Waits until the invitation from opening the conversation is gone, so that the one found at the
  // end can only come from Ben's message.
  await expect.poll(() => anna.ask(core.checkInvites)).toEqual([])
  await expect(room.say(ben, 'Sorry')).rejects.toThrow('it goes by itself when Anna accepts the conversation')
  await anna.ask(core.sync)
  expect(await anna.ask(core.checkInvites)).toMatchObject([{ inviterName: 'Ben' }])
})

test('the last member of a group still waits for invited people; when all have left, nobody can join', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const addresses = [ben, cleo].map(({ id, account }) => `${id}::${account.serverAddress}`)
  const { conversationId } = await anna.ask(core.startConversation, { addresses, name: 'Choir' })
  await cleo.ask(core.sync)
  const [invitation] = await cleo.ask(core.checkInvites)
  await cleo.ask(core.joinInvite, { inviteId: invitation?.id ?? 0 })
  expect(await cleo.community(conversationId)).toMatchObject({ memberCount: 2, pendingNames: [] })
  await anna.ask(core.leaveCommunity, { communityId: conversationId })
  // While Cleo had company, Ben's open invitation wasn't shown to her. Now that she is alone, his
  // name tells her whom the group still waits for.
  expect(await cleo.community(conversationId)).toMatchObject({ memberCount: 1, pendingNames: ['Ben'] })

  await cleo.ask(core.leaveCommunity, { communityId: conversationId })
  await ben.ask(core.sync)
  const [invite] = await ben.ask(core.checkInvites)
  // Ben's invitation outlives the group on his side until he tries it. The failed attempt also
  // takes it off his list, as the next line checks.
  await expect(ben.ask(core.joinInvite, { inviteId: invite?.id ?? 0 })).rejects.toThrow('the invite has expired')
  expect(await ben.ask(core.checkInvites)).toEqual([])
})

test('a member can’t destroy a group’s name for the others', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const eve = await Stranger.create(node.address)
  // makes the node know eve's account
  await eve.resync()
  const addresses = [ben.id, eve.id].map((id) => `${id}::${node.address}`)
  const { conversationId } = await anna.ask(core.startConversation, { addresses, name: 'Choir' })
  await ben.ask(core.sync)
  const [invite] = await ben.ask(core.checkInvites)
  await ben.ask(core.joinInvite, { inviteId: invite?.id ?? 0 })
  const nameFor = async (person: Person) => (await person.community(conversationId))?.name
  await expect.poll(() => nameFor(ben)).toBe('Choir')

  await eve.links.ask(node.address, joinInvited, { communityId: conversationId })
  // Eve's copy must hold the name rows of the others before she forges new ones, since the forgery
  // is built from them.
  await eve.resync()
  const group = eve.copy.communities.get(conversationId)
  // The forged rows keep the key and the holders of the real ones, so they look complete for each
  // device, but the boxes hold random bytes that nobody can open.
  const names = [anna, ben].map(({ id }) => {
    const { boxes = [], sealedWith = new Uint8Array() } = group?.get(groupName, id) ?? {}
    return { accountId: id, name: { sealedWith, boxes: boxes.map(({ holder }) => ({ holder, box: randomBytes(60) })) } }
  })
  // This call succeeds although nothing is stored: the node skips people whose devices all have
  // the name already. So only the names themselves can show the result.
  await eve.links.ask(node.address, shareGroupName, { conversationId, names })
  for (const person of [anna, ben]) {
    await person.ask(core.sync)
    // A page keeps an opened name in memory. Closing and opening it again makes the check depend
    // on the row that the node has.
    person.close()
    await person.open()
    await expect.poll(() => nameFor(person)).toBe('Choir')
  }
})

test('communities are listed in the order of joining, conversations by their latest message, across nodes', async () => {
  const otherNode = await node.startAnother()
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const cleo = await Person.create('Cleo', otherNode)
  await Room.create(anna, { name: 'First' })
  const second = await Room.create(cleo, { name: 'Second' })
  await second.addMembers(cleo, anna)
  await Room.create(anna, { name: 'Third' })
  const withBen = await openWith(anna, ben)
  // Cleo starts this one from the other node, so Anna's list has to be ordered across two nodes.
  // The two calls after it let both sides join, without which messages would wait.
  const withCleo = await openWith(cleo, anna)
  await openWith(ben, anna)
  await openWith(anna, cleo)
  const names = async () => (await anna.communities()).map(({ name }) => name)
  for (const [room, other] of [
    [withBen, ben],
    [withCleo, cleo],
    [withBen, ben],
  ] as const) {
    await room.say(other, `I am ${other.name}`)
    // Whoever has just written comes first among the conversations: Ben, then Cleo, then Ben
    // again. The third round shows that an older conversation moves up again, while the three
    // communities stay where they were.
    const [latest, before] = other === ben ? ['Ben', 'Cleo'] : ['Cleo', 'Ben']
    expect(await names()).toEqual(['First', 'Second', 'Third', latest, before])
  }
})
