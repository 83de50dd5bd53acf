/** Three kinds of tests: logic in Node.js, views in a real Chromium, and the whole program with several people. */
import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findBrowser, windowSwitches } from './host/browser'

// a busy machine takes its time: what must come true is waited for, not timed
const patience = { poll: { timeout: 15_000 } }

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'logic',
          include: ['{src,core,host}/**/*.test.ts'],
          setupFiles: ['tests/speak_english.ts'],
          testTimeout: 30_000,
          hookTimeout: 30_000,
          expect: patience,
        },
      },
      {
        plugins: [react()],
        // found before the tests run: a library found later would reload the page under them
        optimizeDeps: { entries: ['{src,core}/**/*.tsx', 'tests/views.tsx'] },
        test: {
          name: 'views',
          include: ['{src,core}/**/*.test.tsx'],
          setupFiles: ['tests/speak_english.ts'],
          testTimeout: 30_000,
          expect: patience,
          browser: {
            enabled: true,
            headless: true,
            // a view's keys name its controls
            locators: { testIdAttribute: 'data-key' },
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findBrowser(), args: windowSwitches } }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 800 } }],
          },
        },
      },
      {
        test: {
          name: 'program',
          include: ['tests/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: patience,
        },
      },
    ],
  },
})
