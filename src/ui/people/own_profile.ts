/** The actions with which people change their own profile. The menu of their name and the account's settings show them. */
import { actionsOf } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { editProfileAction } from './edit_profile_action'
import { renameAction } from './own_name'
import { changePictureAction, removePictureAction } from './own_picture'

export const ownProfileActions = (home: HomeScreenState) =>
  actionsOf(editProfileAction(home), renameAction(home), changePictureAction(home), removePictureAction(home))
