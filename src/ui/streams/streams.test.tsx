/*
 * Checks the stream views against a fake core whose answers the tests change while the screen is
 * open. Two tables cover the pure helpers for live times and columns. The other tests draw the
 * share sheet or the phone layout, press buttons by their data key, and then wait for the page or
 * for the requests that the fake has recorded. Answers that must change later are functions over a
 * local variable, so replacing the variable is enough to simulate an event in the core.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { channel, garden, homeProps, startHome } from '../../../tests/home'
import { connectQuietCore } from '../../../tests/quiet_core'
import { quietVoice } from '../../../tests/quiet_voice'
import { draw, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { formatLiveTime } from '../../l10n/times'
import { layout } from '../../toolkit/layout'
import { HomeScreenState } from '../home/home_screen_state'
import { columnsFor } from './call_view'
import { showShareSheet } from './share_sheet'

// Parts of a second are cut off, not rounded: 59,999 ms is still 0:59. Hours appear only from
// 3,600,000 ms on.
test.each([
  [59_999, '0:59'],
  [3_599_999, '59:59'],
  [3_600_000, '1:00:00'],
  [45_296_000, '12:34:56'],
])('a stream that is live for %i ms shows %s', (milliseconds, shown) => {
  expect(formatLiveTime(milliseconds)).toBe(shown)
})

// The number of tiles limits the columns, so one tile in 900 pixels has one. A width of 100 still
// gives one column, never none.
test.each([
  [1, 900, 1],
  [5, 700, 3],
  [5, 400, 2],
  [2, 100, 1],
])('%i tiles in a width of %i pixels have %i columns', (tiles, width, columns) => {
  expect(columnsFor(tiles, width)).toBe(columns)
})

const bobsStream = (id: number) => make(core.StreamView, { id, userId: 'bob', name: 'Bob', canWatch: true })

/** Joins a call on a phone, in which others share these streams. */
const joinOnPhone = async (streams: () => readonly core.StreamView[]) => {
  // Set before the home screen is drawn, so that it starts in the phone layout.
  layout.width = 390
  const lounge = channel('lounge', { isVoice: true, canConnect: true, canSpeak: true })
  startHome({
    communities: [{ ...garden, channels: [channel('general'), lounge] }],
    answers: {
      ...quietVoice().answers,
      // Asks for the list at each request, so a test can end or replace a stream after joining.
      streamStatus: () => make(core.StreamStatusView, { streams: streams() }),
      cameraState: make(core.CallCameraView, {}),
      streamWatch: 1,
      streamUnwatch: undefined,
    },
  })
  await key('fold-channels').click()
  await key('join-voice-lounge').click()
}

test('the sound of a running stream changes only if another source is picked, and its microphone is that of the call', async () => {
  const { answers, voice } = quietVoice()
  // The running stream has its sound off while the saved choice below says "desktop". This
  // difference shows whether the choice was applied.
  let status = make(core.StreamStatusView, { live: true, sourceId: 'camera', audio: 'off' })
  // the browser's picker is closed without a choice
  let choose = () => {}
  const { fake } = connectQuietCore({
    ...answers,
    voiceSetMuted: ({ muted }) => {
      voice.status = make(core.VoiceStatusView, { inVoice: true, selfMuted: muted })
    },
    streamStatus: () => status,
    streamChoice: make(core.StreamChoiceView, { audio: 'desktop' }),
    streamSoundProgram: 0,
    streamPrograms: [],
    // The wrapper looks up `choose` at each call. Passing `choose` itself would keep the first
    // function, and the later replacement would have no effect.
    streamChangeSource: () => choose(),
    streamSetProgram: undefined,
    streamSetAudio: undefined,
    cameraState: make(core.CallCameraView, {}),
  })
  const home = new HomeScreenState(homeProps)
  home.share.status = status
  home.voice.status = make(core.VoiceStatusView, { inVoice: true })
  draw(null)
  // Not awaited here, because the promise settles only when the sheet is done, after the second
  // attempt below.
  const shared = showShareSheet(home)
  const microphone = key('phone-mic').getByRole('switch')
  await expect.element(microphone).toBeChecked()
  await microphone.click()
  await expect.element(microphone).not.toBeChecked()
  expect(fake.asked('voiceSetMuted')).toEqual([{ muted: true }])

  await key('phone-go-live').click()
  await expect.poll(() => fake.asked('streamChangeSource')).toHaveLength(1)
  // The button is enabled again once the first attempt is over. Without this wait, the next check
  // could pass merely because it ran too early.
  await expect.element(key('phone-go-live')).toBeEnabled()
  expect(fake.asked('streamSetAudio')).toEqual([])
  // This time the picker changes the source from "camera" to "screen", which is what lets the
  // sheet finish and send the sound.
  choose = () => {
    status = { ...status, sourceId: 'screen' }
  }
  await key('phone-go-live').click()
  expect(await shared).toBe(true)
  expect(fake.asked('streamSetAudio')).toEqual([{ audio: 'desktop' }])
})

/** A click for elements that the drawer covers. */
const press = (dataKey: string) =>
  key(dataKey)
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))

test('on a phone a stream is seen above the chat of its call, and watching it closes the drawer', async () => {
  await joinOnPhone(() => [bobsStream(7)])
  await expect.element(key('stream-now-7')).toHaveTextContent("LIVEBob's stream")
  press('stream-now-7')
  await expect.element(key('stream-stage')).toBeInTheDocument()
  // The button for joining is part of the drawer, so its absence shows that the drawer has closed.
  await expect.element(key('join-voice-lounge')).not.toBeInTheDocument()
  await expect.element(page.getByRole('heading', { name: 'lounge' })).toBeVisible()
  // The watched stream is left out of the buttons, as it is already on the stage.
  await expect.element(key('stream-now-7')).not.toBeInTheDocument()
})

test('a notice says that a stream has ended, and it is opened again if it soon comes back with another id', async () => {
  let streams = [bobsStream(7)]
  await joinOnPhone(() => streams)
  await expect.element(key('stream-now-7')).toBeInTheDocument()
  press('stream-now-7')
  await expect.element(key('stream-stage')).toBeInTheDocument()
  // The press above opened id 7. From here on nothing is pressed, so the notice and the return of
  // the stage must follow from the changed list alone.
  streams = []
  await expect.element(page.getByText('That stream has ended.')).toBeInTheDocument()
  await expect.element(key('stream-stage')).not.toBeInTheDocument()
  // Only the id differs; the user is still "bob".
  streams = [bobsStream(8)]
  await expect.element(key('stream-stage')).toBeInTheDocument()
})
