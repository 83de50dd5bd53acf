/** The chat as people feel it: opening a long channel, scrolling through it, and what a busy day leaves in memory. */
import { serve } from './browser/serve'

const { open, close } = await serve('chat_page', 'measure')

// without a fixed rate a frame is ready when its work is done
const opening = await open('--disable-frame-rate-limit', '--disable-gpu-vsync')
for (const [loaded, what] of [
  [100, 'switching to a channel of 100,000 messages'],
  [100_000, 'the same with all of them loaded'],
] as const) {
  const { switched, plain } = await opening.page.evaluate((count) => measure.switchChannels(count), loaded)
  console.log(`  ${what}: ${(switched / plain).toFixed(1)} times its visible rows as HTML`)
}
await opening.close()

const scrolling = await open()
const { late, frames } = await scrolling.page.evaluate(() => measure.scroll())
console.log(`  scrolling through 5,000 messages: ${late} of ${frames} frames late`)
await scrolling.close()

const busy = await open('--js-flags=--expose-gc', '--enable-precise-memory-info')
const { before, after } = await busy.page.evaluate(() => measure.arrive(20_000))
console.log(`  memory after 20,000 messages arrived: ${(after / before).toFixed(2)} times the start`)
await busy.close()

await close()
