/** The studio: whether it composes all pictures of a fast source, and how long it blocks the page. */
import { windowSwitches } from '../../host/browser'
import { serve } from './browser/serve'
import { atLeast, atMost, measure } from './shared/measure'

const { open, close } = await serve('studio_page', 'composeFor')
const { page, close: closeWindow } = await open(...windowSwitches)
const compose = (withStudio: boolean) => page.evaluate((on) => composeFor(on), withStudio)
// the first run is slower than all others
await compose(true)
const [without, withCamera] = [await compose(false), await compose(true)]
await closeWindow()
await close()
await measure(
  'of 60 pictures a second, 1080 lines high, come out with a camera in them',
  atLeast(90, '%'),
  () => withCamera.keptShare * 100,
)
await measure("the page's longest pause, against that without the studio", atMost(3), () => [
  withCamera.pause / without.pause,
  `${withCamera.pause.toFixed(0)} ms`,
])
