/** A community that was listed where it comes from is listed where it goes. */
import * as core from '../../../src/core_bridge/core'
import type { NodeClient } from '../../page/node_client'

export const packListing = async (from: NodeClient, communityId: string) => {
  // neither an older node nor a name that is taken there keeps anybody from moving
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
