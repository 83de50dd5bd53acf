/** Changes a community's picture. */
import PictureIcon from '@mui/icons-material/ImageOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { Pictures, pickImageBytes } from '../parts/pictures'

/**
 * If no image comes back, this ends before a notice is shown or the core is asked.
 */
const changePicture = async (home: HomeScreenState, communityId: string) => {
  const picture = await pickImageBytes()
  if (!picture) return
  showNotice(tr.communityPictureSaving)
  // The refresh comes after the awaited save. If the save fails, the refresh is skipped and the
  // error goes to home.change, which has the text for a failure.
  const change = async () => {
    await core.setCommunityIcon({ communityId, picture })
    Pictures.refresh({ community: communityId })
  }
  await home.change(change, tr.communityPictureFailed, tr.communityPictureChanged)
}

/**
 * Gives false for conversations and for people who can't manage the community.
 */
export const pictureAction = (
  home: HomeScreenState,
  { communityId, kind, canManage }: core.CommunityView,
): Action | false =>
  kind === 'community' &&
  canManage && {
    key: 'picture',
    label: tr.communityPicture,
    icon: <PictureIcon />,
    run: () => changePicture(home, communityId),
  }
