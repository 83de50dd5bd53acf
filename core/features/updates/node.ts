/** Tells pages which version the node runs, and where people get it if the operator has set that. */
import { version } from '../../../package.json'
import { anybody } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { findRelease } from './model'

export const serveUpdates = (node: HomeNode) => {
  const { updateNotes: notes, updatePlace: place } = node.settings
  node.answer(findRelease, anybody, () => ({ version, notes, place }))
}
