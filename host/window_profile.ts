/** The browser profile that belongs to the application's window. */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { readFileIfThere, replaceFile } from './system/files'

interface Preferences {
  readonly profile?: { readonly default_content_setting_values?: Readonly<Record<string, unknown>> }
}

/** Browsers that came as snaps may write to a folder of their own only. */
export const windowProfile = (browser: string, dataDirectory: string) => {
  const [, snap] = /^\/snap\/bin\/([^/]+)$/.exec(browser) ?? []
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

/** What the application asks of its window, as the browser's profile calls it; 1 allows it. */
const permissions = { notifications: 1, media_stream_mic: 1, media_stream_camera: 1, idle_detection: 1 }

/** The page's address is another one at each start, so the permissions are the profile's and not the address's. */
export const allowWhatIsNeeded = (profileDirectory: string) => {
  const file = join(profileDirectory, 'Default/Preferences')
  let preferences: Preferences = {}
  try {
    preferences = JSON.parse(readFileIfThere(file) ?? '{}')
  } catch {
    // the browser would start a damaged file anew too
  }
  const { profile } = preferences
  const before = profile?.default_content_setting_values
  const changed = {
    ...preferences,
    // a PIN isn't a password for the browser to keep
    credentials_enable_service: false,
    profile: { ...profile, default_content_setting_values: { ...before, ...permissions } },
  }
  try {
    replaceFile(file, JSON.stringify(changed))
  } catch {
    // the window opens all the same and asks its person
  }
}
