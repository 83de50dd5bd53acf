/** The chat as people feel it: opening a long channel, scrolling through it, and what a busy day leaves in memory. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { chromium } from 'playwright-core'
import { build, type InlineConfig, preview } from 'vite'
import { findBrowser } from '../../host/browser'

const outDir = mkdtempSync(join(tmpdir(), 'velwyn-bench-'))
// whoever runs this may have chosen the libraries' slow, checking form
process.env.NODE_ENV = 'production'
const site: InlineConfig = {
  configFile: false,
  logLevel: 'error',
  root: join(import.meta.dirname, 'chat_page'),
  plugins: [react()],
  build: { outDir, emptyOutDir: true, target: 'chrome120' },
}
await build(site)
const server = await preview({ ...site, preview: { host: '127.0.0.1', port: 0 } })
const address = server.resolvedUrls?.local[0] ?? ''

/** A fresh window for each measurement, so that none pays for another. */
const open = async (...args: string[]) => {
  const browser = await chromium.launch({ executablePath: findBrowser(), args })
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  page.on('pageerror', (error) => console.error(error))
  await page.goto(address)
  await page.waitForFunction('globalThis.measure')
  return { page, close: () => browser.close() }
}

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

await server.close()
rmSync(outDir, { recursive: true, force: true })
