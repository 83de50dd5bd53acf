/** Actions that change and remove the person's own picture. */
import HideImageIcon from '@mui/icons-material/HideImageOutlined'
import ImageIcon from '@mui/icons-material/ImageOutlined'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'
import { Pictures, pickImageBytes } from '../parts/pictures'

const change = async (home: HomeScreenState) => {
  const picture = await pickImageBytes()
  if (!picture) return
  showNotice(tr.ownPictureSaving)
  const save = async () => {
    await core.setAvatar({ picture })
    Pictures.refresh({ account: home.me })
  }
  await home.change(save, tr.ownPictureFailed, tr.ownPictureChanged)
}

const remove = (home: HomeScreenState) => {
  const save = async () => {
    await core.removeAvatar()
    Pictures.refresh({ account: home.me })
  }
  return home.change(save, tr.ownPictureFailed, tr.ownPictureRemoved)
}

export const changePictureAction = (home: HomeScreenState): Action => ({
  key: 'picture',
  label: tr.ownPictureChange,
  icon: <ImageIcon />,
  run: () => change(home),
})

export const removePictureAction = (home: HomeScreenState): Action | false =>
  Pictures.hasAvatar(home.me) && {
    key: 'nopicture',
    label: tr.ownPictureRemove,
    icon: <HideImageIcon />,
    run: () => remove(home),
  }
