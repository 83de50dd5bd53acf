/** The button in the bar of a call that opens the community's sounds. */
import SoundboardIcon from '@mui/icons-material/MusicNoteOutlined'
import { tr } from '../../l10n/locales'
import type { Action } from '../../toolkit/actions'
import type { ChannelContext } from '../channels/channel_context'

export const soundboardAction = ({ home, community }: ChannelContext): Action | false =>
  community.kind === 'community' && {
    key: 'soundboard-button',
    label: tr.soundboardTitle,
    icon: <SoundboardIcon />,
    run: async () => {
      const { showSoundboard } = await import('./soundboard')
      await showSoundboard(home)
    },
  }
