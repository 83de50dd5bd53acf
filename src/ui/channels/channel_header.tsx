/** The bar above a chat: the channel's name, who can read it, and actions for the whole channel. */
import ServerIcon from '@mui/icons-material/DnsOutlined'
import LockIcon from '@mui/icons-material/LockOutlined'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import OpenIcon from '@mui/icons-material/PublicRounded'
import SlowIcon from '@mui/icons-material/ScheduleRounded'
import SearchIcon from '@mui/icons-material/SearchRounded'
import VoiceIcon from '@mui/icons-material/VolumeUpOutlined'
import { observer } from 'mobx-react-lite'
import type { ChannelView } from '../../core_bridge/core'
import { durationText } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { showMenu } from '../../toolkit/menu'
import { PartnerVerified } from '../account/partner_verified'
import { CallButton } from '../calls/call_button'
import { PinsButton } from '../chat/pins'
import { openSearch } from '../chat/search_messages'
import { FollowButton } from '../follows/follow_channel'
import { IconAction } from '../parts/icon_action'
import { MuteButton } from '../parts/mutes'
import { VoiceButton } from '../voice/join_voice'
import { type ChannelContext, placeName } from './channel_context'
import style from './channel_header.module.css'
import { channelHeaderActions } from './channel_header_actions'
import { showChannelInfo } from './channel_header_info'
import { encryptionText, isSealed, slowModeText } from './channel_header_marks'
import { muteKeyOf } from './channel_mute'
import { ChannelsToggle, MembersButton } from './panel_toggles'

/**
 * Draws the bar above an open channel or conversation, from one context of home, community and
 * channel that is passed on whole to the buttons in it. The title is itself a button that opens
 * the channel's details, and the marks beside it warn about who can read along and how often one
 * may write. Texts about encryption and slow mode come from the shared mark functions, so the bar
 * and the details panel say the same.
 */
export const ChannelIcon = ({ channel }: { readonly channel: ChannelView }) => {
  // Voice comes first, so a voice channel shows the speaker whether it is encrypted or not. For
  // such a channel only the colour tells the difference.
  const Icon = channel.isVoice ? VoiceIcon : channel.encrypted ? LockIcon : OpenIcon
  // The colour is stricter than the lock: an encrypted channel that the server can read keeps its
  // lock but gets the warning colour.
  return <Icon sx={{ fontSize: '1.125rem', color: isSealed(channel) ? 'var(--accent)' : 'var(--warning)' }} />
}

const Marks = ({ community, channel }: ChannelContext) => {
  const l = useL()
  const { encrypted, serverCanRead, slowModeSeconds } = channel
  // Worked out even when slow mode is off, but shown only if the number of seconds is above 0.
  const interval = durationText(slowModeSeconds, l)
  const slow = slowModeText(l, channel)
  // One text serves both chips: as the tip of the open mark, and as label, tip and visible words
  // of the server mark.
  const readers = encryptionText(l, community, channel)
  // Only a direct conversation yields a person here, the first of its user ids. For other kinds
  // the empty list leaves this undefined and the verification mark is left out. The mark is keyed
  // by that person, so React starts a new one when the conversation changes instead of keeping the
  // state of the last.
  const [otherPerson] = community.kind === 'direct' ? community.userIds : []
  return (
    <span className={style.marks}>
      {otherPerson && <PartnerVerified key={otherPerson} userId={otherPerson} />}
      {!encrypted && (
        <span className={style.chip} data-tip={readers}>
          {l.channelMarkOpen}
        </span>
      )}
      {serverCanRead && (
        <span role="img" aria-label={readers} className={`${style.chip} ${style.readers}`} data-tip={readers}>
          <ServerIcon sx={{ fontSize: '0.875rem' }} />
          <span>{readers}</span>
        </span>
      )}
      {slowModeSeconds > 0 && (
        <span role="img" aria-label={`${l.slowModeInterval(interval)}. ${slow}`} className={style.slow} data-tip={slow}>
          <SlowIcon sx={{ fontSize: '0.875rem' }} />
          <span>{interval}</span>
        </span>
      )}
    </span>
  )
}

/**
 * Being an observer, the bar is drawn again when observable values it read change, such as whether
 * the toggle for the channel list is shown.
 */
export const ChannelHeader = observer((context: ChannelContext) => {
  const l = useL()
  const { home, community, channel } = context
  const isCommunity = community.kind === 'community'
  // The visible name has no "#", as the icon stands before it. Labels and menu titles use
  // placeName, which adds the sign for text channels.
  const name = isCommunity ? channel.name : community.name
  // Only the first line of the topic fits the bar: "Rules\nBe kind" shows "Rules". An empty topic
  // gives an empty string and a conversation gives undefined, and both leave the topic out.
  const [topic] = isCommunity ? channel.topic.split('\n', 1) : []
  return (
    <header className={style.header}>
      {home.panels.channelsToggleShown && <ChannelsToggle home={home} />}
      <button
        type="button"
        data-key="channel-info"
        className={style.title}
        aria-label={l.channelInfoLabel(placeName(context))}
        data-tip={encryptionText(l, community, channel)}
        onClick={() => showChannelInfo(context)}
      >
        <ChannelIcon channel={channel} />
        <h1 className={style.name}>{name}</h1>
        {topic && (
          <span data-key="channel-topic" className={style.topic}>
            {topic}
          </span>
        )}
      </button>
      <Marks {...context} />
      <div className={style.space} />
      <VoiceButton {...context} />
      <CallButton {...context} />
      <IconAction
        data-key="search"
        className={style.search}
        label={l.channelSearchMessages}
        onClick={() => openSearch(home, community)}
      >
        <SearchIcon />
      </IconAction>
      <FollowButton {...context} />
      <span className={style.spare}>
        <PinsButton {...context} />
        <MuteButton muteKey={muteKeyOf(context)} placeName={placeName(context)} />
        <IconAction
          data-key="channel-more"
          label={l.messageMore}
          aria-haspopup="menu"
          onClick={({ currentTarget }) => showMenu(currentTarget, channelHeaderActions(context), placeName(context))}
        >
          <MoreIcon />
        </IconAction>
      </span>
      <MembersButton home={home} />
    </header>
  )
})
