/** How long the first screen takes against an empty page, and what is loaded for it. */
import { People } from '../../tests/people'

const rounds = 9
const people = await People.gather()
const newcomer = people.person('Newcomer')
await newcomer.open()
const address = newcomer.address

/** The middle of several loads, each in a fresh window. */
const load = async (url: string, shown: string) => {
  const times: number[] = []
  let bytes = 0
  for (let i = 0; i < rounds; i++) {
    const context = await people.browser.newContext()
    const page = await context.newPage()
    bytes = 0
    page.on('response', async (response) => {
      bytes += (await response.body().catch(() => '')).length
    })
    const start = performance.now()
    await page.goto(url)
    await page.locator(shown).first().waitFor()
    times.push(performance.now() - start)
    await context.close()
  }
  return { time: times.sort((a, b) => a - b)[Math.floor(rounds / 2)] ?? 0, bytes }
}

const empty = await load('data:text/html,<p>empty</p>', 'p')
const first = await load(address, '[data-key="onboarding-go"]')
console.log(`  first screen: ${(first.time / empty.time).toFixed(1)} times an empty page`)
console.log(`  loaded for it: ${Math.round(first.bytes / 1024)} KiB`)
await people.leave()
