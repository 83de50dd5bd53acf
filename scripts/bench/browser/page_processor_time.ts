/** The processor time, in seconds, that the browser's process for a page needs for some work. */
import type { Page } from 'playwright-core'

export const pageProcessorTime = async (page: Page, work: () => Promise<unknown>) => {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const used = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'ProcessTime')?.value ?? 0
  }
  const before = await used()
  await work()
  return (await used()) - before
}
