/** Deletes a community for all members. Only its owner can do that. */
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * The dialog's code is loaded only when somebody asks to delete. Without a confirmation nothing
 * else happens.
 */
const remove = async (home: HomeScreenState, { communityId, name, memberCount }: core.CommunityView) => {
  const { confirmDeleteCommunity } = await import('./delete_community_dialog')
  if (!(await confirmDeleteCommunity({ name, memberCount }))) return
  // The deletion is handed to place.leave as a function, together with the ID of the community to
  // leave, instead of being started here.
  await home.place.leave(communityId, () =>
    home.change(
      () => core.deleteCommunity({ communityId }),
      (error) => tr.communityDeleteFailed({ community: name, error }),
      tr.communityDeleted(name),
    ),
  )
}

/**
 * Owning is checked, not managing: a manager who isn't the owner gets false.
 */
export const deleteAction = (home: HomeScreenState, community: core.CommunityView): Action | false =>
  community.kind === 'community' &&
  community.isOwner && {
    key: 'delete',
    label: tr.communityDelete,
    icon: <DeleteIcon />,
    run: () => remove(home, community),
    danger: true,
  }
