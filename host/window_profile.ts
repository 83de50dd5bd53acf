/** The browser profile that belongs to the application's window. */
import { rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { readFileIfThere, replaceFile } from './system/files'

interface Preferences {
  readonly profile?: { readonly content_settings?: Readonly<Record<string, unknown>> }
}

/** Browsers that came as snaps may write to a folder of their own only. */
export const windowProfile = (browser: string, dataDirectory: string) => {
  const [, snap] = /\/snap\/bin\/([^/]+)$/.exec(browser) ?? []
  return snap ? join(homedir(), 'snap', snap, 'common/velwyn', dataDirectory) : join(dataDirectory, 'browser')
}

/**
 * Writes a page that leads to the application, and answers its address. Everybody on this machine can see how a browser
 * was started, but only its owner reads the secret in this file.
 */
export const writeStartPage = (profileDirectory: string, address: string) => {
  const file = join(profileDirectory, 'start.html')
  replaceFile(file, `<!doctype html><title>Velwyn</title><script>location.replace(${JSON.stringify(address)})</script>`)
  return pathToFileURL(file).href
}

/** The browser writes down where it was, what stood in text fields too. Nobody goes on from there. */
export const forgetSession = (profileDirectory: string) => {
  try {
    rmSync(join(profileDirectory, 'Default/Sessions'), { recursive: true, force: true })
  } catch {
    // on Windows nobody deletes what a running browser writes; it goes when that has ended
  }
}

/** What the application asks of its window, as the browser's profile calls it. */
const permissions = ['notifications', 'media_stream_mic', 'media_stream_camera', 'idle_detection']

/** Allows it to the application alone: links lead to websites in the same browser. Its address is another one at each start. */
export const allowWhatIsNeeded = (profileDirectory: string, address: string) => {
  const file = join(profileDirectory, 'Default/Preferences')
  let preferences: Preferences = {}
  try {
    preferences = JSON.parse(readFileIfThere(file) ?? '{}')
  } catch {
    // the browser would start a damaged file anew too
  }
  const { profile } = preferences
  const allowed = { [`${new URL(address).origin},*`]: { setting: 1 } }
  const changed = {
    ...preferences,
    // a PIN isn't a password for the browser to keep
    credentials_enable_service: false,
    // and the inspector would show what it guards; those who build Velwyn have use for it
    devtools: { availability: process.env.VELWYN_LOG ? 1 : 2 },
    profile: {
      ...profile,
      default_content_setting_values: {},
      content_settings: {
        ...profile?.content_settings,
        exceptions: Object.fromEntries(permissions.map((name) => [name, allowed])),
      },
    },
  }
  try {
    replaceFile(file, JSON.stringify(changed))
  } catch {
    // the window opens all the same and asks its person
  }
}
