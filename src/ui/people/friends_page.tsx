/** The page with the person's friends and friend requests, which fills the centre of the home screen. */

import MessageIcon from '@mui/icons-material/ChatBubbleOutlineRounded'
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import FriendsIcon from '@mui/icons-material/PeopleAltRounded'
import TextField from '@mui/material/TextField'
import { observer } from 'mobx-react-lite'
import type { FormEvent } from 'react'
import { VList } from 'virtua'
import { presenceOf } from '../../background/presence'
import * as core from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { isOnThisMachine } from '../../platform/this_machine'
import type { Action } from '../../toolkit/actions'
import { bindText } from '../../toolkit/bind'
import { showMenu } from '../../toolkit/menu'
import { useViewState } from '../../toolkit/view_state'
import { ChannelsToggle } from '../channels/panel_toggles'
import type { CentreView } from '../home/centre_view'
import type { HomeScreenState } from '../home/home_screen_state'
import dialog from '../parts/app_dialog.module.css'
import { BusyButton } from '../parts/busy_button'
import { IconAction } from '../parts/icon_action'
import { serverName } from '../parts/server_name'
import { WhenFetched } from '../parts/when_fetched'
import style from './friends_page.module.css'
import { FriendsPageState, type FriendTab } from './friends_page_state'
import { openProfile } from './open_profile'
import { StatusAvatar, statusText } from './presence'
import { messagePerson } from './start_conversation'

interface PageProps {
  readonly home: HomeScreenState
}

interface PartProps extends PageProps {
  readonly state: FriendsPageState
}

/**
 * The tab, the typed address and the running actions belong to this page's own state, while the
 * list of people comes from `home.friends`, which other parts of the home screen read too.
 */
const FriendsPage = observer(({ home }: PageProps) => {
  const state = useViewState(() => new FriendsPageState(home.friends))
  const l = useL()
  // One text for each tab. The online tab has two: if there are friends but all are offline, it
  // says that nobody is online; if the list has only requests or blocked people, it says that
  // there are no friends yet.
  const empty = {
    online: home.friends.list.value?.some(({ relation }) => relation === 'friend')
      ? l.friendsEmptyOnline
      : l.friendsEmptyAll,
    all: l.friendsEmptyAll,
    pending: l.friendsEmptyPending,
    blocked: l.friendsEmptyBlocked,
  }
  // The form stands outside `WhenFetched`, so an address can be sent whatever the state of the
  // list. The rows are in a virtual list, which renders only those near the visible part, so a row
  // must not keep state that has to outlast scrolling.
  return (
    <main data-key="friends-page" className={style.page}>
      <header className={style.header}>
        {home.panels.channelsToggleShown && <ChannelsToggle home={home} />}
        <FriendsIcon className={style.icon} />
        <h1 className={style.title}>{l.friendsTitle}</h1>
        <Tabs home={home} state={state} />
      </header>
      <AddFriend home={home} state={state} />
      <WhenFetched fetched={home.friends.list}>
        {() =>
          state.shown.length === 0 ? (
            <p role="status" className={style.empty}>
              {empty[state.tab]}
            </p>
          ) : (
            <VList data={state.shown} className={style.list}>
              {(friend) => <FriendRow key={friend.id} home={home} state={state} friend={friend} />}
            </VList>
          )
        }
      </WhenFetched>
    </main>
  )
})

/**
 * The count appears only on the tab for requests, and only above zero: 'Pending (1)', but plain
 * 'Pending' for none.
 */
const tabLabel = (l: L, tab: FriendTab, pending: number) => {
  if (tab === 'online') return l.friendsTabOnline
  if (tab === 'all') return l.friendsTabAll
  if (tab === 'blocked') return l.friendsTabBlocked
  return pending > 0 ? `${l.friendsTabPending} (${pending})` : l.friendsTabPending
}

/**
 * Takes the tabs from the state, since the one for blocked people comes and goes. The count is
 * that of `home.friends`, the same one that the entry in the conversation list shows.
 */
const Tabs = observer(({ home, state }: PartProps) => {
  const l = useL()
  return (
    <div className={style.tabs}>
      {state.tabs.map((tab) => (
        <button
          key={tab}
          type="button"
          data-key={`friends-${tab}`}
          aria-pressed={state.tab === tab}
          className={style.tab}
          onClick={() => {
            // Leaving the tab for blocked people also removes it from the row if nobody is
            // blocked, because `tabs` keeps an empty one only while it is open.
            state.tab = tab
          }}
        >
          {tabLabel(l, tab, home.friends.pendingFriends)}
        </button>
      ))}
    </div>
  )
})

/**
 * The message below the field isn't only about addresses: `FriendsPageState.run` sets it for the
 * rows' actions too, so a failed acceptance or a finished unblocking is reported here.
 */
const AddFriend = observer(({ home, state }: PartProps) => {
  const l = useL()
  const { message, messageIsError } = state
  const submit = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Covers both Enter and the button. An address of nothing but spaces is ignored there, and the
    // typed text stays in the field until the request has succeeded.
    state.add()
  }
  // The example host in the translated placeholder is replaced by the name of the person's own
  // server; a translation without exactly that host is shown unchanged. Failures get the role
  // 'alert' and successes 'status', so that screen readers announce a failure more urgently.
  return (
    <form className={style.add} onSubmit={submit}>
      <h2 className={style.heading}>{l.friendAddExplain}</h2>
      <div className={style.address}>
        <TextField
          data-key="add-friend"
          fullWidth
          placeholder={l.friendAddressExample.replace('home.velwyn.example', serverName(home.ownHome.server))}
          {...bindText(state, 'address')}
          slotProps={{
            htmlInput: {
              'aria-label': l.friendAddExplain,
              autoComplete: 'off',
              spellCheck: false,
              autoCapitalize: 'none',
            },
          }}
        />
        <BusyButton type="submit" data-key="add-friend-send" variant="contained" busy={state.isAdding}>
          {l.friendRequestSend}
        </BusyButton>
      </div>
      {isOnThisMachine(home.ownHome.server) && <p className={dialog.note}>{l.accountOnlyHere}</p>}
      {message !== undefined && (
        <p role={messageIsError ? 'alert' : 'status'} className={messageIsError ? style.error : style.done}>
          {message}
        </p>
      )}
    </form>
  )
})

interface RowProps extends PartProps {
  readonly friend: core.FriendView
}

/**
 * The presence is looked up only for friends: for the other relations the line under the name
 * explains the relation itself.
 */
const stateText = (l: L, { id, relation }: core.FriendView) => {
  if (relation === 'incoming') return l.friendRequestWants
  if (relation === 'blocked') return l.friendBlockedExplain
  return relation === 'outgoing' ? l.friendRequestSent : statusText(l, presenceOf(id))
}

/**
 * The picture and the words share one `open`. For a blocked person it is undefined, which disables
 * the button and leaves the picture without an action.
 */
const FriendRow = observer(({ home, state, friend }: RowProps) => {
  const l = useL()
  const { id, name } = friend
  // the core may know nothing but the name of a blocked person, so there is no profile to open
  const open = friend.relation === 'blocked' ? undefined : () => openProfile(home, id)
  return (
    <div data-key={`friend-${id}`} className={style.row}>
      <StatusAvatar id={id} name={name} size={36} ring="var(--background)" onTap={open} />
      {/* Tab leaves it out, because the picture is a button that does the same */}
      <button type="button" tabIndex={-1} disabled={!open} className={style.who} onClick={open}>
        <span className={style.name}>{name}</span>
        <span className={style.state}>{stateText(l, friend)}</span>
      </button>
      <div className={style.actions}>
        <RowActions home={home} state={state} friend={friend} />
      </div>
    </div>
  )
})

/**
 * The relation decides which buttons a row has. Each action here that changes it goes through
 * `state.run` under the person's id, which marks only this row as busy, so accepting and declining
 * are busy together while other rows stay usable. Afterwards `run` refreshes the list, and the new
 * relation brings other buttons or takes the row off the tab.
 */
const RowActions = observer(({ home, state, friend }: RowProps) => {
  const l = useL()
  const { id: userId, name, relation } = friend
  const busy = state.isBusy(userId)
  // One call to the core serves three cases: declining a request, cancelling one that was sent,
  // and removing a friend.
  const drop = () => state.run(userId, () => core.dropFriend({ userId }))
  if (relation === 'incoming') {
    const accept = () => state.run(userId, () => core.acceptFriend({ userId }))
    return (
      <>
        <BusyButton data-key="friend-accept" variant="contained" size="small" busy={busy} onClick={accept}>
          {l.friendAccept}
        </BusyButton>
        <BusyButton data-key="friend-decline" variant="outlined" size="small" busy={busy} onClick={drop}>
          {l.friendDecline}
        </BusyButton>
      </>
    )
  }
  if (relation === 'outgoing') {
    return (
      <BusyButton data-key="friend-cancel" variant="outlined" size="small" busy={busy} onClick={drop}>
        {l.friendCancelRequest}
      </BusyButton>
    )
  }
  if (relation === 'blocked') {
    // Passes a text for success, unlike the other actions in the rows. Those end with no message
    // if they succeed, since `run` clears the previous one and has nothing to put in its place.
    const unblock = () => state.run(userId, () => core.setBlocked({ userId, blocked: false }), tr.memberUnblocked(name))
    return (
      <BusyButton data-key="friend-unblock" variant="outlined" size="small" busy={busy} onClick={unblock}>
        {l.memberUnblock}
      </BusyButton>
    )
  }
  // Only friends get this far, as the branches above have returned for the three other relations.
  // Removing and blocking are in a menu, away from the button that is used most.
  const more: readonly Action[] = [
    { key: 'remove', label: tr.friendRemove, run: drop },
    {
      key: 'block',
      label: tr.memberBlock,
      run: () => state.run(userId, () => core.blockPerson({ userId })),
      danger: true,
    },
  ]
  return (
    <>
      <IconAction data-key="friend-message" label={l.profileMessage} onClick={() => messagePerson(home, userId)}>
        <MessageIcon />
      </IconAction>
      <IconAction
        data-key="friend-more"
        label={l.personMoreActions(name)}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => showMenu(currentTarget, more, name)}
      >
        <MoreIcon />
      </IconAction>
    </>
  )
})

/**
 * Ties the page to `home.friends`: it applies as long as `friendsOpen` is true, and closing it
 * goes through the same object, so no second flag has to be kept in step.
 */
export const friendsView: CentreView = {
  applies: ({ friends }) => friends.friendsOpen,
  View: FriendsPage,
  close: ({ friends }) => friends.close(),
  hidesThreadAndMembers: true,
  showsWatchedStream: true,
}
