/** The leftmost column: direct messages, a tile for each community, and buttons to add, discover and join communities. */
import AddIcon from '@mui/icons-material/AddRounded'
import MentionsIcon from '@mui/icons-material/AlternateEmailRounded'
import CallIcon from '@mui/icons-material/CallRounded'
import DirectIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import DiscoverIcon from '@mui/icons-material/ExploreOutlined'
import LinkIcon from '@mui/icons-material/LinkRounded'
import InvitesIcon from '@mui/icons-material/MailOutlineRounded'
import { observer } from 'mobx-react-lite'
import type { MouseEvent, ReactNode } from 'react'
import { communityMuteKey, isMuted } from '../../background/mutes'
import type { CommunityView, VoicePersonView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import type { Action } from '../../toolkit/actions'
import { listKeys } from '../../toolkit/list_keys'
import { showMenu } from '../../toolkit/menu'
import { atPointer } from '../../toolkit/point'
import { openInbox } from '../chat/inbox'
import type { HomeScreenState } from '../home/home_screen_state'
import { useCommunityIcon } from '../parts/pictures'
import { SizedPicture } from '../parts/sized_picture'
import { UnreadBadge, unreadText } from '../parts/unread_badge'
import { discover, joinByLink, newCommunity, openInvites } from './community_dialogs'
import { showCommunityMenu } from './community_menu'
import style from './community_rail.module.css'

interface RailProps {
  readonly home: HomeScreenState
}

/**
 * The list of communities holds conversations too, so it is split by kind: real communities get a
 * tile, and the rest are counted together on the button for direct messages. As an observer, the
 * rail is drawn again when observable state that it read has changed.
 */
export const CommunityRail = observer(({ home }: RailProps) => {
  const l = useL()
  const { data, friends, place, sync } = home
  // Everything that isn't a community counts as a conversation, so a new kind would land here and
  // get no tile.
  const conversations = data.communities.filter(({ kind }) => kind !== 'community')
  // Friend requests are added to this sum for the badge. Two conversations with 2 and 3 unread
  // messages and 1 pending friend give 6.
  const unreadMessages = conversations.reduce((sum, { unreadCount }) => sum + unreadCount, 0)
  return (
    <nav className={style.rail} data-key="community-rail" aria-label={l.communities} {...listKeys}>
      <RailButton
        dataKey="direct-home"
        label={l.conversationsDirectMessages}
        icon={<DirectIcon fontSize="small" />}
        count={unreadMessages + friends.pendingFriends}
        badgeKey="dm-badge"
        callers={home.voiceRooms.callers}
        open={place.inDirect}
        onClick={() => place.showDirect()}
      />
      <hr className={style.divider} />
      <div className={style.communities}>
        {data.communities.map(
          (community) =>
            community.kind === 'community' && (
              <CommunityTile key={community.communityId} home={home} community={community} />
            ),
        )}
        <RailButton
          dataKey="add-community"
          label={l.communityAddTitle}
          icon={<AddIcon fontSize="small" />}
          outlined
          onClick={({ currentTarget }) => showMenu(currentTarget, addCommunityActions(home), tr.communityAddTitle)}
        />
        <RailButton
          dataKey="discover"
          label={l.discoverCommunities}
          icon={<DiscoverIcon fontSize="small" />}
          onClick={() => discover(home)}
        />
      </div>
      <RailButton
        dataKey="mentions-inbox"
        label={l.mentionsTitle}
        icon={<MentionsIcon fontSize="small" />}
        onClick={() => openInbox(home)}
      />
      <RailButton
        dataKey="invites"
        label={l.invitesTitle}
        icon={<InvitesIcon fontSize="small" />}
        count={sync.invites.length}
        onClick={() => openInvites(home)}
      />
    </nav>
  )
})

/**
 * Called on a click, so the labels are looked up in the language of that moment, and the constant
 * may be declared below the rail that uses it.
 */
const addCommunityActions = (home: HomeScreenState): readonly Action[] => [
  { key: 'create', label: tr.communityCreate, icon: <AddIcon />, run: () => newCommunity(home) },
  { key: 'join', label: tr.communityAddByLink, icon: <LinkIcon />, run: () => joinByLink(home) },
]

interface TileProps extends RailProps {
  readonly community: CommunityView
}

/**
 * An observer of its own, so a change in the observable state that only this tile reads doesn't
 * need the whole rail to be drawn again.
 */
const CommunityTile = observer(({ home, community }: TileProps) => {
  const l = useL()
  const { communityId, name, initials, unreadCount, mentionCount } = community
  const { place } = home
  // Without an icon the tile shows the initials. They are hidden from screen readers, since the
  // button's label already has the name.
  const icon = useCommunityIcon(communityId)
  // The key is made in the same way as for the mute entry of the community's menu. Both have to
  // agree, or muting there wouldn't show here.
  const muted = isMuted(communityMuteKey(communityId))
  // Both conditions are needed: while direct messages are shown, no tile is marked as open, even
  // if the place still has this community's ID.
  const open = !place.inDirect && place.communityId === communityId
  // Muting is visible only as a style, so it is added to the spoken name as well. The tooltip
  // keeps the plain name. Unread messages and mentions are passed separately, and unreadText turns
  // both into the words that replace the bare number.
  return (
    <RailItem
      name={muted ? `${name}, ${l.muteStateMuted}` : name}
      unread={unreadCount}
      mentions={mentionCount}
      spokenCount={unreadText(l, unreadCount, mentionCount)}
    >
      {(spoken) => (
        <button
          type="button"
          data-tip={name}
          data-tip-side
          data-row
          data-key={`community-${communityId}`}
          tabIndex={-1}
          aria-label={spoken}
          aria-current={open || undefined}
          className={`${style.tile} ${muted ? style.muted : ''}`}
          onClick={() => place.openCommunity(communityId)}
          onContextMenu={atPointer((at) => showCommunityMenu(home, community, at))}
        >
          {icon ? (
            <SizedPicture bytes={icon} width={48} height={48} className={style.picture} />
          ) : (
            <span aria-hidden="true">{initials}</span>
          )}
        </button>
      )}
    </RailItem>
  )
})

/**
 * What the rail's fixed buttons need. Those without a count, callers or an open state leave these
 * out, and RailItem then fills in 0 and an empty list.
 */
interface RailButtonProps {
  readonly dataKey: string
  readonly label: string
  readonly icon: ReactNode
  /**
   * Gets the event because the button for adding a community anchors its menu to the clicked
   * element.
   */
  readonly onClick: (event: MouseEvent<HTMLElement>) => void
  /** Shown as a badge if it is above 0, in the colour of mentions. */
  readonly count?: number
  /**
   * The data-key of the badge itself, separate from that of the button.
   */
  readonly badgeKey?: string
  /** People in a call there. */
  readonly callers?: readonly VoicePersonView[]
  /**
   * If false or left out, aria-current is omitted altogether.
   */
  readonly open?: boolean
  /**
   * Replaces the usual button style, rather than adding to it.
   */
  readonly outlined?: boolean
}

/**
 * The count is passed both as unread and as mentions, which is what gives the badge its colour. No
 * spoken text is passed, so with 3 invites the label is joined with just "3".
 */
const RailButton = ({ dataKey, label, icon, onClick, count, badgeKey, callers, open, outlined }: RailButtonProps) => (
  <RailItem name={label} unread={count} mentions={count} badgeKey={badgeKey} callers={callers}>
    {(spoken) => (
      <button
        type="button"
        data-tip={label}
        data-tip-side
        data-row
        data-key={dataKey}
        tabIndex={-1}
        aria-label={spoken}
        aria-current={open || undefined}
        className={`${style.tile} ${outlined ? style.outlined : style.button}`}
        onClick={onClick}
      >
        {icon}
      </button>
    )}
  </RailItem>
)

/**
 * The item works out the full label, but the button belongs to the caller. So children is a
 * function: it receives the finished label and must put it on its button, or the count and the
 * call stay unspoken.
 */
interface RailItemProps {
  readonly name: string
  readonly unread?: number
  readonly mentions?: number
  /** The badge for screen readers, such as "3 unread messages". By default they read only the number. */
  readonly spokenCount?: string
  readonly badgeKey?: string
  readonly callers?: readonly VoicePersonView[]
  readonly children: (spoken: string) => ReactNode
}

/** Puts the badge and the call icon on a tile, and adds their meaning to the label for screen readers. */
const RailItem = (props: RailItemProps) => {
  // The order matters here: the default of spokenCount uses unread, which has to be read from the
  // props before it.
  const { name, unread = 0, mentions = 0, spokenCount = String(unread), badgeKey, callers = [], children } = props
  const l = useL()
  // False if nobody is in a call. The same value decides below whether the call icon is drawn, so
  // the icon and the spoken text can't disagree.
  const talking = callers.length > 0 && l.callTalking(callers.map((one) => one.name).join(', '))
  // Drops the parts that don't apply. With 3 unread and no callers the value is "3"; with callers
  // too, their text follows after a comma; with neither it is empty and the plain name is used.
  const value = [unread > 0 && spokenCount, talking].filter(Boolean).join(', ')
  return (
    <div className={style.item}>
      {children(value === '' ? name : l.labelValue({ label: name, value }))}
      <span aria-hidden="true" className={style.badge}>
        <UnreadBadge count={unread} mentions={mentions} dataKey={badgeKey} />
      </span>
      {talking && <CallIcon data-key="call-goes-on" className={style.call} />}
    </div>
  )
}
