/**
 * The pages of the settings, in their order. To add one, write a file whose default export is its view, and add a line here.
 * The file is loaded when the page is opened.
 */
import AccountIcon from '@mui/icons-material/AccountCircleOutlined'
import ChatIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import DevicesIcon from '@mui/icons-material/DevicesRounded'
import ExportIcon from '@mui/icons-material/FileDownloadOutlined'
import AboutIcon from '@mui/icons-material/InfoOutlined'
import VoiceIcon from '@mui/icons-material/MicNoneRounded'
import SoundsIcon from '@mui/icons-material/MusicNoteOutlined'
import BellIcon from '@mui/icons-material/NotificationsNoneRounded'
import PaletteIcon from '@mui/icons-material/PaletteOutlined'
import StorageIcon from '@mui/icons-material/StorageOutlined'
import LanguageIcon from '@mui/icons-material/TranslateRounded'
import { type ComponentType, lazy } from 'react'
import type { L } from '../../l10n/gen/l'
import { LanguageChoice } from '../../l10n/language_choice'
import type { Action } from '../../toolkit/actions'

export interface SettingsPageProps {
  /** The actions with which people change their own profile. */
  readonly profileActions: () => readonly Action[]
  /** Called when the account was deleted. */
  readonly onAccountDeleted: () => void
}

/** Names of the messages that are a plain text, without values to fill in. */
type PlainMessage = { [K in keyof L]: L[K] extends string ? K : never }[keyof L]

export interface SettingsPage {
  readonly id: string
  readonly title: PlainMessage
  /** The present choice, if it fits in a word or two. */
  readonly subtitle?: () => string
  readonly Icon: typeof AboutIcon
  readonly View: ComponentType<SettingsPageProps>
  /** The `data-key` of the row in the list; "settings-" and the id by default. */
  readonly key?: string
}

const ownLanguage = () => LanguageChoice.instance.value.name

// biome-ignore format: one line each
export const settingsPages: readonly SettingsPage[] = [
  { id: 'account', title: 'settingsMyAccount', Icon: AccountIcon, View: lazy(() => import('./account_settings')) },
  { id: 'devices', title: 'devicesTitle', Icon: DevicesIcon, View: lazy(() => import('./devices_settings')) },
  { id: 'notifications', title: 'notifySettingsTitle', Icon: BellIcon, View: lazy(() => import('./notification_settings')) },
  { id: 'sounds', title: 'soundsTitle', Icon: SoundsIcon, View: lazy(() => import('../sounds/sound_settings')) },
  { id: 'voice', title: 'settingsVoiceVideo', Icon: VoiceIcon, View: lazy(() => import('../voice/voice_settings')) },
  { id: 'appearance', title: 'appearanceTitle', Icon: PaletteIcon, View: lazy(() => import('./appearance_settings')), key: 'appearance-settings' },
  { id: 'chat', title: 'settingsChat', Icon: ChatIcon, View: lazy(() => import('./chat_settings')) },
  { id: 'language', title: 'languageSettingsTitle', subtitle: ownLanguage, Icon: LanguageIcon, View: lazy(() => import('./language_settings')) },
  { id: 'storage', title: 'storageSettingsTitle', Icon: StorageIcon, View: lazy(() => import('./storage_settings')) },
  { id: 'export', title: 'exportTitle', Icon: ExportIcon, View: lazy(() => import('./export_settings')), key: 'export-data' },
  { id: 'about', title: 'settingsAbout', Icon: AboutIcon, View: lazy(() => import('./about_settings')) },
]
