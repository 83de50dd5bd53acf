/** The action that opens a community's entry in the public directory, for its owner. */
import DiscoveryIcon from '@mui/icons-material/TravelExploreRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'

export const listingAction = (community: CommunityView): Action | false =>
  community.kind === 'community' &&
  community.isOwner && {
    key: 'discovery',
    label: tr.discoveryTitle,
    icon: <DiscoveryIcon />,
    run: async () => {
      const { showListingDialog } = await import('./listing_dialog')
      showListingDialog(community)
    },
  }
