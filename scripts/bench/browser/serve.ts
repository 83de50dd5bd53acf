/**
 * Builds the page of a measurement and opens it, each time in a new browser, so that one measurement doesn't slow down the
 * next.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { chromium } from 'playwright-core'
import { build, type InlineConfig, preview } from 'vite'
import { findBrowser } from '../../../host/browser'

/** `ready` is the global function that the page sets when it can be measured. */
export const serve = async (folder: string, ready: string) => {
  const outDir = mkdtempSync(join(tmpdir(), 'velwyn-bench-'))
  // the environment may ask for the development version of the libraries, which is slow
  process.env.NODE_ENV = 'production'
  const site: InlineConfig = {
    configFile: false,
    logLevel: 'error',
    root: join(import.meta.dirname, '..', folder),
    plugins: [react()],
    build: { outDir, emptyOutDir: true, target: 'chrome120' },
  }
  await build(site)
  const server = await preview({ ...site, preview: { host: '127.0.0.1', port: 0 } })
  const address = server.resolvedUrls?.local[0] ?? ''
  return {
    async open(...browserSwitches: string[]) {
      const browser = await chromium.launch({ executablePath: findBrowser(), args: browserSwitches })
      const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
      page.on('pageerror', (error) => console.error(error))
      await page.goto(address)
      await page.waitForFunction(`globalThis.${ready}`)
      return { page, close: () => browser.close() }
    },
    async close() {
      await server.close()
      rmSync(outDir, { recursive: true, force: true })
    },
  }
}
