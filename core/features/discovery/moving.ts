/** Lists a moved community at its new node, if it was listed at the old one. */
import * as core from '../../../src/core_bridge/core'
import type { NodeClient } from '../../page/node_client'

export const packListing = async (from: NodeClient, communityId: string) => {
  // failures are ignored, since a community can also move if a node is too old, or the name is taken at the new one
  const listing = await from.ask(core.myListing, { communityId }).catch(() => undefined)
  return async (to: NodeClient) => {
    if (!listing) return
    const { name, description, tags, language, vanity } = listing
    const shown = { communityId, listed: true, name, description, tags, language }
    const isListed = await to.change(core.setListing, shown).then(
      () => true,
      () => false,
    )
    if (isListed && vanity) await to.change(core.setShortLink, { communityId, vanity }).catch(() => {})
  }
}
