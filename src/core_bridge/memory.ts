/**
 * Values that the application remembers over restarts, stored as settings of the core. Nothing depends on them: one that can't
 * be read counts as never set, and one that can't be stored is lost when the application ends.
 */
import { getSetting, setSetting } from './api/settings'
import { quietly } from './quietly'

export const recall = async (key: string) => (await quietly(getSetting({ key }))) ?? ''

export const remember = (key: string, value: string) => quietly(setSetting({ key, value }))

/** Parses a remembered JSON object. If the text is damaged, the result is empty. */
export const valuesIn = (json: string | undefined): Readonly<Record<string, unknown>> => {
  try {
    return Object(JSON.parse(json || '{}'))
  } catch {
    return {}
  }
}
