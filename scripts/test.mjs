/** `npm test`: types, linter, logic, views in a real Chromium and the whole program; installs what is missing for them. */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { prepare, root } from './prepare.mjs'

const env = {
  ...process.env,
  // the configuration is TypeScript on purpose; Vite would say so at every start
  VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true',
  // of the hundreds of programs that a test run starts one would stand still
  NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --import=${pathToFileURL(join(root, 'host/system/wake_threads.mjs'))}`,
}
const run = (program, args) => spawnSync(program, args, { cwd: root, stdio: 'inherit', env }).status === 0

const isThere = (program) => spawnSync('which', [program]).status === 0

const browsers = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge']
const hasBrowser = process.env.CHROME_PATH || process.platform !== 'linux' || browsers.some(isThere)

/** What some tests deal with, and the packages it comes in. Elsewhere these tests are left out. */
const desktop = {
  'dbus-run-session': 'dbus-daemon',
  'gnome-keyring-daemon': 'gnome-keyring',
  Xvfb: 'xvfb',
  xdotool: 'xdotool',
  pulseaudio: 'pulseaudio',
  parec: 'pulseaudio-utils',
}

/** Debian's packages can be installed by whoever is root there. */
const ensurePrograms = () => {
  const mayInstall = process.getuid?.() === 0 && existsSync('/etc/debian_version')
  if (!hasBrowser && !mayInstall) {
    console.error('The tests need Chromium, Chrome or Edge. Install one, or name it with CHROME_PATH.')
    process.exit(1)
  }
  const missing = Object.entries(desktop).flatMap(([program, name]) => (isThere(program) ? [] : [name]))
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

const checks = [
  run('npx', ['tsc', '-p', '.']),
  run('npx', ['biome', 'ci', '--diagnostic-level=error']),
  run('npx', ['vitest', 'run', '--reporter=default', '--reporter=json', `--outputFile.json=${results}`]),
]
const {
  numPassedTests = 0,
  numFailedTests = 0,
  numFailedTestSuites = 0,
} = existsSync(results) ? JSON.parse(readFileSync(results, 'utf8')) : {}
// types and linter count as one test each, and so does a test run that broke without a failed test
const passed = numPassedTests + checks.slice(0, 2).filter(Boolean).length
const failed = numFailedTests + checks.slice(0, 2).filter((ok) => !ok).length
const broken = !checks[2] && numFailedTests === 0 ? Math.max(1, numFailedTestSuites) : 0
console.log(`${passed} passed, ${failed + broken} failed`)
process.exit(checks.every(Boolean) ? 0 : 1)
