/** The column with the open community's members: its owner, people with a rank, others, and people who are offline. */
import MoreIcon from '@mui/icons-material/MoreVertRounded'
import { computed } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useReducer } from 'react'
import { VList } from 'virtua'
import { presenceOf } from '../../background/presence'
import type { MemberView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { formatEnd } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { listKeys } from '../../toolkit/list_keys'
import { atPointer } from '../../toolkit/point'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { BotTag } from '../bots/bot_tag'
import type { HomeScreenState } from '../home/home_screen_state'
import { tonedRoleColor } from '../palette'
import list from '../parts/home_list.module.css'
import { IconAction } from '../parts/icon_action'
import { showMemberMenu } from './member_menu'
import style from './member_panel.module.css'
import { memberSections } from './member_sections'
import { openProfile } from './open_profile'
import { StatusAvatar } from './presence'

interface PanelProps {
  readonly home: HomeScreenState
}

/** A heading, or a member. */
type Row = string | { readonly member: MemberView; readonly away: boolean }

/**
 * Turns the members into one flat list of headings and rows, because the virtual list below takes
 * a single array.
 */
class MemberPanelState extends ViewState {
  constructor(private readonly home: HomeScreenState) {
    super()
  }

  @computed get rows(): readonly Row[] {
    const { members } = this.home.data
    const { owners, ranked, others, offline } = memberSections(
      members,
      ({ userId }) => presenceOf(userId) !== 'offline',
    )
    // in a large community, the list of members is still loading: count those that are missing as offline
    const missing = Math.max(0, (this.home.place.currentCommunity?.memberCount ?? 0) - members.length)
    // A group without members gives no rows at all, so its heading disappears too. `away` is set
    // only for the offline group.
    const section = (heading: string, members: readonly MemberView[], away = false): readonly Row[] =>
      members.length === 0 ? [] : [heading, ...members.map((member) => ({ member, away }))]
    // The offline heading can name more people than there are rows below it. With a member count
    // of 500 and 200 loaded, 150 of them offline, it says 450 and 150 rows follow.
    return [
      ...section(tr.membersOwnerHeading, owners),
      ...section(tr.membersRolesHeading(ranked.length), ranked),
      ...section(tr.membersHeading(others.length), others),
      ...section(tr.membersOfflineHeading(offline.length + missing), offline, true),
    ]
  }
}

/**
 * The virtual list keeps only the rows near the visible part in the page, so large communities
 * stay quick to draw. A row that is a string is drawn as a heading, and its text is also its key.
 */
export const MemberPanel = observer(({ home }: PanelProps) => {
  const state = useViewState(() => new MemberPanelState(home))
  const l = useL()
  return (
    <aside aria-label={l.membersTitle} data-key="member-panel" className={`${list.panel} ${style.panel}`}>
      <div className={list.list} {...listKeys}>
        <VList data={state.rows} tabIndex={-1} className={style.rows}>
          {(row) =>
            typeof row === 'string' ? (
              <h3 key={row} className={`${list.heading} ${style.heading}`}>
                {row}
              </h3>
            ) : (
              <MemberRow key={row.member.userId} home={home} {...row} />
            )
          }
        </VList>
      </div>
    </aside>
  )
})

/** Arrow keys on a row's menu button work as if the row itself had the focus. Shift+Tab returns to the row. */
const backToRow = (event: KeyboardEvent) => {
  const isBack = event.key === 'Tab' && event.shiftKey
  // Other keys, such as Enter, keep their usual effect on the menu button.
  if (!isBack && !event.key.startsWith('Arrow')) return
  // The row's main button has to stay directly before the menu button in `MemberRow`, because it
  // is found by its position.
  const row = event.currentTarget.previousElementSibling
  if (row instanceof HTMLElement) row.focus()
  // An arrow key goes on to the list's own key handler, which now finds the focus on the row.
  if (!isBack) return
  // The focus has already moved. Without this, the browser would handle Shift+Tab as well and move
  // on from the row.
  event.preventDefault()
  event.stopPropagation()
}

/** Browsers run timers that are longer than this immediately. */
const longestTimer = 2 ** 31 - 1

/** Whether a time is in the future. The view is drawn again when it has passed. */
const useIsInFuture = (time: number) => {
  // The number itself is never read. Raising it is just a way to draw the view again.
  const [, drawAgain] = useReducer((times: number) => times + 1, 0)
  const left = time - Date.now()
  // There is no dependency list on purpose: each drawing clears the old timer and starts one for
  // the time that is left now. For an end in 30 days, the first timer stops at the limit of about
  // 24.8 days, the view is drawn again, and a second timer covers the other 5.2 days.
  useEffect(() => {
    // A time that has passed, such as 0, needs no timer.
    if (left <= 0) return
    const timer = setTimeout(drawAgain, Math.min(left, longestTimer))
    return () => clearTimeout(timer)
  })
  return left > 0
}

interface MemberRowProps extends PanelProps {
  readonly member: MemberView
  readonly away: boolean
}

/**
 * Draws one member as two buttons side by side, since a button can't contain another: the first
 * opens the profile, the second the menu. The person's own row has no menu, neither by right click
 * nor by button.
 */
const MemberRow = observer(({ home, member, away }: MemberRowProps) => {
  const l = useL()
  const { userId, name, botKind, isSelf, rankLabel, rankHidden, nameColor, timeoutUntil } = member
  const isTimedOut = useIsInFuture(timeoutUntil)
  // an owner's rank is hidden, because the heading names it; the heading of people who are offline doesn't
  const rankOfOwner = away ? l.profileOwner : ''
  // An owner who is online gets an empty text and so no rank line, while an offline owner gets the
  // owner label. Everybody else shows their own rank label, if it isn't empty.
  const rank = rankHidden ? rankOfOwner : rankLabel
  const words = (
    <>
      <StatusAvatar id={userId} name={name} size={32} />
      <span className={list.words}>
        <span className={style.who}>
          <span className={style.name} style={{ color: tonedRoleColor(nameColor) }}>
            {isSelf ? l.memberYouSuffix(name) : name}
          </span>
          <BotTag kind={botKind} />
        </span>
        {rank !== '' && <span className={style.rank}>{rank}</span>}
        {isTimedOut && <span className={style.timeout}>{l.timeoutUntil(formatEnd(timeoutUntil, l))}</span>}
      </span>
    </>
  )
  return (
    <div className={`${list.row} ${list.person} ${style.row} ${away ? style.away : ''}`}>
      <button
        type="button"
        data-row
        data-key={`member-${userId}`}
        tabIndex={-1}
        className={style.person}
        onClick={() => openProfile(home, userId)}
        onContextMenu={atPointer((at) => !isSelf && showMemberMenu(home, member, at))}
      >
        {words}
      </button>
      {!isSelf && (
        <IconAction
          data-key={`member-menu-${userId}`}
          label={l.memberManage(name)}
          aria-haspopup="menu"
          className={style.more}
          onKeyDown={backToRow}
          onClick={({ currentTarget }) => showMemberMenu(home, member, currentTarget)}
        >
          <MoreIcon />
        </IconAction>
      )}
    </div>
  )
})
