/** The screen of chess, checkers and backgammon tables: the board between its players, and beside it what else they can do. */
import type { Player, TableView } from '../../../games/model/table_view'
import { isGone, mySeatIndex } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { Avatar } from '../../parts/avatar'
import { confirm } from '../../parts/confirmation'
import type { TableProps } from '../table_actions'
import { TableButton } from '../table_button'
import { TableHeader } from '../table_header'
import { BackgammonBoard } from './backgammon_board'
import { BoardClock } from './board_clock'
import { BoardPanel } from './board_panel'
import style from './board_table.module.css'
import { CheckersBoard } from './checkers_board'
import { ChessBoard } from './chess_board'

const Board = (props: TableProps) => {
  const { chess, checkers, backgammon } = props.view
  if (chess) return <ChessBoard {...props} chess={chess} />
  if (checkers) return <CheckersBoard {...props} checkers={checkers} />
  return backgammon && <BackgammonBoard {...props} backgammon={backgammon} />
}

export const BoardTable = (props: TableProps) => {
  const { view, actions } = props
  const l = useL()
  const seat = mySeatIndex(view)
  const own = seat ?? 0
  const isRunning = seat !== undefined && !view.over && view.seats.every(Boolean)
  const leave = async () => {
    if (!isRunning || (await confirm({ title: l.tableLeave, yes: l.tableLeave, danger: true }))) await actions.leave()
  }
  return (
    <>
      <TableHeader {...props}>
        <TableButton name="table-leave" label={l.tableLeave} danger onPress={leave} />
      </TableHeader>
      <div className={style.area}>
        <div className={`${style.places} ${view.backgammon ? style.oblong : ''}`} inert={view.hostAway}>
          <div className={style.column}>
            <SeatRow view={view} seat={own === 0 ? 1 : 0} />
            <Board {...props} />
            <SeatRow view={view} seat={own} isOwn />
          </div>
          <BoardPanel {...props} />
        </div>
      </div>
    </>
  )
}

interface SeatRowProps {
  readonly view: TableView
  readonly seat: number
  /** The lower row: that of whoever looks at it, or the first seat's. */
  readonly isOwn?: boolean
}

const SeatRow = ({ view, seat, isOwn = false }: SeatRowProps) => {
  const l = useL()
  const player = view.seats[seat]
  const isYou = isOwn && player?.slot === view.you
  return (
    <div className={style.seat}>
      {player ? <Avatar id={player.account} name={player.name} size={48} /> : <span className={style.nobody} />}
      <span className={style.name}>{nameOf(player, l.gameEmptySeat, isYou ? l.memberYouSuffix : undefined)}</span>
      {isGone(view, player) && <span className={style.gone}>{l.statusOffline}</span>}
      <SeatColour view={view} seat={seat} />
      <SeatClock view={view} seat={seat} isOwn={isOwn} />
    </div>
  )
}

/** A board that doesn't turn for its players can't tell them which checkers are theirs. */
const SeatColour = ({ view: { backgammon }, seat }: Omit<SeatRowProps, 'isOwn'>) => {
  const l = useL()
  if (!backgammon) return null
  const isWhite = seat === backgammon.white
  return (
    <span
      role="img"
      aria-label={isWhite ? l.boardPlaysWhite : l.boardPlaysBlack}
      className={`${style.colour} ${isWhite ? style.white : style.black}`}
    />
  )
}

const nameOf = (player: Player | undefined, nobody: string, you: ((name: string) => string) | undefined) =>
  player ? (you?.(player.name) ?? player.name) : nobody

const SeatClock = ({ view, seat, isOwn = false }: SeatRowProps) => {
  const l = useL()
  const { chess, seats } = view
  if (!chess) return null
  const isWhite = seat === chess.white
  const isRunning = !chess.result && chess.whiteToMove === isWhite
  return (
    <BoardClock
      seat={seat}
      player={seats[seat]?.name ?? l.gameEmptySeat}
      milliseconds={isWhite ? chess.whiteMs : chess.blackMs}
      runningSince={isRunning ? chess.runningSince : undefined}
      isOwn={isOwn}
    />
  )
}
