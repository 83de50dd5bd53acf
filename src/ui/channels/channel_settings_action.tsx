/** The action that opens a channel's settings, for people who may manage it. */
import SettingsIcon from '@mui/icons-material/SettingsOutlined'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { ChannelContext } from './channel_context'

/**
 * The result is `false` for a conversation, and for a channel that the person can't manage.
 */
export const channelSettingsAction = ({ home, community, channel }: ChannelContext): Action | false =>
  community.kind === 'community' &&
  channel.canManage && {
    key: 'settings',
    label: tr.channelSettingsTitle,
    icon: <SettingsIcon />,
    run: async () => {
      // Imported on demand, so the dialog's code isn't loaded just to offer the action.
      const { showChannelSettings } = await import('./channel_settings')
      await showChannelSettings(community.communityId, channel)
      // Reloads after the dialog's promise resolves, whether or not anything was saved.
      await home.data.reload()
    },
  }
