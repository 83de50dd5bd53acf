/*
 * Checks who can read and see what in encrypted and private channels, against one test node that
 * the whole file shares. People act through requests to the core, and the tests then compare the
 * texts an account can read, the channel it sees, its outbox, or the accounts whose rows hold the
 * newest key, which come from the node's database. What is tested lies in the order of sends and
 * changes of access, so moving a line usually changes the expected result. Each test gathers its
 * own people and creates its own community, so rows of earlier tests don't disturb it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'
import { channelScope } from './model/kind'
import { channel, newChannel } from './model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** The accounts to whose devices the key of the newest message was sealed. */
const readersOfNewest = (room: Room) =>
  node
    .select(
      `SELECT scopes.id FROM rows JOIN scopes ON scopes.number = rows.scope WHERE kind = 7 AND rows.id =
       (SELECT sealed_with FROM rows JOIN scopes ON number = scope WHERE kind = 60 AND scopes.id = ? ORDER BY born DESC LIMIT 1)`,
      `${room.communityId}/${room.channelId}`,
    )
    .sort()

test('new members can’t read earlier messages, and removed ones can’t read later ones', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  // Sent while Anna is alone in the channel; its id is kept so that the edit below concerns a
  // message that neither Ben nor Cleo could read.
  const first = await room.say(anna, 'for Anna')
  await room.addMembers(anna, ben)
  await room.say(ben, 'for Anna and Ben')
  await room.addMembers(anna, cleo)
  await room.say(cleo, 'for all three')
  // The query takes the newest row of kind 60 in this channel, follows its sealed_with to the rows
  // of kind 7 with that id, and returns the scopes that hold them. Both sides are sorted because
  // ids have no meaningful order here.
  expect(readersOfNewest(room)).toEqual([anna.id, ben.id, cleo.id].sort())

  // an edit of an old message can be read only by those who could read the message
  await anna.ask(core.editMessage, { ...room, messageId: first, text: 'still for Anna' })
  // Cleo and Ben were already members when the edit was made, yet its text mustn't show up for
  // either of them.
  expect(await room.texts(cleo)).toEqual(['for all three'])
  expect(await room.texts(ben)).toEqual(['for Anna and Ben', 'for all three'])

  await anna.ask(core.removeMember, { ...room, userId: ben.id, banned: false })
  await room.say(anna, 'without Ben')
  // The key has to change with the removal: the message before went to three accounts, this one to
  // two.
  expect(readersOfNewest(room)).toEqual([anna.id, cleo.id].sort())
  expect(await ben.community(room.communityId)).toBeUndefined()
  await expect(room.lines(ben)).rejects.toThrow('unknown community')

  await room.addMembers(anna, ben)
  await room.say(cleo, 'welcome back')
  // Ben gets back what he could read before, but 'without Ben' stays a gap, though he is a member
  // again.
  expect(await room.texts(ben)).toEqual(['for Anna and Ben', 'for all three', 'welcome back'])
  expect(await room.texts(anna)).toEqual([
    'still for Anna',
    'for Anna and Ben',
    'for all three',
    'without Ben',
    'welcome back',
  ])
})

test('only people with its roles see a private channel, and whoever loses the role doesn’t see it any more', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  const perms = (await anna.ask(core.moderation, { communityId })).perms
  const roleId = await anna.ask(core.saveRole, { communityId, name: 'Council', perms, color: 0xff0000 })
  // a private channel is encrypted, whatever is asked for
  const secret = { communityId, name: 'council', encrypted: false, isPrivate: true, roleIds: [roleId] }
  // Wraps a second channel of the same community, so that the helpers of Room work on it too.
  const council = new Room(communityId, await anna.ask(core.createChannel, secret))
  await council.say(anna, 'before the vote')
  expect(await council.channel(ben)).toBeUndefined()

  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: true })
  await council.say(anna, 'welcome to the council')
  // Two messages have been sent by now, but the count is 1, because the one from before Ben had
  // the role isn't his to read.
  expect(await council.channel(ben)).toMatchObject({
    name: 'council',
    encrypted: true,
    isPrivate: true,
    unreadCount: 1,
  })
  expect(await council.texts(ben)).toEqual(['welcome to the council'])

  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: false })
  await council.say(anna, 'he is gone')
  expect(await council.channel(ben)).toBeUndefined()
  // Ben is still in the community, so losing the role alone must keep him from getting the next
  // key.
  expect(readersOfNewest(council)).toEqual([anna.id])
})

test('a message for a private channel that everybody can read by now waits for its author, again if more people come', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  const hidden = { communityId, name: 'diary', encrypted: true, isPrivate: true, roleIds: [] }
  const diary = new Room(communityId, await anna.ask(core.createChannel, hidden))
  await anna.ask(core.sync)
  // With the node down, the message stays in Anna's outbox while the channel's row is changed
  // underneath it.
  await node.kill()
  await diary.queue(anna, 'Dear diary')
  const scope = channelScope(communityId, diary.channelId)
  await node.alter((rows) => rows.put(scope, channel, diary.channelId, newChannel))
  // The message isn't sent, and the error names Ben, who couldn't read the channel when Anna wrote
  // it.
  await expect.poll(() => anna.ask(core.outbox)).toMatchObject([{ error: expect.stringContaining('(Ben)') }])
  await room.addMembers(anna, cleo)
  const [{ localId = '' } = {}] = await anna.ask(core.outbox)
  const send = () => anna.ask(core.sendQueued, { localId })
  // Sending again would agree to Ben, but Cleo has come since. So it is refused once more, and the
  // error now names just her.
  await expect(send()).rejects.toThrow()
  expect(await anna.ask(core.outbox)).toMatchObject([{ error: expect.stringContaining('(Cleo)') }])
  expect(await diary.texts(ben)).toEqual([])
  // Nobody has come since the last refusal, so this second attempt counts as consent and the
  // message goes out.
  await send()
  expect(await diary.texts(cleo)).toEqual(['Dear diary'])
})

test('a message that was refused isn’t sent to people who have come to its private channel since, unless its author agrees', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, cleo)
  const { communityId } = room
  const hidden = { communityId, name: 'council', encrypted: true, isPrivate: true, roleIds: [] }
  const council = new Room(communityId, await anna.ask(core.createChannel, hidden))
  const showTo = ({ id: targetId }: Person) =>
    anna.ask(core.setChannelOverwrite, { ...council, kind: 'member', targetId, allow: 1, deny: 0 })
  await showTo(ben)
  await expect.poll(() => council.channel(ben)).toBeDefined()
  await anna.ask(core.setTimeout, { communityId, userId: ben.id, seconds: 600, reason: '' })
  const localId = await council.queue(ben, 'Cleo mustn’t know')
  const send = () => ben.ask(core.sendQueued, { localId })
  // The timeout makes the node refuse the message, which stays in the outbox under the same
  // localId.
  await expect(send()).rejects.toThrow()
  await anna.ask(core.endTimeout, { communityId, userId: ben.id })
  await showTo(cleo)
  // The timeout is over, so this refusal has another reason: Cleo can see the channel now and
  // couldn't when Ben wrote.
  await expect(send()).rejects.toThrow()
  expect(await ben.ask(core.outbox)).toMatchObject([{ error: expect.stringContaining('(Cleo)') }])
  expect(await council.texts(cleo)).toEqual([])
})

test('a new device reads only messages from then on, and both devices have the same unread ones', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'to one device')
  const phone = await ben.onNewDevice()
  await room.say(anna, 'to both devices')
  expect(await room.texts(phone)).toEqual(['to both devices'])
  expect(await room.texts(ben)).toEqual(['to one device', 'to both devices'])
  expect(await room.channel(phone)).toMatchObject({ unreadCount: 1 })
  await ben.ask(core.markRead, room)
  // Ben marked the channel as read on his first device, and the phone has to learn of it, hence
  // the polling.
  await expect.poll(() => room.channel(phone)).toMatchObject({ unreadCount: 0 })
  await room.say(phone, 'from the phone')
  // The empty objects match any line, so they only fix the number of lines at three.
  expect(await room.lines(ben)).toMatchObject([{}, {}, { text: 'from the phone', mine: true }])
})
