/** One channel of the channel list. */
import AwayIcon from '@mui/icons-material/BedtimeRounded'
import AnnouncementIcon from '@mui/icons-material/CampaignOutlined'
import ServerIcon from '@mui/icons-material/DnsOutlined'
import ForumIcon from '@mui/icons-material/ForumOutlined'
import LockIcon from '@mui/icons-material/LockOutlined'
import OpenIcon from '@mui/icons-material/PublicRounded'
import VoiceIcon from '@mui/icons-material/VolumeUpOutlined'
import { observer } from 'mobx-react-lite'
import { isChannelMuted } from '../../background/mutes'
import type { ChannelView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { atPointer } from '../../toolkit/point'
import { ChannelTablesMark } from '../games/table_list'
import type { HomeScreenState } from '../home/home_screen_state'
import list from '../parts/home_list.module.css'
import { MutedMark, RowMark } from '../parts/row_mark'
import { UnreadBadge } from '../parts/unread_badge'
import { showChannelMenu } from './channel_menu'
import { moveWithKeys, stepChannel } from './channel_moves'
import style from './channel_row.module.css'

/**
 * The tree's `VoiceChannel` takes the same props and hands them on to a row.
 */
export interface ChannelRowProps {
  readonly home: HomeScreenState
  /** A channel of the open community. */
  readonly channel: ChannelView
}

/** The icon before a channel's name: who can read it, or that it is a voice channel. */
const mainMarkOf = (l: L, { isAfk, isVoice, encrypted }: ChannelView) => {
  // This test comes before the one for voice, so that a channel with both flags gets the moon and
  // its explanation instead of the loudspeaker.
  if (isAfk) return { Icon: AwayIcon, label: l.afkBadge, tip: l.afkChannelDescription, dataKey: 'afk-channel-icon' }
  if (isVoice) return { Icon: VoiceIcon, label: l.channelKindVoice }
  // Voice channels have left by now, so the lock and the globe are the main icon of text channels
  // only.
  return encrypted ? { Icon: LockIcon, label: l.encryptedLabel } : { Icon: OpenIcon, label: l.channelKindOpen }
}

/** The icon for a forum or an announcement channel. */
const kindMarkOf = (l: L, { isVoice, kind, name }: ChannelView) => {
  // The kind is ignored for voice channels: one with the kind `forum` still gets no second icon.
  if (isVoice) return undefined
  // The key contains the name, not the id: a forum called `ideas` gets `kind-forum-ideas`.
  // Renaming a channel therefore changes it.
  const dataKey = `kind-${kind}-${name}`
  if (kind === 'forum') return { Icon: ForumIcon, label: l.channelKindForum, dataKey }
  return kind === 'announcement' ? { Icon: AnnouncementIcon, label: l.channelKindAnnouncement, dataKey } : undefined
}

/** The name comes first in the document, so that screen readers start with it. Styles put some icons before it. */
export const ChannelRow = observer(({ home, channel }: ChannelRowProps) => {
  // A click opens the channel. Browsers report a double click after its two clicks, so by the time
  // a voice channel is joined it has been opened too; joining also needs `canConnect`. Key presses
  // go through `moveWithKeys`, which turns them into a step up or down for `stepChannel`.
  const l = useL()
  const { place } = home
  const { channelId, name, encrypted, isPrivate, serverCanRead, unreadCount, mentionCount } = channel
  // The id comes from the open place, since it isn't read from the channel. A row for a channel of
  // another community would look up the wrong mute setting and join voice under the wrong
  // community.
  const communityId = place.communityId ?? ''
  // Without an open channel the left side is undefined, and no row is selected.
  const selected = place.channel?.channelId === channelId
  const muted = isChannelMuted(communityId, channelId)
  const kindMark = kindMarkOf(l, channel)
  // The order matters: a channel without encryption is marked as open even if it is private. An
  // encrypted one is marked as private if it is, and otherwise has no note.
  const note = !encrypted ? l.channelMarkOpen : isPrivate ? l.channelMarkPrivate : undefined
  // Conditions that don't hold leave `false` in the array, which `filter(Boolean)` removes before
  // joining. Muted and unread don't exclude each other, so a muted channel with 3 unread messages
  // gets both classes.
  const classes = [list.row, style.row, muted && style.muted, unreadCount > 0 && style.unread]
  return (
    <button
      type="button"
      role="treeitem"
      data-row
      data-key={`channel-${channelId}`}
      tabIndex={-1}
      aria-current={selected || undefined}
      className={classes.filter(Boolean).join(' ')}
      onClick={() => place.openChannel(channelId)}
      onDoubleClick={() => channel.isVoice && channel.canConnect && home.voice.joinVoice({ communityId, channelId })}
      onKeyDown={(event) => moveWithKeys(event, (step) => stepChannel(home, channel, step))}
      onContextMenu={atPointer((at) => showChannelMenu(home, channel, at))}
    >
      <span className={style.name} data-tip={name}>
        {name}
      </span>
      <RowMark {...mainMarkOf(l, channel)} className={encrypted ? style.encrypted : style.open} />
      {kindMark && <RowMark {...kindMark} className={style.kind} />}
      {serverCanRead && (
        <RowMark
          Icon={ServerIcon}
          label={l.channelServerCanRead}
          dataKey="server-reads-icon"
          className={style.warning}
        />
      )}
      {channel.isVoice && <ChannelTablesMark home={home} channel={{ community: communityId, channel: channelId }} />}
      {muted && <MutedMark />}
      {note && (
        // the icon's label already tells screen readers that a channel is open
        <span aria-hidden={!encrypted} className={style.note}>
          {note}
        </span>
      )}
      <UnreadBadge count={unreadCount} mentions={mentionCount} />
    </button>
  )
})
