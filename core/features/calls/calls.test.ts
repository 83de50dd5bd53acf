/*
 * Several people share one test node, and the tests compare the call events that reach each of
 * their pages. A conversation is started and its invites are accepted before anybody calls,
 * because only people who have joined can ring. Events are matched as whole strings, so the
 * expected text is built from the same parts in the same order as in `Calls`. The second test
 * makes the opposite check, that no such event comes from a community.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode

beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Gives an empty string if the community or a voice channel isn't there.
 */
const voiceIn = async (person: Person, conversationId: string) => {
  const channels = (await person.community(conversationId))?.channels ?? []
  return channels.find(({ isVoice }) => isVoice)?.channelId ?? ''
}

const callEvents = ({ events }: Person) => events.filter((event) => event.startsWith('call:'))

test('a call rings for everybody else in the conversation; in a group it ends only when all have declined, invisible people too', async () => {
  const [ada, ben, eve] = await Person.gather(node, 'Ada', 'Ben', 'Eve')
  const addresses = [ben, eve].map(({ id }) => `${id}::${node.address}`)
  const { conversationId } = await ada.ask(core.startConversation, { addresses, name: '' })
  // Ben and Eve are only invited so far. People count once they have joined.
  expect(await ada.ask(core.callReadiness, { conversationId })).toBe('alone')
  for (const person of [ben, eve]) {
    await person.ask(core.sync)
    const [invite] = await person.ask(core.checkInvites)
    await person.ask(core.joinInvite, { inviteId: invite?.id ?? 0 })
    await person.community(conversationId)
  }
  // This must come before the call: an invisible person's "decline" is sent, while her "busy"
  // would be dropped.
  await eve.ask(core.setStatus, { status: 'invisible' })
  const channelId = await voiceIn(ada, conversationId)
  expect(await ada.ask(core.callReadiness, { conversationId })).toBe('ready')
  const callId = await ada.ask(core.startCall, { conversationId, channelId })
  // The last part is 1 only if the event comes from the person's own account.
  const eventOf = (what: string, from: Person, own = 0) =>
    `call:${what}:${conversationId}:${channelId}:${callId}:${from.id}:${own}`
  await expect.poll(() => callEvents(ben)).toEqual([eventOf('ring', ada)])
  await expect.poll(() => callEvents(eve)).toEqual([eventOf('ring', ada)])

  const answer = (person: Person, answer: string) =>
    person.ask(core.callAnswer, { conversationId, channelId, callId, answer })
  await answer(ben, 'busy')
  await expect.poll(() => callEvents(eve)).toContain(eventOf('busy', ben))
  // it still rings for Eve, whom nobody sees
  expect(callEvents(ada)).toEqual([])
  // Ada's call began with two undecided people. Ben's "busy" left one, so her page stayed silent;
  // this refusal leaves none, and only it is emitted.
  await answer(eve, 'decline')
  await expect.poll(() => callEvents(ada)).toEqual([eventOf('decline', eve)])
  await expect(answer(eve, 'perhaps')).rejects.toThrow('unknown call answer')
})

test('a call doesn’t ring in a community', async () => {
  const [ada, ben] = await Person.gather(node, 'Ada', 'Ben')
  const room = await Room.create(ada)
  await room.addMembers(ada, ben)
  await room.say(ada, 'Hello')
  await room.lines(ben)
  await ada.ask(core.startCall, { conversationId: room.communityId, channelId: room.channelId })
  await ada.ask(core.sendTyping, { communityId: room.communityId, channelId: room.channelId })
  // signals arrive in order: that of the call would have come before this one
  await expect.poll(() => ben.events.some((event) => event.startsWith('typing:'))).toBe(true)
  expect(callEvents(ben)).toEqual([])
})
