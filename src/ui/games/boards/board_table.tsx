/** The screen of chess, checkers and backgammon tables: the board between its players, and the panel beside it. */
import { useEffect, useRef } from 'react'
import type { Player, TableView } from '../../../games/model/table_view'
import { isGone, mySeatIndex } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { Avatar } from '../../parts/avatar'
import { confirm } from '../../parts/confirmation'
import type { TableProps } from '../table_actions'
import { TableArea } from '../table_area'
import { TableHeader } from '../table_header'
import { BackgammonBoard } from './backgammon_board'
import { BoardClock } from './board_clock'
import { BoardPanel } from './board_panel'
import style from './board_table.module.css'
import { CheckersBoard } from './checkers_board'
import { ChessBoard } from './chess_board'

/**
 * Lays out the table of a two-player board game: one seat above the board, one below, and the
 * panel beside them. Board picks the component by which game the view holds, and draws nothing if
 * it holds none of the three. BoardTable decides which seat goes below, and each SeatRow then
 * shows its player, along with a colour in backgammon and a clock in chess. While the host is
 * away, board, seats and panel are inert, but the header with its way out still works.
 */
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
  // Watchers see the table as seat 0 does. The other seat is 1 minus this one, which relies on the
  // seats being 0 and 1: for a person in seat 1, seat 0 is above. Both rows are keyed by seat, so
  // if they trade places, each keeps the last player it remembers.
  const lowerSeat = seat ?? 0
  const isPlaying = seat !== undefined && !view.over && view.seats.every(Boolean)
  const leave = async () => {
    const question = { title: l.tableLeave, explanation: l.gameLeaveExplain, yes: l.tableLeave, danger: true }
    // Asks only if a game would be interrupted. Watchers, and players whose game is over or lacks
    // an opponent, leave at once.
    if (!isPlaying || (await confirm(question))) await actions.leave()
  }
  return (
    <TableArea>
      <TableHeader {...props} onLeave={leave} />
      <div className={style.area}>
        <div className={`${style.places} ${view.backgammon ? style.oblong : ''}`} inert={view.hostAway}>
          <div className={style.column}>
            <SeatRow key={1 - lowerSeat} view={view} seat={1 - lowerSeat} />
            <Board {...props} />
            <SeatRow key={lowerSeat} view={view} seat={lowerSeat} isLower />
          </div>
          <BoardPanel {...props} />
        </div>
      </div>
    </TableArea>
  )
}

interface SeatRowProps {
  readonly view: TableView
  readonly seat: number
  /** The lower row: the person's own, or that of the first seat if they only watch. */
  readonly isLower?: boolean
}

/** The last player in this seat if it is empty now, so that the seat can say who has left. */
const useLeaver = (player: Player | undefined) => {
  const last = useRef(player)
  // Runs after drawing, and an empty seat doesn't overwrite the name. When Ann leaves, the seat is
  // drawn with undefined while the ref still holds her, so she is returned as the leaver. A seat
  // that has been empty from the start has nobody to return.
  useEffect(() => {
    last.current = player ?? last.current
  }, [player])
  return player ? undefined : last.current
}

const SeatRow = ({ view, seat, isLower = false }: SeatRowProps) => {
  const l = useL()
  const player = view.seats[seat]
  const leaver = useLeaver(player)
  const isYou = player?.slot === view.you
  // Used only if the seat is empty: it tells a seat somebody has left from one that nobody has
  // taken yet.
  const nobody = leaver ? l.gamePlayerLeft(leaver.name) : l.gameEmptySeat
  return (
    <div className={style.seat}>
      {player ? <Avatar id={player.account} name={player.name} size={48} /> : <span className={style.nobody} />}
      <span className={style.name}>{player ? (isYou ? l.memberYouSuffix(player.name) : player.name) : nobody}</span>
      {isGone(view, player) && <span className={style.gone}>{l.gamePlayerAway}</span>}
      <SeatColour view={view} seat={seat} />
      <SeatClock view={view} seat={seat} isLower={isLower} />
    </div>
  )
}

/** Shows which colour a player has. Only backgammon needs it, because its board isn't turned towards the player. */
const SeatColour = ({ view: { backgammon }, seat }: Omit<SeatRowProps, 'isLower'>) => {
  const l = useL()
  // Has to stay below `useL`, because React needs the same hooks on every drawing.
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

const SeatClock = ({ view, seat, isLower = false }: SeatRowProps) => {
  const l = useL()
  const { chess, seats } = view
  if (!chess) return null
  const isWhite = seat === chess.white
  // True for the one side whose turn it is: for Black both values are false when Black is to move,
  // and so they are equal. A result stops both clocks, as BoardClock gets no starting time then
  // and shows the stored milliseconds unchanged.
  const isRunning = !chess.result && chess.whiteToMove === isWhite
  return (
    <BoardClock
      seat={seat}
      player={seats[seat]?.name ?? l.gameEmptySeat}
      milliseconds={isWhite ? chess.whiteMs : chess.blackMs}
      runningSince={isRunning ? chess.runningSince : undefined}
      isLower={isLower}
    />
  )
}
