/** Voice: how much work it is for a window to play many people. */
import { windowSwitches } from '../../host/browser'
import { pageProcessorTime } from './browser/page_processor_time'
import { serve } from './browser/serve'
import { atMost, measure } from './shared/measure'

const { open, close } = await serve('voice_page', 'playVoices')

/**
 * Opens a page for this one measurement and closes it afterwards, so the run with eight voices
 * doesn't inherit work from the run with one.
 */
const costOfPlaying = async (people: number) => {
  const { page, close } = await open(...windowSwitches)
  const cost = await pageProcessorTime(page, () => page.evaluate((count) => playVoices(count), people))
  await close()
  return cost
}

// The result is a ratio: 2 seconds for one voice and 9 for eight would give 4.5.
await measure('playing the voices of 8 people, against one', atMost(5), async () => {
  const one = await costOfPlaying(1)
  return (await costOfPlaying(8)) / one
})
await close()
