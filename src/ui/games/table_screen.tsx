/** The screen of a table. It gets the table's state from the controller, and shows it with the view for its kind of game. */
import Button from '@mui/material/Button'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import { type ComponentType, lazy, Suspense, useEffect, useRef } from 'react'
import type { GameKind, TableKey } from '../../games/model/games'
import type { TableView } from '../../games/model/table_view'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import type { TableActions, TableProps } from './table_actions'
import style from './table_screen.module.css'

const BoardTable = lazy(async () => ({ default: (await import('./boards/board_table')).BoardTable }))
const FreeTable = lazy(async () => ({ default: (await import('./free_table/free_table')).FreeTable }))
const PokerTable = lazy(async () => ({ default: (await import('./poker/poker_table')).PokerTable }))

/** The view for each kind of table, loaded when it is first needed. Role-play isn't offered yet. */
const views: Partial<Record<GameKind, ComponentType<TableProps>>> = {
  holdem: PokerTable,
  omaha: PokerTable,
  chess: BoardTable,
  checkers: BoardTable,
  backgammon: BoardTable,
  crazyEights: FreeTable,
  freeCards: FreeTable,
  freeDice: FreeTable,
  custom: FreeTable,
}

class TableScreenState extends ViewState {
  @observableRef accessor view: TableView | undefined

  constructor(
    private readonly table: TableKey,
    private readonly actions: TableActions,
  ) {
    super()
    this.view = actions.controller.table(table)
  }

  override start() {
    const { controller, say } = this.actions
    // the table may have changed since the constructor
    this.view = controller.table(this.table)
    this.own(
      controller.tableUpdates(this.table, (view) => {
        this.view = view
      }),
    )
    this.own(controller.notices(this.table, (text) => say(errorText(text))))
  }
}

/** The person has pressed "Open" beside a table that is open already: shows them where it is. */
const pointOut = (area: HTMLElement | null | undefined) => {
  if (!area || area.contains(area.ownerDocument.activeElement)) return
  area.focus()
  area.animate({ outline: ['3px solid var(--accent)', '3px solid transparent'], outlineOffset: ['-3px', '-3px'] }, 1000)
}

interface TableScreenProps {
  /**
   * The state belongs to one table, so give each its own screen with `key={tableText(table)}`. With a new object for the same
   * table, the screen takes the keyboard focus.
   */
  readonly table: TableKey
  readonly actions: TableActions
}

export const TableScreen = observer(({ table, actions }: TableScreenProps) => {
  const { view } = useViewState(() => new TableScreenState(table, actions))
  const l = useL()
  const screen = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: has to run when `table` is replaced by an equal object
  useEffect(() => pointOut(screen.current?.querySelector('section')), [table])
  const waiting = <p className={style.waiting}>{l.gameWaitingForTable}</p>
  const View = view && views[view.kind]
  if (view && !View) return <NotAvailable leave={actions.leave} />
  return (
    <main ref={screen} className={style.screen}>
      <Suspense fallback={waiting}>{view && View ? <View view={view} actions={actions} /> : waiting}</Suspense>
    </main>
  )
})

const NotAvailable = ({ leave }: Pick<TableActions, 'leave'>) => {
  const l = useL()
  return (
    <main className={`${style.screen} ${style.notAvailable}`} data-key="table-not-available">
      <p>{l.gameNotAvailable}</p>
      <Button variant="outlined" data-key="table-not-available-leave" onClick={leave}>
        {l.tableLeave}
      </Button>
    </main>
  )
}
