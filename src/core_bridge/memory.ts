/**
 * What the application remembers over restarts, as settings of the core. Nothing depends on it: what can't be read counts as
 * never set, and what can't be stored holds until the application ends.
 */
import { getSetting, setSetting } from './api/settings'
import { quietly } from './quietly'

export const recall = async (key: string) => (await quietly(getSetting({ key }))) ?? ''

export const remember = (key: string, value: string) => quietly(setSetting({ key, value }))

/** The values in a remembered text; a damaged one holds none. */
export const valuesIn = (json: string | undefined): Readonly<Record<string, unknown>> => {
  try {
    return Object(JSON.parse(json || '{}'))
  } catch {
    return {}
  }
}
