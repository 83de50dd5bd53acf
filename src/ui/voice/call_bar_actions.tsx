/**
 * The buttons of the voice bar for what people can do during a call. Each action is defined with its feature, which also
 * decides whether it applies. Buttons for which there is no room are in a menu.
 */
import SettingsIcon from '@mui/icons-material/SettingsVoiceOutlined'
import { tr } from '../../l10n/locales'
import { type Action, actionsOf } from '../../toolkit/actions'
import { startTableAction } from '../games/start_table'
import type { HomeScreenState } from '../home/home_screen_state'
import { openSettings } from '../settings/open_settings'
import { soundboardAction } from '../sounds/soundboard_action'
import { cameraAction } from '../streams/camera_action'
import { shareAction } from '../streams/share_action'
import { voicePlace } from './voice_place'

export const callBarActions = (home: HomeScreenState): readonly Action[] => {
  const place = voicePlace(home)
  return actionsOf(
    shareAction(home),
    cameraAction(home),
    place && soundboardAction(place),
    place && startTableAction(place),
    voiceSettingsAction(home),
  )
}

const voiceSettingsAction = (home: HomeScreenState): Action => ({
  key: 'voice-settings',
  label: tr.voiceSettingsTitle,
  icon: <SettingsIcon />,
  run: () => openSettings(home, 'voice'),
})
