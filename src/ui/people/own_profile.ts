/** What people change about themselves: in the menu of their name and in the settings of their account. */
import { actionsOf } from '../../toolkit/actions'
import type { HomeScreenState } from '../home/home_screen_state'
import { editProfileAction } from './edit_profile_action'
import { renameAction } from './own_name'
import { changePictureAction, removePictureAction } from './own_picture'

export const ownProfileActions = (home: HomeScreenState) =>
  actionsOf(editProfileAction(home), renameAction(home), changePictureAction(home), removePictureAction(home))
