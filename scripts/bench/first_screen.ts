/** How long the first screen takes to load, compared with an empty page, and how much is loaded for it. */
import { TestPeople } from '../../tests/people'
import { atMost, measure, median, printStep } from './shared/measure'

const rounds = 5
printStep('starting the program')
const people = await TestPeople.start()
const newcomer = people.person('Newcomer')
await newcomer.open()
const address = newcomer.address

/** Loads an address several times, without a cache. Returns the median time until the element is there, and the loaded bytes. */
const load = async (url: string, selector: string) => {
  const times: number[] = []
  let bytes = 0
  for (let i = 0; i < rounds; i++) {
    printStep(`loading ${selector}`)
    const context = await people.browser.newContext()
    const page = await context.newPage()
    bytes = 0
    page.on('response', async (response) => {
      bytes += (await response.body().catch(() => '')).length
    })
    const start = performance.now()
    await page.goto(url)
    await page.locator(selector).first().waitFor()
    times.push(performance.now() - start)
    await context.close()
  }
  return { time: median(times), bytes }
}

let loaded = 0
await measure('the first screen, against an empty page', atMost(12), async () => {
  const empty = await load('data:text/html,<p>empty</p>', 'p')
  const { time, bytes } = await load(address, '[data-key="onboarding-go"]')
  loaded = bytes / 1024
  return [time / empty.time, `${time.toFixed(0)} ms`]
})
await measure('loaded for it', atMost(1500, 'KiB'), () => loaded)
await people.end()
