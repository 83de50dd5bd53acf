/**
 * Four kinds of tests: logic in Node.js, views in a real Chromium, the whole program with several people, and the same
 * where they hear and see each other. One kind follows the other: together they would be too much for a machine that has
 * other work too.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findBrowser, windowSwitches } from './host/browser'

// a busy machine takes its time: what must come true is waited for, not timed
const patience = { poll: { timeout: 60_000 } }
/** Ends a test that hangs. */
const longestMs = 180_000

/** Who talks or shows something needs the machine for themselves: what comes too late is left out, and the test fails. */
const talks = ['tests/{voice,voice_borrowed,voice_line,streams,studio,own_window,program_sound}.test.ts']

/**
 * Vite prepares the libraries of views once and keeps them. One that is imported since would be found while tests run, and
 * the page reloaded under them: a name that changes with the imports has it prepare them anew before.
 */
const importedLibraries = () => {
  const files = ['src', 'core', 'tests'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)),
  )
  const texts = files.filter((name) => /\.tsx?$/.test(name)).map((name) => readFileSync(name, 'utf8'))
  const imports = new Set(texts.flatMap((text) => text.match(/(from|import) ?\(?'[^.'][^']*'/g) ?? []))
  return { name: [...imports].sort().join() }
}

export default defineConfig({
  test: {
    // beside most tests runs a node or a browser that needs as much
    maxWorkers: '50%',
    browser: { connectTimeout: longestMs },
    projects: [
      {
        test: {
          name: 'logic',
          sequence: { groupOrder: 0 },
          include: ['{src,core,host}/**/*.test.ts'],
          setupFiles: ['tests/speak_english.ts', 'tests/end_programs.ts'],
          testTimeout: longestMs,
          hookTimeout: longestMs,
          expect: patience,
        },
      },
      {
        plugins: [react(), importedLibraries()],
        // found before the tests run: a library found later would reload the page under them
        optimizeDeps: { entries: ['{src,core}/**/*.tsx', 'tests/views.tsx'] },
        test: {
          name: 'views',
          sequence: { groupOrder: 1 },
          include: ['{src,core}/**/*.test.tsx'],
          setupFiles: ['tests/speak_english.ts'],
          testTimeout: longestMs,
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
          sequence: { groupOrder: 2 },
          include: ['tests/**/*.test.ts'],
          exclude: talks,
          setupFiles: ['tests/end_programs.ts'],
          testTimeout: longestMs,
          hookTimeout: longestMs,
          expect: patience,
        },
      },
      {
        test: {
          name: 'talks',
          sequence: { groupOrder: 3 },
          include: talks,
          setupFiles: ['tests/end_programs.ts'],
          maxWorkers: 1,
          testTimeout: longestMs,
          hookTimeout: longestMs,
          expect: patience,
        },
      },
    ],
  },
})
