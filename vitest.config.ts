/**
 * Four kinds of tests: logic in Node.js, views in a real Chromium, the whole program with several people, and the program
 * with people who hear and see each other. They run one kind after the other, because together they would overload the machine.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findBrowser, windowSwitches } from './host/browser'

/** How long `expect.poll` waits. It is long, because the machine may be busy. */
const patience = { poll: { timeout: 60_000 } }
/** A test that takes longer counts as hanging. */
const longestMs = 180_000

/** Tests with live sound or pictures. They run alone: on a busy machine packets come too late and are dropped. */
const liveTests = ['tests/{voice,voice_borrowed,voice_line,streams,studio,own_window,program_sound}.test.ts']

/**
 * Vite bundles the libraries of the views once, and caches the result. If it found a newly imported library during the tests, it
 * would reload their page. This plugin's name changes with the imports, so that Vite bundles them again before the tests.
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
    // most tests start a node or a browser, which needs about as much as the test itself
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
        // where Vite looks for imported libraries before the tests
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
          exclude: liveTests,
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
          include: liveTests,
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
