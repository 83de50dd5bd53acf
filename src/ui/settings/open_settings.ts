/** Opens the settings: `openSettings(home, 'voice')` starts with that page. Resolves when they are closed. */
import type { HomeScreenState } from '../home/home_screen_state'
import { ownProfileActions } from '../people/own_profile'

export const openSettings = async (home: HomeScreenState, section?: string) => {
  const { showSettings } = await import('./settings_dialog')
  await showSettings({
    section,
    profileActions: () => ownProfileActions(home),
    onAccountDeleted: home.props.onAccountDeleted,
  })
}
