/** Opens a person's profile card, from any place that shows their name or picture. */
import PersonIcon from '@mui/icons-material/PersonOutlineRounded'
import type { CommunityView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import { attempt } from '../../toolkit/attempt'
import type { HomeScreenState } from '../home/home_screen_state'

export const openProfile = (home: HomeScreenState, userId: string) =>
  attempt(async () => {
    const { showProfileCard } = await import('./profile_card')
    await showProfileCard(home, userId)
  })

export const profileAction = (home: HomeScreenState, userId: string, name: string): Action => ({
  key: 'profile',
  label: tr.profileNamed(name),
  icon: <PersonIcon />,
  run: () => openProfile(home, userId),
})

/** For the menu of a conversation with one person: opens their profile. */
export const partnerProfileAction = (home: HomeScreenState, { kind, name, userIds }: CommunityView): Action | false => {
  const [person] = userIds
  return kind === 'direct' && person !== undefined && profileAction(home, person, name)
}
