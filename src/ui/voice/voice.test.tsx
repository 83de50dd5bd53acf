/*
 * Runs the home screen in a browser against a fake core and checks what people see of their voice
 * connection: notices, confirmations, reasons for not being heard, muting and push-to-talk. A test
 * plays the core by assigning voice.status and by passing answers to start. The results are read
 * from the page and from the requests that the fake has recorded. Recorded requests are read
 * without waiting, so those checks stand after a step that the test has waited for, or inside
 * expect.poll.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { channel, garden, startHome } from '../../../tests/home'
import { quietVoice } from '../../../tests/quiet_voice'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import type { Answers } from '../../core_bridge/fake_core'
import { make } from '../../core_bridge/wire'
import { showDialog } from '../../toolkit/launchers'

/**
 * Allows joining and talking unless a test says otherwise, because the given fields are spread
 * last.
 */
const voiceChannel = (name: string, fields: Partial<core.ChannelView> = {}) =>
  channel(name, { isVoice: true, canConnect: true, canSpeak: true, ...fields })

/**
 * The channels shed and pond allow everything, office can't be joined, and in hall one can listen
 * but not talk. The tests rely on these differences.
 */
const community = {
  ...garden,
  channels: [
    channel('general'),
    voiceChannel('shed'),
    voiceChannel('pond'),
    voiceChannel('office', { canConnect: false }),
    voiceChannel('hall', { canSpeak: false }),
  ],
}

/**
 * An answer given by a test replaces the one of the same name from quietVoice, because it is
 * spread later.
 */
const start = (settings?: Partial<core.VoiceSettingsView>, answers?: Answers) => {
  const quiet = quietVoice(settings)
  const home = startHome({ communities: [community], answers: { ...quiet.answers, ...answers } })
  return { ...home, ...quiet }
}

/**
 * A status replaces the former one as a whole, so the place has to be given again each time. For a
 * move, channelId stays at shed and movedChannelId names the destination.
 */
const statusInShed = (fields: Partial<core.VoiceStatusView>) =>
  make(core.VoiceStatusView, { inVoice: true, communityId: 'garden', channelId: 'shed', ...fields })

test.each([
  ['a lost connection', { endReason: 'The voice connection was lost.' }, 'Voice disconnected: '],
  ['a moderator', { endReason: 'removed', moderatorName: 'Bob' }, 'Bob disconnected you from voice'],
  [
    'a move to a channel that they may not join',
    { movedChannelId: 'office', moderatorName: 'Bob' },
    'Bob moved you to office',
  ],
])('a person who was disconnected by %s sees a notice until they close it', async (_by, status, text) => {
  const { voice, fake } = start()
  await key('join-voice-shed').click()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  // Has to wait until the connection is shown, because the notice is about losing a connection
  // that existed.
  voice.status = statusInShed(status)
  await expect.element(key('voice-notice')).toHaveTextContent(text)
  await expect.element(key('voice-bar')).not.toBeInTheDocument()
  // The core reported the end itself, yet the UI still asks it to leave, and does so exactly once.
  expect(fake.asked('voiceLeave')).toHaveLength(1)
  await key('voice-notice-close').click()
  await expect.element(key('voice-notice')).not.toBeInTheDocument()
})

test('a move by a moderator needs no confirmation; changing the channel oneself does', async () => {
  // With confirmSwitch on, a move that was treated like the person's own switch would open the
  // dialog, and the place would not become pond.
  const { voice, fake } = start({ confirmSwitch: true })
  await key('join-voice-shed').click()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  voice.status = statusInShed({ movedChannelId: 'pond', moderatorName: 'Bob' })
  await expect.element(key('voice-notice')).toHaveTextContent('Bob moved you to pond')
  await expect.element(key('voice-place')).toHaveTextContent('pond · Gardeners')
  await key('join-voice-shed').click()
  await expect.element(page.getByText('Switch voice channel?')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(key('voice-place')).toHaveTextContent('pond · Gardeners')
  // One join is the click on shed, the other follows the move to pond. The switch that was
  // cancelled with Escape adds none.
  expect(fake.asked('voiceJoin')).toHaveLength(2)
})

test('a person who shares their screen is asked before changing the channel', async () => {
  const { fake } = start(
    {},
    { streamStatus: make(core.StreamStatusView, { live: true }), cameraState: make(core.CallCameraView, {}) },
  )
  await key('join-voice-shed').click()
  // The strip proves that the UI knows of the stream. Clicking pond earlier could miss the
  // question.
  await expect.element(key('stream-live-strip')).toBeVisible()
  await key('join-voice-pond').click()
  await expect.element(page.getByText('your stream will end')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(key('voice-place')).toHaveTextContent('shed · Gardeners')
  expect(fake.asked('voiceJoin')).toHaveLength(1)
})

// In shed talking is allowed, so the reason has to come from the status. In hall the status adds
// nothing, and the reason comes from canSpeak being false.
test.each([
  ['shed', { serverMuted: true }, 'Muted by a moderator'],
  ['shed', { afk: true }, 'Nobody can talk in the AFK channel'],
  ['hall', {}, 'You can listen here, but not talk.'],
])('a person who shares sound in the %s but can’t be heard is told why: %o', async (channelId, status, text) => {
  const live = make(core.StreamStatusView, { live: true, audio: 'desktop' })
  const { voice } = start({}, { streamStatus: live, cameraState: make(core.CallCameraView, {}) })
  await key(`join-voice-${channelId}`).click()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  voice.status = make(core.VoiceStatusView, { inVoice: true, communityId: 'garden', channelId, ...status })
  await expect.element(key('stream-live-strip')).toHaveTextContent(text)
})

test('a person who leaves while the core is still joining stays out', async () => {
  // Does nothing until the core is asked to join. Then it is replaced by the function that
  // resolves that request, so the test decides when joining ends.
  let finishJoining = () => {}
  const voiceJoin = () =>
    new Promise<undefined>((resolve) => {
      finishJoining = () => resolve(undefined)
    })
  const { fake } = start({}, { voiceJoin })
  await key('join-voice-shed').click()
  await expect.element(key('voice-state')).toHaveTextContent('Connecting')
  await key('voice-leave').click()
  await expect.element(key('voice-bar')).not.toBeInTheDocument()
  // Counted just before joining ends, so that the check below doesn't depend on whether leaving
  // early has already sent a request.
  const leavesBefore = fake.asked('voiceLeave').length
  finishJoining()
  // The join that finishes late has to be undone by one more leave, or the core would stay in a
  // channel that the UI no longer shows.
  await expect.poll(() => fake.asked('voiceLeave').length).toBe(leavesBefore + 1)
  await expect.element(key('voice-bar')).not.toBeInTheDocument()
})

test('muting the microphone is shown immediately, also while connecting', async () => {
  const { voice } = start(
    {},
    {
      // Never resolves, which keeps the UI connecting for the whole test.
      voiceJoin: () => new Promise(() => {}),
      voiceSetMuted: ({ muted }) => {
        voice.status = make(core.VoiceStatusView, { selfMuted: muted })
      },
    },
  )
  await key('join-voice-shed').click()
  await key('voice-mute').click()
  await expect.element(key('voice-mute')).toHaveAccessibleName('Unmute')
  await expect.element(key('voice-state')).toHaveTextContent('Connecting')
  await key('voice-mute').click()
  await expect.element(key('voice-mute')).toHaveAccessibleName('Mute')
})

test('a page that covers everything shows the call, and a button to mute', async () => {
  const { fake } = start({}, { voiceSetMuted: undefined })
  await key('join-voice-shed').click()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  // Hides the imported page within this test: here it is the promise for the dialog's result. It
  // resolves once the click on the place closes the dialog.
  const page = showDialog(() => 'a page', { full: true })
  await expect.element(key('voice-line')).toHaveTextContent('shed · Gardeners')
  // Searched within the line, because the bar behind the dialog has a button with the same key.
  await key('voice-line').getByTestId('voice-mute').click()
  expect(fake.asked('voiceSetMuted')).toEqual([{ muted: true }])
  await key('voice-line').getByTestId('voice-place').click()
  expect(await page).toBeUndefined()
})

test('the push-to-talk button is lit while it or the key is held', async () => {
  // Stands for the core's push-to-talk state. The button changes it through voicePushToTalk, and
  // the meter reports it back. Setting it directly acts like the key, which the button notices at
  // its next reading of the meter.
  let isHeld = false
  const { voice } = start(
    {},
    {
      voicePushToTalk: ({ pressed }) => {
        isHeld = pressed
      },
      voiceMeter: () => make(core.VoiceMeterView, { voiceDetected: isHeld }),
    },
  )
  await key('join-voice-shed').click()
  await expect.element(key('voice-state')).toHaveTextContent('Voice connected')
  // The button is only rendered while the status has push-to-talk on and the person isn't muted.
  voice.status = { ...voice.status, pushToTalk: true }
  const pad = page.getByRole('button', { name: 'Hold to talk' })
  await expect.element(pad).toHaveAttribute('aria-pressed', 'false')
  isHeld = true
  await expect.element(pad).toHaveAttribute('aria-pressed', 'true')
  isHeld = false
  pad.element().focus()
  // The > keeps the space bar down, so no keyup follows and the blur below is what ends the
  // talking.
  await userEvent.keyboard('{ >}')
  await expect.poll(() => isHeld).toBe(true)
  // without the focus, a key that is released in another window isn't reported, so the button is released now
  pad.element().blur()
  await expect.element(pad).toHaveAttribute('aria-pressed', 'false')
  expect(isHeld).toBe(false)
})
