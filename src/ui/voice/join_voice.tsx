/** The buttons for joining and leaving a voice channel. */
import HangUpIcon from '@mui/icons-material/CallEndRounded'
import JoinIcon from '@mui/icons-material/HeadsetMicOutlined'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import type { ChannelView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import type { ChannelContext } from '../channels/channel_context'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'

const joinText = (l: L, { canConnect, canSpeak, isAfk }: ChannelView) => {
  if (!canConnect) return l.voiceJoinNotAllowed
  return canSpeak || isAfk ? l.voiceJoinAction : l.voiceListenOnly
}

/** If the header is narrow, the button has no text, so that the channel's name has room. */
const inHeader = {
  minHeight: 36,
  whiteSpace: 'nowrap',
  '@container channel-header (width < 40rem)': {
    minWidth: 44,
    '& .MuiButton-startIcon': { margin: 0 },
    '& .label': { display: 'none' },
  },
}

/** The button in the header of the open channel. */
export const VoiceButton = observer(({ home, community: { communityId }, channel }: ChannelContext) => {
  const l = useL()
  if (!channel.isVoice) return null
  const ids = { communityId, channelId: channel.channelId }
  const isIn = home.voice.inVoiceChannel(ids)
  // while the list of channels is hidden, a bar at the top of the window has the button for leaving
  if (isIn && !home.panels.channelsShown) return null
  const label = isIn ? l.voiceLeave : l.voiceJoinAction
  const Icon = isIn ? HangUpIcon : JoinIcon
  const press = () => (isIn ? home.voice.leaveVoice() : home.voice.joinVoice(ids))
  const common = { 'data-key': isIn ? 'leave-voice' : 'join-voice', disabled: !isIn && !channel.canConnect }
  if (layout.isNarrow) {
    return (
      <IconAction
        {...common}
        label={isIn ? label : joinText(l, channel)}
        color={isIn ? 'error' : 'primary'}
        onClick={press}
      >
        <Icon />
      </IconAction>
    )
  }
  return (
    <span data-tip={isIn ? label : joinText(l, channel)} style={{ flex: 'none' }}>
      <Button
        {...common}
        variant="contained"
        size="small"
        sx={inHeader}
        color={isIn ? 'error' : 'primary'}
        startIcon={<Icon />}
        aria-label={label}
        onClick={press}
      >
        <span className="label">{label}</span>
      </Button>
    </span>
  )
})

interface RowJoinProps {
  readonly home: HomeScreenState
  /** A voice channel of the open community. */
  readonly channel: ChannelView
}

/** The button in the channel list. It joins without opening the channel. */
export const RowJoin = observer(({ home, channel }: RowJoinProps) => {
  const l = useL()
  const { channelId, canConnect } = channel
  const ids = { communityId: home.place.communityId ?? '', channelId }
  if (!canConnect || home.voice.inVoiceChannel(ids)) return null
  return (
    <IconAction
      data-key={`join-voice-${channelId}`}
      // only for the mouse, since a tree may not contain buttons; the open channel's header has the same one
      aria-hidden="true"
      tabIndex={-1}
      label={joinText(l, channel)}
      onClick={() => home.voice.joinVoice(ids)}
    >
      <JoinIcon />
    </IconAction>
  )
})
