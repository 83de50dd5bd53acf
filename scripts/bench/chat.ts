/** How fast the chat is: opening a long channel, scrolling through it, and the memory that is used after many messages. */
import { serve } from './browser/serve'
import { atMost, measure } from './shared/measure'

const { open, close } = await serve('chat_page', 'chat')

// without a fixed frame rate, a frame is drawn as soon as it is ready
const opening = await open('--disable-frame-rate-limit', '--disable-gpu-vsync')
// a channel opens with its newest hundred messages, and loads more only when the person scrolls
for (const [loaded, what] of [
  [100, 'switching to a channel of 100,000 messages, against its visible rows as HTML'],
  [100_000, 'the same with all of them loaded'],
] as const) {
  await measure(what, atMost(5), async () => {
    const { switched, plain } = await opening.page.evaluate((count) => chat.switchChannels(count), loaded)
    return [switched / plain, `${switched.toFixed(0)} ms`]
  })
}
await opening.close()

const scrolling = await open()
await measure(
  'frames that come late only because somebody scrolls through 5,000 messages',
  atMost(5, '%'),
  async () => {
    const { scrolled, still } = await scrolling.page.evaluate(() => chat.scroll())
    return [Math.max(0, scrolled - still) * 100, `${(still * 100).toFixed(0)} % come late anyway`]
  },
)
await scrolling.close()

const busy = await open('--js-flags=--expose-gc', '--enable-precise-memory-info')
await measure('memory after 20,000 messages arrived, against the start', atMost(1.2), async () => {
  const { before, after } = await busy.page.evaluate(() => chat.arrive(20_000))
  return after / before
})
await busy.close()

await close()
