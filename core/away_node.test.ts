/** While one of a person's nodes is offline everything else works, and the node hears of it when it is back. */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../src/core_bridge/core'
import { CoreError } from '../src/core_bridge/native_core'
import { Person, Room, TestNode } from '../tests/core_people'
import { noisyPng } from '../tests/noisy_png'
import { Keepers } from './page/keepers'
import { communityMoved } from './protocol/moving_operations'

/**
 * Both nodes run through the whole file and are shared by its tests. A test that kills one starts
 * it again before it ends, because the next test creates its people on them at once.
 */
let home: TestNode
let far: TestNode
beforeAll(async () => {
  home = await TestNode.start()
  far = await home.startAnother()
})
afterAll(async () => {
  await far.end()
  await home.end()
})

/** Anna, and Dora, in whose community at another node Anna is. */
const neighbours = async () => {
  // Each call creates new people and a new community, so tests share the nodes but no person,
  // status or membership.
  const [anna, dora] = await Promise.all([Person.create('Anna', home), Person.create('Dora', far)])
  const room = await Room.create(dora)
  await room.addMembers(dora, anna)
  await anna.ask(core.sync)
  return { anna, dora, room }
}

test('a node that was offline gets the picture chosen meanwhile, and doesn’t show somebody who became invisible', async () => {
  const { anna, dora } = await neighbours()
  // Gives undefined when Anna isn't in the list that Dora gets. An invisible person is expected to
  // be missing from it, so the last check of this test relies on that.
  const statusOf = async () => (await dora.ask(core.statuses)).find(({ userId }) => userId === anna.id)?.status
  // Waiting for 'online' first shows that Dora did see Anna. Otherwise the undefined at the end
  // could also mean that no status had ever arrived.
  await expect.poll(statusOf).toBe('online')
  await far.kill()
  await anna.ask(core.setStatus, { status: 'invisible' })
  const picture = noisyPng(30, 30)
  await anna.ask(core.setAvatar, { picture })
  // The page is closed and opened while the node is still away, so the new picture and status must
  // outlast the page that set them.
  anna.close()
  await anna.open()
  await far.start()
  await anna.ask(core.sync)
  // The picture is also the marker for the status: once it has arrived, the node has heard from
  // Anna, and a single look at her status is enough. The catch turns a failed request into
  // undefined, which keeps the poll going.
  await expect.poll(() => dora.ask(core.avatar, { userId: anna.id }).catch(() => undefined)).toBeDefined()
  expect(await statusOf()).toBeUndefined()
})

test('the person’s own device shows a new status immediately, also while their node is offline', async () => {
  const { anna } = await neighbours()
  const own = async () => (await anna.ask(core.statuses)).find(({ userId }) => userId === anna.id)?.status
  await expect.poll(own).toBe('online')
  await home.kill()
  await anna.ask(core.setStatus, { status: 'dnd' })
  // Asked once and not polled: the home node is down and can't send the status back, so the page
  // has to answer from what it has just set itself.
  expect(await own()).toBe('dnd')
  await home.start()
})

test('bots on a node look offline while it is', async () => {
  const { anna, dora, room } = await neighbours()
  const { botId } = await dora.ask(core.createApiBot, { ...room, name: 'Robo' })
  // Being in the list counts as online here, whatever the status says. The first poll waits for
  // true, so that false after the kill is an effect of the kill.
  const isOnline = async () => (await anna.ask(core.statuses)).some(({ userId }) => userId === botId)
  await expect.poll(isOnline).toBe(true)
  await far.kill()
  await expect.poll(isOnline).toBe(false)
  await far.start()
  await expect.poll(isOnline).toBe(true)
})

test('a community can be left while its node is offline, and joined again later', async () => {
  const { anna, dora, room } = await neighbours()
  const laptop = await anna.onNewDevice()
  // The laptop must know the community before the node goes away. Its empty list further down
  // would prove nothing if it had never had an entry.
  await expect.poll(() => laptop.communities()).toHaveLength(1)
  await far.kill()
  await anna.ask(core.leaveCommunity, room)
  // Only the community's node is down. Anna's home node still runs, so her second device can learn
  // of the leaving without the node that keeps the community.
  for (const device of [anna, laptop]) await expect.poll(() => device.communities()).toEqual([])
  // her other device tells the node
  anna.close()
  await far.start()
  const names = async () => (await dora.ask(core.memberNames, room)).map(({ name }) => name)
  // Dora must be alone before Anna is added again, otherwise the new membership couldn't be told
  // from the old one.
  await expect.poll(names).toEqual(['Dora'])
  await room.addMembers(dora, laptop)
  // The device that left opens last. Its own older leaving must not undo the membership that the
  // laptop has gained meanwhile.
  await anna.open()
  for (const device of [anna, laptop]) await expect.poll(() => device.communities()).toHaveLength(1)
})

test.each(['the home node', 'another node'])(
  'somebody who left a community on an offline device, and has joined it again since, stays in it when that device is back: at %s',
  async (which) => {
    // With both people at the home node, killing it takes the community away too. With Dora at the
    // other node, the community stays reachable while Anna's home node is down.
    const [anna, dora] = await Promise.all([
      Person.create('Anna', home),
      Person.create('Dora', which === 'the home node' ? home : far),
    ])
    const room = await Room.create(dora)
    await room.addMembers(dora, anna)
    const laptop = await anna.onNewDevice()
    await expect.poll(() => laptop.communities()).toHaveLength(1)
    await home.kill()
    await laptop.ask(core.leaveCommunity, room)
    // Closed before the home node is back, so that whatever the laptop still has to report stays
    // on it until it is opened again below.
    laptop.close()
    await home.start()
    await anna.ask(core.sync)
    // At the home node nobody could be told of the laptop's leaving, so Anna leaves once more on
    // her first device. At the other node the community was reachable, and her first device must
    // lose it without doing anything.
    if (which === 'the home node') await anna.ask(core.leaveCommunity, room)
    await expect.poll(() => anna.communities()).toEqual([])
    await room.addMembers(dora, anna)
    await laptop.open()
    for (const device of [laptop, anna]) await expect.poll(() => device.communities()).toHaveLength(1)
    // An entry in the list could be a leftover on the device. A message written on the laptop and
    // read on the other device shows that the membership really works.
    await room.say(laptop, 'Back again')
    expect(await room.texts(anna)).toEqual(['Back again'])
  },
)

test('a person who left a community while its node was offline isn’t in it again after it has moved', async () => {
  const { anna, dora, room } = await neighbours()
  await far.kill()
  await anna.ask(core.leaveCommunity, room)
  anna.close()
  await far.start()
  // Anna's page is closed from before the old node's return until after the move, so her leaving
  // has to take effect at the community's new node.
  await dora.ask(core.moveCommunity, { ...room, serverAddress: home.address })
  await anna.open()
  const names = async () => (await dora.ask(core.memberNames, room)).map(({ name }) => name)
  await expect.poll(names).toEqual(['Dora'])
  expect(await anna.communities()).toEqual([])
})

test('joining and leaving while the home node is offline reaches all of the person’s devices', async () => {
  const { anna, dora, room } = await neighbours()
  // Both communities are kept at Dora's node, which stays up. One is joined and the other left, so
  // the single name 'Kitchen' at the end checks both directions at once.
  const other = await Room.create(dora, { name: 'Kitchen' })
  await home.kill()
  await other.addMembers(dora, anna)
  await anna.ask(core.leaveCommunity, room)
  await home.start()
  // Created after the home node's return, this device has seen neither the joining nor the leaving
  // and must get the result from the nodes.
  const laptop = await anna.onNewDevice()
  for (const device of [anna, laptop]) {
    await expect.poll(async () => (await device.communities()).map(({ name }) => name)).toEqual(['Kitchen'])
  }
})

/** Two people who know each other, each with a node. A conversation between them begins at that of `first`. */
const pairOfNodes = async () => {
  const pair = await Promise.all([Person.create('Anna', home), Person.create('Ben', far)])
  // Ids differ from run to run, so either of the two can be `first`. If Ben's id is the smaller
  // one, he is `first` and `keeper` is the far node. Tests must therefore use `keeper` and not a
  // fixed node.
  const [first, later] = pair.sort((a, b) => (a.id < b.id ? -1 : 1)) as [Person, Person]
  // The room belongs to `later`, whose node isn't the keeper. It stays usable as the place where
  // they know each other while the keeper is down.
  const room = await Room.create(later)
  await room.addMembers(later, first)
  await later.ask(core.sync)
  return { first, later, keeper: first.name === 'Anna' ? home : far, room }
}

const talkOf = async (person: Person, conversationId: string) => {
  // Falls back to an empty channel id if the person doesn't have the conversation, so a mistake
  // shows up at the first use of the room and not here.
  const { channels = [] } = (await person.community(conversationId)) ?? {}
  return new Room(conversationId, channels.find(({ isVoice }) => !isVoice)?.channelId ?? '')
}

test('what waited for a conversation’s node isn’t sent after its author has left the conversation', async () => {
  const [anna, ben] = await Person.gather(home, 'Anna', 'Ben')
  const begin = (person: Person, other: Person) =>
    person.ask(core.startConversation, { addresses: [`${other.id}::${home.address}`], name: '' })
  const { conversationId } = await begin(anna, ben)
  await begin(ben, anna)
  const talk = await talkOf(anna, conversationId)
  await talk.say(anna, 'Hello')
  await home.kill()
  await talk.queue(anna, 'You are impossible')
  await anna.ask(core.leaveCommunity, talk)
  await home.start()
  // The count of 1 shows that the node has taken in Anna's leaving. Beginning again before that
  // could pass without her ever having been out.
  await expect.poll(async () => (await ben.community(conversationId))?.memberCount).toBe(1)
  await begin(anna, ben)
  await talk.say(anna, 'Sorry')
  // The exact list matters: the message queued during the outage must stay away even though its
  // author is a member again and could send it.
  expect(await talk.texts(ben)).toEqual(['Hello', 'Sorry'])
})

test('messages that wait for a community’s new node aren’t tried more and more often', async () => {
  const anna = await Person.create('Anna', home)
  const room = await Room.create(anna)
  // Each attempt takes 100 ms and then fails as if the community were still moving, so the
  // messages keep waiting for as long as the spy is in place.
  const attempt = vi.spyOn(Keepers.prototype, 'retryWhileMoving').mockImplementation(async () => {
    await wait(100)
    throw new CoreError(communityMoved)
  })
  for (const text of ['one', 'two', 'three', 'four', 'five']) await room.queue(anna, text)
  await anna.ask(core.flushOutbox)
  await wait(3000)
  // Forgets the attempts of the first three seconds but keeps the failing replacement, so that
  // only the settled pace is counted.
  attempt.mockClear()
  await wait(2000)
  // Attempts that followed each other without a pause would come to about 20 in 2 seconds for one
  // message alone, and to about 100 for five separate ones.
  expect(attempt.mock.calls.length).toBeLessThan(15)
  attempt.mockRestore()
  await expect.poll(() => room.texts(anna), { timeout: 9000 }).toEqual(['one', 'two', 'three', 'four', 'five'])
})

test('two people who write to each other first, one of them while the other’s home node is offline, end up in one conversation', async () => {
  const { first, later, keeper, room } = await pairOfNodes()
  await keeper.kill()
  const openTalk = async (person: Person, { id: userId }: Person) =>
    talkOf(person, (await person.ask(core.messageMember, { ...room, userId })).conversationId)
  // While the keeper is down, `later` has to begin the conversation without it. The message is
  // queued because nobody can receive it yet.
  await (await openTalk(later, first)).queue(later, 'Are you there?')
  await keeper.start()
  await first.ask(core.sync)
  const talk = await openTalk(first, later)
  await talk.queue(first, 'Now I am')
  await expect
    .poll(async () => {
      // Each round lets both pages look for invitations and send what waits, since either side may
      // have to give way before both are in the same conversation.
      for (const person of [first, later]) await person.ask(core.checkInvites)
      await Promise.all([first, later].map((person) => person.ask(core.flushOutbox)))
      // Both people read through the ids that `first` got, so equal texts mean one conversation.
      // They are sorted because the order of the two messages isn't part of this test, and a
      // failed read counts as empty.
      return (await Promise.all([first, later].map((person) => talk.texts(person).catch(() => [])))).map((texts) =>
        texts.sort(),
      )
    })
    .toEqual([1, 2].map(() => ['Are you there?', 'Now I am']))
})

test.each(['online', 'invisible'] as const)(
  'somebody who left a conversation and begins it at another node takes nothing from the other person, who is %s',
  async (status) => {
    const { first, later, keeper, room } = await pairOfNodes()
    await (await Room.create(first)).addMembers(first, later)
    await first.ask(core.sync)
    await keeper.kill()
    // With the keeper down, the conversation begins at the node of `later`. After leaving it,
    // `first` begins it again when the keeper is back, and so at another node.
    const { conversationId } = await later.ask(core.messageMember, { ...room, userId: first.id })
    await keeper.start()
    await expect.poll(() => first.ask(core.checkInvites)).toHaveLength(1)
    await first.ask(core.joinInvite, { inviteId: 0 })
    const talk = await talkOf(later, conversationId)
    await talk.say(later, 'I know what you did')
    await first.ask(core.leaveCommunity, talk)
    const memberCount = async () => (await later.community(conversationId))?.memberCount
    await expect.poll(memberCount).toBe(1)

    await later.ask(core.setStatus, { status })
    await first.ask(core.messageMember, { ...room, userId: later.id })
    await (await talkOf(first, conversationId)).queue(first, 'Sorry')
    if (status === 'invisible') {
      // their page does nothing by itself
      await expect.poll(() => later.ask(core.checkInvites)).toMatchObject([{ inviterId: first.id }])
      await later.ask(core.joinInvite, { inviteId: 0 })
    }
    const texts = async () => {
      for (const person of [later, first]) await person.ask(core.checkInvites)
      await first.ask(core.flushOutbox)
      return talk.texts(later)
    }
    // The old message must still be there for the person who stayed. Only the new one may be
    // added, although the conversation was begun a second time.
    await expect.poll(texts).toEqual(['I know what you did', 'Sorry'])
  },
)

test('a person who is invited to a group while their home node is offline gets the invitation when it is back', async () => {
  const { anna, dora } = await neighbours()
  const kitchen = await Room.create(anna, { name: 'Kitchen' })
  await kitchen.addMembers(anna, dora)
  await dora.ask(core.sync)
  const addresses = [`${anna.id}::${home.address}`]
  await home.kill()
  const { conversationId } = await dora.ask(core.startConversation, { addresses, name: 'Choir' })
  await home.start()
  const invited = () => anna.ask(core.checkInvites)
  // The invitation was made while Anna's node couldn't take it, so it has to be delivered after
  // the restart without Dora doing anything more.
  await expect.poll(invited).toMatchObject([{ kind: 'group', inviterId: dora.id }])
  const [invite] = await invited()
  expect(await anna.ask(core.joinInvite, { inviteId: invite?.id ?? 0 })).toBe(conversationId)
})

test('a channel that is read while its node is offline is read on all devices, except mentions in threads', async () => {
  const { anna, dora, room } = await neighbours()
  const laptop = await anna.onNewDevice()
  const question = await room.say(anna, 'Who has a ladder?')
  await room.lines(dora)
  await dora.ask(core.sendReply, { ...room, threadId: question, text: 'I do' })
  await room.say(dora, 'Good morning')
  for (const device of [anna, laptop]) {
    // The reply in Anna's thread counts as unread and as a mention, 'Good morning' only as unread:
    // 2 and 1.
    await expect.poll(() => room.channel(device)).toMatchObject({ unreadCount: 2, mentionCount: 1 })
  }
  await far.kill()
  await anna.ask(core.markRead, room)
  anna.close()
  await anna.open()
  await far.start()
  // Reading the channel takes away 'Good morning' but not the reply in the thread, so 1 unread
  // message and 1 mention remain until the thread itself is read.
  const onlyMention = { unreadCount: 1, mentionCount: 1, callingThread: question }
  for (const device of [anna, laptop]) await expect.poll(() => room.channel(device)).toMatchObject(onlyMention)
  await far.kill()
  await laptop.ask(core.markThreadRead, { ...room, threadId: question })
  await far.start()
  for (const device of [anna, laptop]) await expect.poll(() => room.channel(device)).toMatchObject({ unreadCount: 0 })
})
