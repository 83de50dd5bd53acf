/** Finds out whether the home node runs a newer version than this application, and where people get it. */
import type { UpdateView } from '../../../src/core_bridge/core'
import type { Session } from '../../page/session'
import { findRelease, isNewer } from './model'

const longestText = 4000

export const findUpdate = async ({ home }: Session, own: string): Promise<UpdateView | undefined> => {
  const { version, notes, place } = await home.ask(findRelease, {})
  if (place === '' || !isNewer(version, own)) return undefined
  return { version, notes: notes.slice(0, longestText), downloadPlace: place.slice(0, longestText) }
}
