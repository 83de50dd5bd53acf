/** The studio: whether it keeps up with a fast picture, and what the rest of the page notices of it. */
import { windowSwitches } from '../../host/browser'
import { serve } from './browser/serve'

const { open, close } = await serve('studio_page', 'composeFor')
const { page, close: closeWindow } = await open(...windowSwitches)
const measure = (withStudio: boolean) => page.evaluate((on) => composeFor(on, 5000), withStudio)
await measure(true)
const [without, within] = [await measure(false), await measure(true)]
await closeWindow()
await close()
console.log(
  `  of 60 pictures a second, 1080 lines high, ${Math.round(within.kept * 100)} % come out with a camera in them`,
)
console.log(`  the page's longest pause: ${(within.pause / without.pause).toFixed(1)} times that without the studio`)
