/** Prepares the browser profile of the application's window. */
import { rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { readFileIfThere, replaceFile } from './system/files'

interface Preferences {
  readonly profile?: { readonly content_settings?: Readonly<Record<string, unknown>> }
}

/**
 * The folder of the profile. A browser that was installed as a snap can only write to a folder of its own. There the whole path
 * of the data folder tells the profiles of several people apart.
 */
export const windowProfile = (browser: string, dataDirectory: string) => {
  const [, snap] = /\/snap\/bin\/([^/]+)$/.exec(browser) ?? []
  return snap ? join(homedir(), 'snap', snap, 'common/velwyn', dataDirectory) : join(dataDirectory, 'browser')
}

/**
 * Writes a page that redirects to the application, and returns its address. Other users of this machine can see the browser's
 * command line, but can't read the secret address in this file.
 */
export const writeStartPage = (profileDirectory: string, address: string) => {
  const file = join(profileDirectory, 'start.html')
  replaceFile(file, `<!doctype html><title>Velwyn</title><script>location.replace(${JSON.stringify(address)})</script>`)
  return pathToFileURL(file).href
}

/** Deletes the browser's saved session, which is never restored: it may contain what was typed into text fields. */
export const deleteSession = (profileDirectory: string) => {
  try {
    rmSync(join(profileDirectory, 'Default/Sessions'), { recursive: true, force: true })
  } catch {
    // on Windows the files of a running browser can't be deleted; this is called again when it has ended
  }
}

/** The browser's numbers for what a website may do, and for whether there are developer tools. */
const allowed = 1
const [toolsAllowed, toolsForbidden] = [1, 2]

/** The permissions that the application needs, under their names in the browser's profile. */
const permissions = ['notifications', 'media_stream_mic', 'media_stream_camera', 'idle_detection']

/**
 * Grants the permissions to the application's address only, since its links open websites in the same browser. The address
 * changes with each start.
 */
export const grantPermissions = (profileDirectory: string, address: string) => {
  const file = join(profileDirectory, 'Default/Preferences')
  let preferences: Preferences = {}
  try {
    preferences = JSON.parse(readFileIfThere(file) ?? '{}')
  } catch {
    // the browser would replace a damaged file too
  }
  const { profile } = preferences
  const onlyHere = { [`${new URL(address).origin},*`]: { setting: allowed } }
  const changed = {
    ...preferences,
    // so that the browser doesn't offer to save the PIN
    credentials_enable_service: false,
    // developer tools would show what the PIN protects. They are only allowed to people who set `VELWYN_LOG`.
    devtools: { availability: process.env.VELWYN_LOG ? toolsAllowed : toolsForbidden },
    profile: {
      ...profile,
      // earlier versions of Velwyn granted the permissions to all websites here
      default_content_setting_values: {},
      content_settings: {
        ...profile?.content_settings,
        exceptions: Object.fromEntries(permissions.map((name) => [name, onlyHere])),
      },
    },
  }
  try {
    replaceFile(file, JSON.stringify(changed))
  } catch {
    // the window opens all the same, and the browser asks the person for each permission
  }
}
