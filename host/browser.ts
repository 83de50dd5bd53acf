/** The application's window: a Chromium that shows one address. */
import { spawn } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'
import { ownWindowMark } from './playing_programs'
import { Reserve } from './system/reserve'
import { deleteSession, grantPermissions, windowProfile, writeStartPage } from './window_profile'

const programNames = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'chrome',
  'msedge',
]

const usualPlaces: Readonly<Partial<Record<NodeJS.Platform, readonly string[]>>> = {
  // people without administrator rights install browsers in their home folder
  darwin: ['/', homedir()].flatMap((root) =>
    ['Google Chrome', 'Chromium', 'Microsoft Edge'].map((name) =>
      join(root, `Applications/${name}.app/Contents/MacOS/${name}`),
    ),
  ),
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((root) => {
    const folder = process.env[root]
    return folder
      ? [join(folder, 'Google/Chrome/Application/chrome.exe'), join(folder, 'Microsoft/Edge/Application/msedge.exe')]
      : []
  }),
}

const runnable = (path: string) => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** `CHROME_PATH` where it is set, else the first Chromium, Chrome or Edge of this machine. */
export const findBrowser = () => {
  if (process.env.CHROME_PATH) return runnable(process.env.CHROME_PATH) ? process.env.CHROME_PATH : undefined
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const onPath = programNames.flatMap((name) => folders.map((folder) => join(folder, name)))
  return [...onPath, ...(usualPlaces[process.platform] ?? [])].find(runnable)
}

/** A browser that ends sooner wasn't closed by the person: it failed, or handed the address to one that was already running. */
const closedByPersonAfterMs = 5000

const hasDisplay = () => process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

export const windowSwitches = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-sync',
  '--disable-component-update',
  '--disable-background-networking',
  // the browser saves no passwords here, and with a keychain it would stay blank while the keychain's prompt is open
  '--password-store=basic',
  '--use-mock-keychain',
  // without these, a hidden window would receive messages, ring and play with delays
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--autoplay-policy=no-user-gesture-required',
]

/**
 * Why no window opened, or how it closed. `taken over`: a browser that was still running has opened the window, and the new
 * process ended.
 */
export type WindowEnd = 'no display' | 'no browser' | 'failed' | 'closed' | 'taken over'

/**
 * Shows the address in a window. Resolves when the window has closed, or immediately if none can open. `untilPageIsGone`
 * resolves some time after the page was closed.
 */
export const showWindow = (address: string, dataDirectory: string, untilPageIsGone?: () => Promise<void>) =>
  new Promise<WindowEnd>((resolve) => {
    if (!hasDisplay()) return resolve('no display')
    const browser = findBrowser()
    if (!browser) return resolve('no browser')
    const profile = windowProfile(browser, dataDirectory)
    deleteSession(profile)
    grantPermissions(profile, address)
    let startPage: string
    try {
      startPage = new Reserve(dataDirectory).runAlsoWhenFull(() => writeStartPage(profile, address))
    } catch {
      return resolve('failed') // the browser couldn't write to its profile either
    }
    const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
    const window = spawn(browser, [`--app=${startPage}`, `--user-data-dir=${profile}`, ...windowSwitches, ...asRoot], {
      stdio: 'ignore',
      env: { ...process.env, ...ownWindowMark },
    })
    // on macOS, browsers go on running without a window
    if (process.platform === 'darwin') untilPageIsGone?.().then(() => window.kill())
    const started = Date.now()
    window.on('error', () => resolve('failed'))
    window.on('exit', (code) => {
      deleteSession(profile)
      if (Date.now() - started > closedByPersonAfterMs) resolve('closed')
      else resolve(code === 0 ? 'taken over' : 'failed')
    })
  })
