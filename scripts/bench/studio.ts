/** The studio: whether it composes all pictures of a fast source, and how long it blocks the page. */
import { windowSwitches } from '../../host/browser'
import { serve } from './browser/serve'
import { atLeast, atMost, measure } from './shared/measure'

const { open, close } = await serve('studio_page', 'measureStudio')
const { page, close: closeWindow } = await open(...windowSwitches)
const run = (withStudio: boolean) => page.evaluate((on) => measureStudio(on), withStudio)
// the first run is slower than all others
await run(true)
const [withoutStudio, withStudio] = [await run(false), await run(true)]
await closeWindow()
await close()
await measure(
  'the share of pictures that the studio keeps, for 1080 lines at 60 a second',
  atLeast(90, '%'),
  () => withStudio.keptShare * 100,
)
await measure("the page's longest pause, against that without the studio", atMost(3), () => [
  withStudio.pause / withoutStudio.pause,
  `${withStudio.pause.toFixed(0)} ms`,
])
