/**
 * Prepares the browser profile that belongs to the application's window: its notifications are allowed. The page's address
 * is another one at each start, so the permission is the profile's and not the address's.
 */
import { join } from 'node:path'
import { readFileIfThere, replaceFile } from './files'

interface Preferences {
  readonly profile?: { readonly default_content_setting_values?: Readonly<Record<string, unknown>> }
}

const allowed = 1

export const allowNotifications = (profileDirectory: string) => {
  const file = join(profileDirectory, 'Default/Preferences')
  let preferences: Preferences = {}
  try {
    preferences = JSON.parse(readFileIfThere(file) ?? '{}')
  } catch {
    // the browser would start a damaged file anew too
  }
  const { profile } = preferences
  const permissions = profile?.default_content_setting_values
  if (permissions?.notifications === allowed) return
  const changed = {
    ...preferences,
    profile: { ...profile, default_content_setting_values: { ...permissions, notifications: allowed } },
  }
  try {
    replaceFile(file, JSON.stringify(changed))
  } catch {
    // the window opens all the same and asks its person
  }
}
