/** The action that opens the person's own profile for editing. */
import ProfileIcon from '@mui/icons-material/BadgeOutlined'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { showNotice } from '../../toolkit/launchers'
import type { HomeScreenState } from '../home/home_screen_state'

/**
 * The dialog's code is imported on the first call, so it isn't loaded for people who never edit
 * their profile.
 */
export const editProfile = async (home: HomeScreenState) => {
  const { showEditProfile } = await import('./edit_profile')
  // The dialog can stay open for long: if the home screen has ended meanwhile, or nothing was
  // saved, no notice appears.
  if ((await showEditProfile(home.me)) && !home.ended) showNotice(tr.profileSaved)
}

export const editProfileAction = (home: HomeScreenState): Action => ({
  key: 'profile',
  label: tr.profileEdit,
  icon: <ProfileIcon />,
  run: () => editProfile(home),
  startsGroup: true,
})
