/*
 * Checks recording and playing of voice messages against a fake core, whose answers decide what
 * the recorder's polling and the player's ticks get to see. The first tests drive a VoiceRecorder
 * directly; the later ones start the home screen or a chat and work through its buttons and keys.
 * What counts as proof is mostly the list of requests that the fake core was asked, which grows
 * during a test. The microphone is replaced on the browser's own navigator object before a
 * recording begins.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { line, startChat } from '../../../tests/chat'
import { channel, garden, startHome } from '../../../tests/home'
import { connectQuietCore } from '../../../tests/quiet_core'
import { quietVoice } from '../../../tests/quiet_voice'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { lifeCycle } from '../../platform/life_cycle'
import { dismissLayers, showDialog } from '../../toolkit/launchers'
import { VoiceRecorder } from './voice_recorder'

const recording = { audio: new Uint8Array([1, 2]), durationMs: 1000, levels: new Uint8Array([9]) }

/**
 * The status stays active, with neither "done" nor an error set here, so polling doesn't end the
 * recording by itself and each test decides how it ends. Recordings that the recorder hands over
 * are collected in "sent".
 */
const createRecorder = async () => {
  const { fake } = connectQuietCore({
    voiceRecordStart: undefined,
    voiceRecordStatus: make(core.VoiceRecordingStatusView, { active: true }),
    voiceRecordStop: recording,
    voiceRecordCancel: undefined,
  })
  navigator.mediaDevices.getUserMedia = async () => new MediaStream()
  const sent: core.VoiceRecordingView[] = []
  return { fake, sent, recorder: new VoiceRecorder((recording) => sent.push(recording)) }
}

// Both limits are exclusive, and cancelling is checked before locking. So 111 aside cancels
// although 90 up would lock, 110 aside with 81 up locks, and 110 with 80 does neither. Positive
// distances are cut to 0 and leave the recording held.
test.each([
  ['aside', { x: -111, y: -90 }, 'idle'],
  ['nearly aside, and up', { x: -110, y: -81 }, 'locked'],
  ['not far enough', { x: -110, y: -80 }, 'held'],
  ['back and down', { x: 300, y: 300 }, 'held'],
])('a finger that slides %s', async (_where, slid, mode) => {
  const { recorder } = await createRecorder()
  await recorder.begin('held', { byTouch: true })
  recorder.drag(slid)
  expect(recorder.mode).toBe(mode)
  recorder.dispose()
})

test('a press that ends before the microphone is open sends nothing; a click records without holding', async () => {
  const { recorder, fake, sent } = await createRecorder()
  // Not awaited on purpose: begin marks itself as starting before its first await, so the release
  // on the next line comes while the microphone is still being opened and is remembered until
  // then.
  const beginning = recorder.begin('held', { byTouch: true })
  recorder.release({ isClick: false })
  await beginning
  // The core had already started when the early release was looked at, so it has to be told once
  // to cancel.
  expect([recorder.mode, fake.asked('voiceRecordCancel').length, recorder.hint]).toEqual(['idle', 1, 'Hold to record'])
  const clicked = recorder.begin('held')
  recorder.release({ isClick: true })
  await clicked
  // The press began as "held", but the click that was remembered during the start turns it into
  // "locked".
  expect(recorder.mode).toBe('locked')
  await recorder.finish()
  expect(sent).toHaveLength(1)
  recorder.dispose()
})

test('a recording ends with Escape from anywhere, and when the window is hidden or the person joins a call', async () => {
  navigator.mediaDevices.getUserMedia = async () => new MediaStream()
  const { answers } = quietVoice()
  const lounge = channel('lounge', { isVoice: true, canConnect: true, canSpeak: true })
  const status = make(core.VoiceRecordingStatusView, { active: true })
  const { fake } = startHome({
    communities: [{ ...garden, channels: [channel('general', { canSend: true, canAttach: true }), lounge] }],
    answers: { ...answers, voiceRecordStart: undefined, voiceRecordCancel: undefined, voiceRecordStatus: status },
  })
  // One round of the loop for each way to end a recording: a key, a hidden window, and joining a
  // call.
  const ends = [
    () => userEvent.keyboard('{Escape}'),
    () => {
      lifeCycle.state = 'paused'
    },
    () => key('join-voice-lounge').click(),
  ]
  for (const [i, end] of ends.entries()) {
    await key('voice-mic').click()
    // The delete button shows that the recording is running; ending it sooner would test the start
    // instead.
    await expect.element(key('voice-delete')).toBeVisible()
    ;(document.activeElement as HTMLElement).blur()
    await end()
    // The list of requests isn't emptied between rounds, so the count is 1, 2 and then 3.
    await expect.poll(() => fake.asked('voiceRecordCancel').length).toBe(i + 1)
    await expect.element(key('voice-delete')).not.toBeInTheDocument()
    // Undoes the "paused" of the second round, so that the next one begins with a visible window.
    lifeCycle.state = 'resumed'
  }
  // Stopping is what yields a recording to send, so no such request means that all three were
  // thrown away.
  expect(fake.asked('voiceRecordStop')).toEqual([])
})

test('a recording is visible on pages without a text field too', async () => {
  navigator.mediaDevices.getUserMedia = async () => new MediaStream()
  const status = make(core.VoiceRecordingStatusView, { active: true })
  const { fake } = startHome({
    communities: [{ ...garden, channels: [channel('general', { canSend: true, canAttach: true })] }],
    answers: { voiceRecordStart: undefined, voiceRecordCancel: undefined, voiceRecordStatus: status, friends: [] },
  })
  await key('voice-mic').click()
  await expect.element(key('voice-recording')).toBeVisible()
  await expect.element(key('recording-strip')).not.toBeInTheDocument()
  // The full dialog covers the page with the text field, so the strip has to take over the
  // controls until the dialog is dismissed.
  showDialog(() => 'a page such as the settings', { full: true })
  await expect.element(key('recording-strip')).toBeVisible()
  dismissLayers()
  await expect.element(key('recording-strip')).not.toBeInTheDocument()
  await key('direct-home').click()
  await key('friends-entry').click()
  // Looks for the delete button inside the strip, to prove that the recording can be cancelled
  // from there.
  await key('recording-strip').getByTestId('voice-delete').click()
  await expect.element(key('recording-strip')).not.toBeInTheDocument()
  expect(fake.asked('voiceRecordCancel')).toHaveLength(1)
})

test('the next voice message of the same person is played automatically, at the chosen speed', async () => {
  const voice = { durationMs: 20_000, levels: new Uint8Array([10, 200]) }
  const voiceMessages = ['m1', 'm2'].map((id, i) => line(id, i, { text: '', voice }))
  // Shared between the fake answers and the test: voicePlay fills it, each tick of the player
  // reads it, and the test changes it to let a message end.
  let status: core.VoicePlayView | undefined
  const { fake } = startChat([...voiceMessages, line('m3', 5)], {
    voicePlay: ({ communityId, channelId, messageId, speed }) => {
      const clipKey = `${communityId}/${channelId}/${messageId}`
      status = make(core.VoicePlayView, { clipKey, playing: true, durationMs: 20_000, speed })
    },
    voicePlayStatus: () => status,
    voicePlayStop: () => {
      status = undefined
    },
    voicePlaySpeed: undefined,
    voicePlaySeek: undefined,
  })
  await key('voice-play').first().click()
  await expect.element(key('voice-speed')).toBeVisible()
  await expect.element(key('voice-play').first()).toHaveFocus()
  await key('voice-speed').click()
  await userEvent.keyboard('{ArrowRight}')
  // The arrow key reaches the card from the button that has the focus inside it. Playback stands
  // at 0, so one step asks for 0 + 5000.
  expect(fake.asked('voicePlaySeek')).toEqual([{ positionMs: 5000 }])
  // The next tick sees "ended", stops the core and asks for the message to play after m1.
  if (status) status = { ...status, playing: false, ended: true }
  const played = () => fake.asked('voicePlay').map((args) => args as { messageId: string; speed: number })
  // The click on the speed button went from 1 to 1.5. The fake status of m1 keeps its old speed,
  // so the 1.5 of m2 comes from the choice that the player remembers.
  await expect.poll(played).toMatchObject([
    { messageId: 'm1', speed: 1 },
    { messageId: 'm2', speed: 1.5 },
  ])
  // After m2 comes m3, which has no voice, so playing stops and there is no third request.
  if (status) status = { ...status, playing: false, ended: true }
  await expect.element(key('voice-speed')).not.toBeInTheDocument()
  expect(played()).toHaveLength(2)
})
