/** A checkers board, turned towards the player. A move over several squares is entered square by square. */
import KingIcon from '@mui/icons-material/WorkspacePremiumRounded'
import type { CheckersView } from '../../../games/model/board_views'
import { mySeatIndex } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { sendIntent, type TableProps } from '../table_actions'
import style from './checkers_board.module.css'
import { GameResult } from './game_result'
import { usePicked } from './picked'
import { SquareBoard } from './square_board'

interface CheckersBoardProps extends TableProps {
  readonly checkers: CheckersView
}

const noPath: readonly number[] = []

const Disc = ({ piece }: { readonly piece: string }) => {
  const side = piece.toLowerCase()
  return (
    <span className={`${style.disc} ${side === 'b' ? style.black : style.white}`}>
      {piece !== side && <KingIcon className={style.crown} />}
    </span>
  )
}

export const CheckersBoard = ({ view, actions, checkers }: CheckersBoardProps) => {
  const l = useL()
  const [path, setPath] = usePicked(view.playedAt, noPath)
  const { pieces, legal, last } = checkers
  // White begins in the first rows, which are at the top
  const isFlipped = mySeatIndex(view) === checkers.white
  /** The legal moves that begin with these squares and go on from there. */
  const movesFrom = (steps: readonly number[]) =>
    legal.filter((move) => move.length > steps.length && steps.every((square, at) => move[at] === square))
  const targets = path.length > 0 ? movesFrom(path).map((move) => move[path.length]) : []

  // a capture jumps over a row; if there is one, only pieces that can capture may move, and they are marked
  const mustCapture = path.length === 0 && legal.some(([from = 0, to = 0]) => Math.abs((from >> 3) - (to >> 3)) === 2)

  const squares = Array.from({ length: 64 }, (_, at) => {
    const square = isFlipped ? 63 - at : at
    const row = square >> 3
    const column = square & 7
    const isLight = (row + column) % 2 === 0
    const piece = pieces.get(square)
    const isTarget = targets.includes(square)
    // the dark squares are numbered from 1 to 32
    const number = 4 * row + (column >> 1) + 1
    const name = piece
      ? l.checkersSquare({
          number,
          piece: l.checkersPiece({
            side: piece.toLowerCase(),
            king: piece === piece.toUpperCase() ? 'yes' : 'no',
          }),
        })
      : l.checkersSquareEmpty(number)
    return {
      key: `ck-${square}`,
      label: isLight ? undefined : isTarget ? `${name}, ${l.gameMoveTarget}` : name,
      isLight,
      isPicked: path.includes(square),
      isLast: last.includes(square),
      isTarget,
      mustMove: mustCapture && movesFrom([square]).length > 0,
      piece: piece && <Disc piece={piece} />,
    }
  })

  const tap = (key: string) => {
    const square = Number(key.slice('ck-'.length))
    if (!targets.includes(square)) return setPath(movesFrom([square]).length > 0 ? [square] : noPath)
    const steps = [...path, square]
    if (movesFrom(steps).length > 0) return setPath(steps)
    sendIntent(actions, view, { t: 'checkers', path: steps })
    setPath(noPath)
  }

  return (
    <SquareBoard squares={squares} onTap={tap}>
      <GameResult result={checkers.result} />
    </SquareBoard>
  )
}
