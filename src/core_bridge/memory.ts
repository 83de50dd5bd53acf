/**
 * What the application remembers over restarts, as settings of the core. Nothing depends on it: what can't be read counts as
 * never set, and what can't be stored holds until the application ends.
 */
import { getSetting, setSetting } from './api/settings'

export const recall = (key: string) => getSetting({ key }).catch(() => '')

export const remember = (key: string, value: string) => setSetting({ key, value }).catch(() => {})

/** The values in a remembered text; a damaged one holds none. */
export const valuesIn = (json: string | undefined): Readonly<Record<string, unknown>> => {
  try {
    return Object(JSON.parse(json || '{}'))
  } catch {
    return {}
  }
}
