/*
 * Runs the calls of the home screen against a fake core: tests post call events on its event
 * stream, press buttons, and then check both what is shown and which signals were sent. Each test
 * that needs the screen first calls `start`, which builds a new home with one direct conversation
 * and returns helpers for that home. The voice state and the fake's answers can be changed while a
 * test runs, which is how people join, leave or close their window. Since the screen reacts
 * asynchronously, most expectations wait or poll; checks that nothing was sent come after a
 * visible change.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { channel, startHome } from '../../../tests/home'
import { quietVoice } from '../../../tests/quiet_voice'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { parseCallEvent } from './call_event'

/**
 * Calls need both channels: people talk in `talk`, the voice channel, while the message about a
 * missed call goes to `words`.
 */
const conversation = make(core.CommunityView, {
  communityId: 'chat',
  name: 'Bob',
  kind: 'direct',
  userIds: ['bob'],
  channels: [channel('words', { canSend: true }), channel('talk', { isVoice: true })],
})

/**
 * `people` are in the voice room from the beginning. With nobody given, there is no room at all,
 * so the call button starts a new call instead of joining one.
 */
const start = (people: readonly core.VoicePersonView[] = []) => {
  const { answers, voice } = quietVoice()
  const home = startHome({
    communities: [conversation],
    answers: {
      ...answers,
      callReadiness: 'ready',
      startCall: 'mine',
      callAnswer: undefined,
      postText: undefined,
      ringStart: undefined,
      findLink: undefined,
      sendTyping: undefined,
      ringDurationMs: 30_000,
      voiceRooms: people.length > 0 ? [{ channelId: 'talk', people }] : [],
    },
  })
  const { fake } = home
  // Builds the text that `parseCallEvent` splits, for example `call:ring:chat:talk:first:bob:0`,
  // where `call:` is the event's topic. With `self` 1 the event counts as the user's own, although
  // the person's id is still `bob`.
  const post = (what: string, call: string, self = 0) =>
    fake.post('eventStream', `call:${what}:chat:talk:${call}:bob:${self}`)
  // Lists the answers sent for one call, in the order of sending. Empty arrays disappear in
  // `flatMap`, so signals for other calls leave no gaps, and `[]` means that nothing was sent.
  const answersTo = (call: string) =>
    fake.asked('callAnswer').flatMap((args) => {
      const { callId, answer } = args as { callId: string; answer: string }
      return callId === call ? answer : []
    })
  return { fake, post, answersTo, voice }
}

test('only one call rings at a time, until it is answered here or on another device', async () => {
  const { post, answersTo, fake } = start()
  await expect.element(key('start-call')).toBeEnabled()
  // A ring from the user's own device must not show a card. If it did, the next ring would be
  // answered with `busy`.
  post('ring', 'own', 1)
  post('ring', 'first')
  await expect.element(key('incoming-call')).toHaveTextContent('Bob')
  post('ring', 'second')
  await expect.poll(() => answersTo('second')).toEqual(['busy'])
  // This call was refused and isn't the one ringing, so its cancellation must leave the card for
  // `first` alone.
  post('cancel', 'second')
  // in a group, only the caller can cancel the call
  fake.post('eventStream', 'call:cancel:chat:talk:first:eve:0')
  await expect.element(key('incoming-call')).toHaveTextContent('Bob')
  // Accepted by the user on another device: the card closes here, but this device must not join
  // the voice channel.
  post('accept', 'first', 1)
  await expect.element(key('incoming-call')).not.toBeInTheDocument()
  expect(fake.asked('voiceJoin')).toEqual([])
  post('ring', 'third')
  await expect.element(key('incoming-call')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => answersTo('third')).toEqual(['decline'])
  post('ring', 'fourth')
  await key('call-accept').click()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  expect(answersTo('fourth')).toEqual(['accept'])
})

test('an incoming call doesn’t interrupt a person who is typing', async () => {
  const { post, answersTo } = start()
  const field = key('composer')
  await field.click()
  await userEvent.keyboard('Wait')
  post('ring', 'call')
  await expect.element(key('incoming-call')).toBeVisible()
  await userEvent.keyboard(' a moment')
  await expect.element(field).toHaveValue('Wait a moment')
  // after the person has stopped typing, the card gets the focus; keys that were meant for the text field don't answer
  await expect.element(key('incoming-call')).toHaveFocus()
  // Space and Enter would press a focused button. The focus is on the card itself, so they do
  // nothing.
  await userEvent.keyboard(' {Enter}')
  await expect.element(key('incoming-call')).toBeVisible()
  expect(answersTo('call')).toEqual([])
  await key('call-decline').click()
})

test('the caller is told the answer; a missed call leaves a message in the conversation', async () => {
  const { post, answersTo, fake } = start()
  await key('start-call').click()
  await expect.element(key('calling-bar')).toHaveTextContent('Calling Bob…')
  // if both call each other at the same time, they are in the same call
  post('ring', 'theirs')
  await expect.poll(() => answersTo('theirs')).toEqual(['accept'])
  // The refusal ends the ringing with a `cancel` signal but posts no message, because the call
  // wasn't missed.
  post('busy', 'mine')
  await expect.element(page.getByText('Bob is in another call.')).toBeVisible()
  expect(answersTo('mine')).toEqual(['cancel'])
  expect(fake.asked('postText')).toEqual([])

  await key('start-call').click()
  await expect.element(key('calling-bar')).toBeVisible()
  // Hanging up while the call still rings counts as a missed call, so this time a message is
  // posted to the text channel.
  await key('voice-leave').click()
  await expect.poll(() => fake.asked('postText')).toMatchObject([{ channelId: 'words', callId: 'mine' }])
  // The fake gives both calls the id `mine`, so the list holds one `cancel` from the refused call
  // and one from this one.
  expect(answersTo('mine')).toEqual(['cancel', 'cancel'])
})

test('joining a call that others are in doesn’t ring', async () => {
  const bob = make(core.VoicePersonView, { userId: 'bob', name: 'Bob' })
  const goingOn = start([bob])
  await expect.element(key('ongoing-call')).toHaveTextContent('Bob')
  await key('ongoing-call-join').click()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  await expect.element(key('ongoing-call')).not.toBeInTheDocument()
  expect(goingOn.fake.asked('startCall')).toEqual([])
})

test('a call counts as answered when somebody joins it without pressing the button', async () => {
  const { voice, answersTo } = start()
  await key('start-call').click()
  await expect.element(key('calling-bar')).toBeVisible()
  // Bob appears in the voice status without any `accept` event. That alone has to end the ringing,
  // and no `cancel` may go out for a call that was answered.
  voice.status = { ...voice.status, people: [make(core.VoicePersonView, { userId: 'bob', name: 'Bob' })] }
  await expect.element(key('calling-bar')).not.toBeInTheDocument()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  expect(answersTo('mine')).toEqual([])
  // if Bob leaves, the person is told that they are alone
  voice.status = { ...voice.status, people: [make(core.VoicePersonView, { userId: 'me', isSelf: true })] }
  await expect.element(key('voice-state')).toHaveTextContent('Nobody else is here')
})

test('if two people call each other at the same time, their call doesn’t end when the ringing would', async () => {
  const { fake, voice } = start()
  const ringMs = 300
  Object.assign(fake.answers, {
    ringDurationMs: ringMs,
    // Bob has joined before the person's own call starts to ring
    startCall: async () => {
      voice.status = { ...voice.status, people: [make(core.VoicePersonView, { userId: 'bob', name: 'Bob' })] }
      // Counted after Bob was added, so the wait covers at least two later status requests: with 3
      // so far, it lasts until there are 5. Only then does the call get its id.
      const requests = fake.asked('voiceStatus').length
      await expect.poll(() => fake.asked('voiceStatus').length).toBeGreaterThan(requests + 1)
      return 'mine'
    },
  })
  await key('start-call').click()
  // The duration is asked for when the timeout is set up, so the wait below starts from there. At
  // 600 ms it is twice as long as the ringing, and a timeout that wasn't cancelled would have left
  // the voice channel by then.
  await expect.poll(() => fake.asked('ringDurationMs')).toHaveLength(1)
  await new Promise((resolve) => setTimeout(resolve, 2 * ringMs))
  expect(fake.asked('voiceLeave')).toEqual([])
})

test('a call stops ringing when the caller’s window is closed', async () => {
  // Bob has to be in the room first, because the ringing stops when the room changes from occupied
  // to empty.
  const { fake, post } = start([make(core.VoicePersonView, { userId: 'bob', name: 'Bob' })])
  await expect.element(key('ongoing-call')).toBeVisible()
  post('ring', 'call')
  await expect.element(key('incoming-call')).toBeVisible()
  Object.assign(fake.answers, { voiceRooms: [] })
  fake.post('eventStream', 'voice:chat')
  await expect.element(key('incoming-call')).not.toBeInTheDocument()
})

// Exactly six parts are valid: the first text has five and the second has seven.
test.each(['ring:chat:talk:one:bob', 'ring:chat:talk:one:bob:0:more'])('%s isn’t a valid call event', (text) => {
  expect(parseCallEvent(text)).toBeUndefined()
})
