/** Creates a channel in the open community and opens it. */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { HomeScreenState } from '../home/home_screen_state'
import { everyone } from '../roles/role_name'
import { atEnd } from './channel_order'

/**
 * Loads the roles, lets the dialog return a channel that already has an id, and then applies the
 * parts that need calls of their own.
 */
export const newChannel = async (home: HomeScreenState) => {
  const { currentCommunity: community } = home.place
  if (!community) return
  const { communityId, name: communityName, serverAddress, categories, isOwner } = community
  const { roles } = await core.moderation({ communityId })
  const { showCreateChannelDialog } = await import('./create_channel_dialog')
  const created = await showCreateChannelDialog({
    communityId,
    communityName,
    serverAddress,
    categories,
    // the role that everyone has gives no access to private channels
    roles: roles.filter(({ roleId }) => roleId !== everyone),
    ownRoleIds: isOwner ? undefined : home.data.members.find(({ isSelf }) => isSelf)?.roleIds,
  })
  // No result means there is no channel to open or adjust.
  if (!created) return
  const { channelId, categoryId, isVoice, kind } = created
  // The steps run in order, so a failed move also skips the kind, while the channel itself already
  // exists. A text channel without a category needs neither call; a forum with category 3 is moved
  // first and then given its kind.
  await home.change(async () => {
    await home.place.open(communityId, channelId, { inDirect: false })
    // Compared with undefined because an id of 0 would be falsy.
    if (categoryId !== undefined) await core.moveChannel({ communityId, channelId, categoryId, position: atEnd })
    if (!isVoice && kind !== 'text') await core.setChannelKind({ communityId, channelId, kind })
  }, tr.channelCreateFailed)
}
