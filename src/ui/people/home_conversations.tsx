/** The list of the person's conversations: one row for each person and each group. */
import CallIcon from '@mui/icons-material/CallRounded'
import NewIcon from '@mui/icons-material/EditNoteRounded'
import GroupIcon from '@mui/icons-material/GroupsRounded'
import FriendsIcon from '@mui/icons-material/PeopleAltRounded'
import { observer } from 'mobx-react-lite'
import { VList } from 'virtua'
import { communityMuteKey, isMuted } from '../../background/mutes'
import { useL } from '../../l10n/use_l'
import { listKeys } from '../../toolkit/list_keys'
import { atPointer } from '../../toolkit/point'
import { showCommunityMenu } from '../communities/community_menu'
import type { HomeScreenState } from '../home/home_screen_state'
import list from '../parts/home_list.module.css'
import { IconAction } from '../parts/icon_action'
import { MutedMark, RowMark } from '../parts/row_mark'
import { UnreadBadge } from '../parts/unread_badge'
import style from './home_conversations.module.css'
import { type Conversation, conversationsOf } from './merged_conversations'
import { openProfile } from './open_profile'
import { StatusAvatar } from './presence'
import { newMessage } from './start_conversation'

interface ListProps {
  readonly home: HomeScreenState
}

/**
 * Leaves out closed conversations before the rest is turned into rows, so a closed one adds
 * neither a row nor unread messages to a row. Both the communities and the closed ids are read
 * while rendering, so a change to either updates the list.
 */
export const ConversationList = observer(({ home }: ListProps) => {
  const l = useL()
  const conversations = conversationsOf(
    home.data.communities.filter(({ communityId }) => !home.closedConversations.has(communityId)),
  )
  // The text for an empty list waits for `synced`: before that, no conversations may just mean
  // that they haven't arrived, and the paragraph stays blank. The entry for friends lies outside
  // the list, so it can be reached even without any conversation.
  return (
    <>
      <header className={list.header}>
        <div className={list.titles}>
          <h2 className={list.title}>{l.conversationsDirectMessages}</h2>
        </div>
        <IconAction data-key="new-message" label={l.conversationNewTitle} onClick={() => newMessage(home)}>
          <NewIcon />
        </IconAction>
      </header>
      <FriendsEntry home={home} />
      {conversations.length === 0 ? (
        <p className={style.empty}>{home.sync.synced && l.conversationsEmpty}</p>
      ) : (
        <div className={list.list} {...listKeys}>
          <VList data={conversations} tabIndex={-1} className={style.rows}>
            {(conversation) => (
              <ConversationRow key={conversation.view.communityId} home={home} conversation={conversation} />
            )}
          </VList>
        </div>
      )}
    </>
  )
})

/**
 * Stands above the conversations and behaves like one of their rows: it is marked as current while
 * the friends page is open, and its badge counts the requests that wait for an answer.
 */
const FriendsEntry = observer(({ home }: ListProps) => {
  const l = useL()
  // `friendsOpen || undefined` below drops the attribute altogether when the page is closed, where
  // false would be written out as 'false'. The count is passed as mentions too, which gives the
  // badge their colour.
  const { friendsOpen, pendingFriends } = home.friends
  return (
    <div className={style.friends}>
      <button
        type="button"
        data-key="friends-entry"
        aria-current={friendsOpen || undefined}
        className={`${list.row} ${list.person}`}
        onClick={() => home.friends.open()}
      >
        <span className={style.group}>
          <FriendsIcon sx={{ fontSize: '1.125rem' }} />
        </span>
        <span className={`${list.words} ${style.name}`}>{l.friendsTitle}</span>
        <UnreadBadge
          dataKey="friend-requests-badge"
          count={pendingFriends}
          mentions={pendingFriends}
          label={l.friendRequestsWaiting(pendingFriends)}
        />
      </button>
    </div>
  )
})

/**
 * One row of the list. Opening, muting, the menu and the mark for calls all go by the
 * `communityId` of `view`, while the badge takes `unread` from the conversation. Without a
 * `person` it is a group, which gets an icon and the number of people in place of a picture with a
 * status.
 */
const ConversationRow = observer(({ home, conversation }: ListProps & { readonly conversation: Conversation }) => {
  const l = useL()
  const { friends, place } = home
  const { view, person, unread } = conversation
  const { communityId, name, memberCount } = view
  // Muting only changes the look of the name and adds a mark: the badge still counts unread
  // messages.
  const muted = isMuted(communityMuteKey(communityId))
  // Undefined if no call is known for this conversation, and then there is no mark. Otherwise its
  // label joins the names of those who talk, such as 'Ann, Bob'.
  const callers = home.voiceRooms.calls.get(communityId)
  // `place` keeps its conversation while the friends page covers it. The row is therefore current
  // only if that page is closed too; otherwise this row and the entry for friends would both be
  // marked. `ClosedConversations` uses the same condition to tell whether a conversation is open.
  // Neither of the two buttons can be reached with Tab.
  return (
    <div className={style.conversation}>
      <button
        type="button"
        data-row
        data-key={`conversation-${communityId}`}
        tabIndex={-1}
        aria-current={(place.communityId === communityId && !friends.friendsOpen) || undefined}
        className={`${list.row} ${list.person}`}
        onClick={() => place.openConversation(communityId)}
        onContextMenu={atPointer((at) => showCommunityMenu(home, view, at))}
      >
        {person === undefined ? (
          <span className={style.group}>
            <GroupIcon sx={{ fontSize: '1.125rem' }} />
          </span>
        ) : (
          <StatusAvatar id={person} name={name} size={32} />
        )}
        <span className={list.words}>
          <span className={`${style.name} ${muted ? style.muted : ''}`}>{name}</span>
          {person === undefined && <span className={style.count}>{l.peopleCount(memberCount)}</span>}
        </span>
        {callers && (
          <RowMark
            Icon={CallIcon}
            label={l.callTalking(callers.map((one) => one.name).join(', '))}
            dataKey={`call-goes-on-${communityId}`}
          />
        )}
        {muted && <MutedMark />}
        {/* every message of a conversation is for the person, so the badge has the colour of mentions */}
        <UnreadBadge count={unread} mentions={unread} label={l.unreadMessages(unread)} />
      </button>
      {/* lies over the picture, because the row's button can't contain another one */}
      {person !== undefined && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={l.profileNamed(name)}
          data-tip={l.profileNamed(name)}
          className={style.portrait}
          onClick={() => openProfile(home, person)}
        />
      )}
    </div>
  )
})
