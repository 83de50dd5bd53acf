/*
 * Checks what remains once a call is over, in the page of a person who left and on the screen of a
 * person who was called. The first test counts audio objects through the browser's developer
 * protocol, the second closes the caller's window in the middle of the ringing.
 */
import { expect, test } from 'vitest'
import { TestPeople, withCoreAccess } from './people'

/**
 * These Chromium switches accept the microphone prompt without a click and supply an artificial
 * device, so calls work on a machine without one.
 */
const people = await TestPeople.start('--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream')

test('a finished call leaves no audio nodes in the page', async () => {
  const ada = people.person('Ada', withCoreAccess)
  await ada.open()
  await ada.createAccount()
  await ada.createCommunity('Engine')
  const channelId = await ada.createVoiceChannel()

  const devtools = await ada.page.context().newCDPSession(ada.page)
  await devtools.send('Performance.enable')
  const audioNodes = async () => {
    // Audio nodes that nothing refers to are still counted until they are collected, so without
    // this the number could stay above 0 after a proper clean-up.
    await devtools.send('HeapProfiler.collectGarbage')
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'AudioHandlers')?.value
  }
  for (let i = 0; i < 2; i++) {
    await ada.key(`join-voice-${channelId}`).click()
    // Proves that the metric does rise during a call; otherwise the 0 at the end would mean
    // nothing.
    await expect.poll(audioNodes).toBeGreaterThan(0)
    await ada.key('voice-leave').click()
    await ada.key('voice-leave').waitFor({ state: 'detached' })
  }
  await expect.poll(audioNodes).toBe(0)
  expect(ada.faults).toEqual([])
})

test('a caller who closes the window while it rings leaves a missed call', async () => {
  const ada = people.person('Ada the caller')
  const ben = people.person('Ben')
  await Promise.all([ada.open(), ben.open()])
  await Promise.all([ada.createAccount(), ben.createAccount()])
  await ben.join(await ada.createCommunity('Engine'))
  await ada.talkWith(ben)
  await ada.key('start-call').click()
  await ben.key('incoming-call').waitFor()
  // The caller never hangs up, so the end of the call has to be noticed without a click from her.
  await ada.page.close()
  await ben.key('missed-call').waitFor()
  await ben.key('incoming-call').waitFor({ state: 'detached' })
})
