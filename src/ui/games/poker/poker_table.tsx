/** A table of Texas Hold'em or Omaha: the felt, the person's moves below it, and the hand so far beside it or behind a button. */
import LogIcon from '@mui/icons-material/NotesOutlined'
import WatchersIcon from '@mui/icons-material/VisibilityOutlined'
import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect, useRef } from 'react'
import type { Player } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { showDialog, showSheet } from '../../../toolkit/launchers'
import { useSize } from '../../../toolkit/use_size'
import { useViewState } from '../../../toolkit/view_state'
import { AppDialog } from '../../parts/app_dialog'
import { Avatar } from '../../parts/avatar'
import { formatChips } from '../pieces/chip_amount'
import type { TableProps } from '../table_actions'
import { TableButton } from '../table_button'
import { TableHeader } from '../table_header'
import { PokerActions } from './poker_actions'
import { PokerFelt } from './poker_felt'
import { pressPokerKey } from './poker_keys'
import { PokerSidePanel } from './poker_side_panel'
import panel from './poker_side_panel.module.css'
import style from './poker_table.module.css'
import { isPokerTable, PokerTableState, type PokerTableView } from './poker_table_state'

/** Of the table itself, which may have other columns beside it. */
const narrowBelow = 700
const panelFrom = 1100

const Watchers = ({ watchers }: { readonly watchers: readonly Player[] }) => {
  const l = useL()
  return (
    <AppDialog title={l.liveWatchers(watchers.length)}>
      <ul className={style.watchers}>
        {watchers.map(({ slot, account, name }) => (
          <li key={slot}>
            <Avatar id={account} name={name} size={28} />
            {name}
          </li>
        ))}
      </ul>
    </AppDialog>
  )
}

const showHandLog = (state: PokerTableState) =>
  showSheet(() => (
    <div className={panel.sheet}>
      <PokerSidePanel state={state} />
    </div>
  ))

interface PokerProps extends TableProps {
  readonly view: PokerTableView
}

const Poker = observer(({ view, actions }: PokerProps) => {
  const state = useViewState(() => new PokerTableState(view, actions))
  useLayoutEffect(() => {
    state.view = view
  }, [state, view])
  const table = useRef<HTMLElement>(null)
  // the keys work without a click, and when the button that was pressed can't be pressed any more
  useEffect(() => table.current?.focus({ preventScroll: true }), [])
  useEffect(() => {
    const focused = document.activeElement
    if (focused === document.body || focused?.matches(':disabled')) table.current?.focus({ preventScroll: true })
  })
  const [measured, size] = useSize()
  const l = useL()
  const { watchers, poker } = view
  const width = size?.width ?? panelFrom
  const isNarrow = width < narrowBelow
  const watchersButton = watchers.length > 0 && (
    <TableButton
      name="table-watchers"
      label={l.liveWatchers(watchers.length)}
      icon={<WatchersIcon />}
      onPress={() => showDialog(() => <Watchers watchers={watchers} />)}
    />
  )
  const logButton = (
    <TableButton name="poker-log-button" label={l.pokerHandLog} icon={<LogIcon />} onPress={() => showHandLog(state)} />
  )
  return (
    <section
      ref={table}
      tabIndex={-1}
      aria-label={l.pokerTableLabel}
      className={style.table}
      onKeyDown={(event) => pressPokerKey(state, event)}
    >
      <TableHeader view={view} actions={actions}>
        {!isNarrow && watchersButton}
        {!isNarrow && width < panelFrom && logButton}
        <TableButton name="table-leave" label={l.tableLeave} danger onPress={actions.leave} />
      </TableHeader>
      <div ref={measured} className={style.middle}>
        <PokerFelt view={view} isNarrow={isNarrow} />
        {width >= panelFrom && <PokerSidePanel state={state} />}
      </div>
      {isNarrow && (
        <div className={style.strip}>
          <span className={style.about}>
            {l.pokerBlinds({ smallBlind: formatChips(poker.small), bigBlind: formatChips(poker.big) })} ·{' '}
            {l.pokerHandNumber(poker.hand)}
          </span>
          {watchersButton}
          {logButton}
        </div>
      )}
      <PokerActions state={state} />
    </section>
  )
})

export const PokerTable = ({ view, actions }: TableProps) => {
  const l = useL()
  return isPokerTable(view) ? <Poker view={view} actions={actions} /> : <p>{l.gameWaitingForTable}</p>
}
