/**
 * The screen of Texas Hold'em and Omaha tables: the felt, the person's moves below it, and the log of the hand beside it or
 * behind a button.
 */
import LogIcon from '@mui/icons-material/NotesOutlined'
import WatchersIcon from '@mui/icons-material/VisibilityOutlined'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect } from 'react'
import type { Player } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { showDialog, showSheet } from '../../../toolkit/launchers'
import { useSize } from '../../../toolkit/use_size'
import { useViewState } from '../../../toolkit/view_state'
import { AppDialog } from '../../parts/app_dialog'
import { Avatar } from '../../parts/avatar'
import { formatChips } from '../pieces/chip_amount'
import type { TableProps } from '../table_actions'
import { TableArea } from '../table_area'
import { TableButton } from '../table_button'
import { TableHeader } from '../table_header'
import { leavePoker } from './leave_poker'
import { PokerActions } from './poker_actions'
import { PokerFelt } from './poker_felt'
import { pressPokerKey } from './poker_keys'
import { PokerSidePanel } from './poker_side_panel'
import panel from './poker_side_panel.module.css'
import style from './poker_table.module.css'
import { isPokerTable, PokerTableState, type PokerTableView } from './poker_table_state'

/** Widths of the table itself, which may have other columns beside it. */
const narrowBelow = 700
/**
 * From this width the log stands beside the felt. Below it, a button opens the log in a sheet.
 */
const panelFrom = 1100
/** In lower windows, the controls for the amount are hidden until the person opens them. */
const lowBelow = { narrow: 700, wide: 560 }

/**
 * Gets the list as it was when the button was drawn, so an open dialog doesn't follow people who
 * come and go.
 */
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

/**
 * Hands over the state, not the current view, so that the log in the sheet keeps growing while it
 * is open.
 */
const showHandLog = (state: PokerTableState) =>
  showSheet(() => (
    <div className={panel.sheet}>
      <PokerSidePanel state={state} />
    </div>
  ))

interface PokerProps extends TableProps {
  readonly view: PokerTableView
}

/**
 * Connects the parts of the screen. The felt draws straight from the view, while the side panel,
 * the actions and the keys share one state, which holds the chosen amount. The measured size
 * decides where the log and the buttons go.
 */
const Poker = observer(({ view, actions }: PokerProps) => {
  const state = useViewState(() => new PokerTableState(view, actions))
  // The state outlives single views, because the amount that the person has chosen must survive an
  // update. Each new view is put into it after rendering but before the browser paints, so the
  // parts that read the state don't visibly lag behind the felt.
  useLayoutEffect(() => {
    state.view = view
  }, [state, view])
  const [measured, size] = useSize()
  const l = useL()
  const { watchers, poker } = view
  // Until the first measurement, the table counts as wide enough for the panel, and its height as
  // unlimited.
  const width = size?.width ?? panelFrom
  const isNarrow = width < narrowBelow
  // Narrow tables count as low sooner: a height of 600 is low at a width of 500, but not at 900.
  const isLow = (size?.height ?? Number.POSITIVE_INFINITY) < lowBelow[isNarrow ? 'narrow' : 'wide']
  // the header has no room for the blinds and all buttons, so they get a strip of their own
  const hasStrip = isNarrow && !isLow
  // The same button goes into the strip or the header, never both, because hasStrip decides. With
  // no watchers this is false and draws nothing.
  const watchersButton = watchers.length > 0 && (
    <TableButton
      name="table-watchers"
      label={l.liveWatchers(watchers.length)}
      icon={<WatchersIcon />}
      onPress={() => showDialog(() => <Watchers watchers={watchers} />)}
    />
  )
  // The strip always includes it, since a table with a strip is narrower than 700 and has no side
  // panel.
  const logButton = (
    <TableButton name="poker-log-button" label={l.pokerHandLog} icon={<LogIcon />} onPress={() => showHandLog(state)} />
  )
  // Keys are handled for the whole table. pressPokerKey skips events whose default was already
  // prevented, so a control inside can keep a key for itself.
  return (
    <TableArea onKeyDown={(event) => pressPokerKey(state, event)}>
      <div ref={measured} className={style.table}>
        <TableHeader view={view} actions={actions} onLeave={() => leavePoker(state)}>
          {!hasStrip && watchersButton}
          {!hasStrip && width < panelFrom && logButton}
        </TableHeader>
        <div className={style.middle}>
          <PokerFelt view={view} isNarrow={isNarrow} isLow={isLow} />
          {width >= panelFrom && <PokerSidePanel state={state} />}
        </div>
        {hasStrip && (
          <div className={style.strip}>
            <span className={style.about}>
              {l.pokerBlinds({ smallBlind: formatChips(poker.small), bigBlind: formatChips(poker.big) })}
              {poker.hand > 0 && ` · ${l.pokerHandNumber(poker.hand)}`}
            </span>
            {watchersButton}
            {logButton}
          </div>
        )}
        <PokerActions state={state} isLow={isLow} />
      </div>
    </TableArea>
  )
})

/**
 * Makes sure that the view has poker data before Poker is drawn, since Poker and its state read
 * view.poker without checking. Until then a waiting text is shown.
 */
export const PokerTable = ({ view, actions }: TableProps) => {
  const l = useL()
  return isPokerTable(view) ? <Poker view={view} actions={actions} /> : <p>{l.gameWaitingForTable}</p>
}
