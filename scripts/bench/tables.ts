/** Free tables: how much work it is to drag one piece among many. */
import { serve } from './browser/serve'
import { atMost, measure } from './shared/measure'

const { open, close } = await serve('table_page', 'showTable')
const frames = 240

/** How many seconds the page works while one of its pieces is dragged over the table for four seconds. */
const costOfDragging = async (pieces: number) => {
  const { page, close } = await open()
  await page.evaluate((count) => showTable(count), pieces)
  const firstPiece = page.locator('[data-key="obj-1000"]')
  const { x = 0, y = 0 } = (await firstPiece.boundingBox()) ?? {}
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const workedSeconds = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0
  }
  await page.mouse.move(x + 10, y + 10)
  await page.mouse.down()
  const before = await workedSeconds()
  for (let frame = 0; frame < frames; frame++) {
    await page.mouse.move(x + 10 + 2 * frame, y + 10 + frame)
    await page.waitForTimeout(1000 / 60)
  }
  const worked = (await workedSeconds()) - before
  await close()
  return worked
}

await measure('dragging one of 300 pieces, against one of 3', atMost(1.5), async () => {
  const few = await costOfDragging(3)
  return (await costOfDragging(300)) / few
})
await close()
