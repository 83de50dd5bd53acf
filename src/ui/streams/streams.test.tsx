import { expect, test } from 'vitest'
import { channel, garden, startHome } from '../../../tests/home'
import { quietVoice } from '../../../tests/quiet_voice'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { layout } from '../../toolkit/layout'
import { columnsFor } from './call_view'
import { formatLiveTime } from './live_time'

test.each([
  [59_999, '0:59'],
  [3_599_999, '59:59'],
  [3_600_000, '1:00:00'],
  [45_296_000, '12:34:56'],
])('a stream that is live for %i ms shows %s', (milliseconds, shown) => {
  expect(formatLiveTime(milliseconds)).toBe(shown)
})

test.each([
  [1, 900, 1],
  [5, 700, 3],
  [5, 400, 2],
  [2, 100, 1],
])('%i pictures in %i pixels stand in %i columns', (tiles, width, columns) => {
  expect(columnsFor(tiles, width)).toBe(columns)
})

test('on a phone a stream is seen beside the chat, and watching it closes the drawer', async () => {
  layout.width = 390
  const stream = make(core.StreamView, { id: 7, userId: 'bob', name: 'Bob', canWatch: true })
  const lounge = channel('lounge', { isVoice: true, canConnect: true, canSpeak: true })
  startHome({
    communities: [{ ...garden, channels: [channel('general'), lounge] }],
    answers: {
      ...quietVoice().answers,
      streamStatus: make(core.StreamStatusView, { streams: [stream] }),
      cameraState: make(core.CallCameraView, {}),
      streamWatch: 1,
      streamUnwatch: undefined,
    },
  })
  await key('fold-channels').click()
  await key('join-voice-lounge').click()
  await expect.element(key('stream-now-7')).toHaveTextContent("LIVEBob's screen")
  // the drawer lies above it
  key('stream-now-7')
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await expect.element(key('stream-stage')).toBeInTheDocument()
  await expect.element(key('join-voice-lounge')).not.toBeInTheDocument()
  await expect.element(key('stream-now-7')).not.toBeInTheDocument()
})
