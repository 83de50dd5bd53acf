/** Voice: how much work it is for a window to play many people. */
import { windowSwitches } from '../../host/browser'
import { processTimeOf } from './browser/process_time'
import { serve } from './browser/serve'
import { atMost, measure } from './shared/measure'

const { open, close } = await serve('voice_page', 'hear')

const costOf = async (people: number) => {
  const { page, close } = await open(...windowSwitches)
  const cost = await processTimeOf(page, () => page.evaluate((count) => hear(count), people))
  await close()
  return cost
}

await measure('hearing 8 people, against one', atMost(5), async () => {
  const one = await costOf(1)
  return (await costOf(8)) / one
})
await close()
