/**
 * `npm test`: checks types and code style, and runs the tests of logic, of views in a real Chromium, and of the whole program.
 * Installs the programs that they need.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { prepare, root } from './prepare.mjs'

const env = {
  ...process.env,
  // hides Vite's warning that its configuration is TypeScript
  VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true',
  // works around a fault in the C library: one of the hundreds of processes in a test run would hang
  NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --import=${pathToFileURL(join(root, 'host/system/wake_threads.mjs'))}`,
}
const run = (program, args) => spawnSync(program, args, { cwd: root, stdio: 'inherit', env }).status === 0

const isThere = (program) => spawnSync('which', [program]).status === 0

const browsers = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']
const hasBrowser = process.env.CHROME_PATH || process.platform !== 'linux' || browsers.some(isThere)

/** Programs that some tests need, with their Debian packages. If a program is missing, its tests are skipped. */
const packageOf = {
  'dbus-run-session': 'dbus-daemon',
  'gnome-keyring-daemon': 'gnome-keyring',
  Xvfb: 'xvfb',
  xdotool: 'xdotool',
  pulseaudio: 'pulseaudio',
  parec: 'pulseaudio-utils',
}

/** Installs missing programs, if this is Debian and the user is root. */
const ensurePrograms = () => {
  const mayInstall = process.getuid?.() === 0 && existsSync('/etc/debian_version')
  if (!hasBrowser && !mayInstall) {
    console.error('The tests need Chromium, Chrome or Edge. Install one, or name it with CHROME_PATH.')
    process.exit(1)
  }
  const missing = Object.entries(packageOf).flatMap(([program, name]) => (isThere(program) ? [] : [name]))
  if (!hasBrowser) missing.push('chromium')
  if (!mayInstall || missing.length === 0) return
  console.log(`Installing for the tests: ${missing.join(', ')}…`)
  const apt = (...args) => spawnSync('apt-get', ['-qq', ...args], { stdio: ['ignore', 'ignore', 'inherit'] })
  apt('update')
  apt('install', '-y', ...missing)
}

ensurePrograms()
await prepare()

const results = join(root, 'dist/tests.json')
rmSync(results, { force: true })

const typesPass = run('npx', ['tsc', '-p', '.'])
const stylePasses = run('npx', ['biome', 'ci', '--diagnostic-level=error'])
const testsPass = run('npx', ['vitest', 'run', '--reporter=default', '--reporter=json', `--outputFile.json=${results}`])
const {
  numPassedTests = 0,
  numFailedTests = 0,
  numFailedTestSuites = 0,
} = existsSync(results) ? JSON.parse(readFileSync(results, 'utf8')) : {}
// types and code style count as one test each
const failedChecks = [typesPass, stylePasses].filter((passes) => !passes).length
// a run can also fail without a failed test, such as when a test file can't be loaded
const otherFailures = !testsPass && numFailedTests === 0 ? Math.max(1, numFailedTestSuites) : 0
console.log(`${numPassedTests + 2 - failedChecks} passed, ${numFailedTests + failedChecks + otherFailures} failed`)
process.exit(typesPass && stylePasses && testsPass ? 0 : 1)
