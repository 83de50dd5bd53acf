/** A chess board, turned towards the player. */
import type { ChessView } from '../../../games/model/board_views'
import { mySeatIndex } from '../../../games/model/table_view'
import { useL } from '../../../l10n/use_l'
import { ChessGlyph } from '../pieces/chess_glyph'
import { sendIntent, type TableProps } from '../table_actions'
import { choosePromotion, pieceName } from './choose_promotion'
import { GameResult } from './game_result'
import { usePicked } from './picked'
import { SquareBoard } from './square_board'

interface ChessBoardProps extends TableProps {
  readonly chess: ChessView
}

const files = 'abcdefgh'
/** In percent of the board's width; a square has 12.5. */
const pieceSize = '9.75cqw'

/**
 * Selects a piece with the first press and sends the move with a second press on one of its
 * targets. The selection is kept here, while the position and legal moves come from `chess`.
 */
export const ChessBoard = ({ view, actions, chess }: ChessBoardProps) => {
  const l = useL()
  const [picked, pick] = usePicked<string | undefined>(view.playedAt, undefined)
  const { board, legal, lastFrom, lastTo } = chess
  // The board is turned just for the seat that plays Black; otherwise White is at the bottom.
  const isFlipped = mySeatIndex(view) === chess.black
  const targets = (picked && legal.get(picked)) || []

  // Squares run from the top left. Position 0 is a8 normally, with file 0 and rank 7, and h1 on a
  // turned board, with file 7 and rank 0.
  const squares = Array.from({ length: 64 }, (_, at) => {
    const row = at >> 3
    const column = at & 7
    const file = isFlipped ? 7 - column : column
    const rank = isFlipped ? row : 7 - row
    const name = `${files.charAt(file)}${rank + 1}`
    const piece = board.get(name)
    const isTarget = targets.includes(name)
    const isLast = name === lastFrom || name === lastTo
    const label = [
      piece ? l.chessSquarePiece({ square: name, piece: pieceName(l, piece) }) : l.chessSquareEmpty(name),
      isTarget && l.gameMoveTarget,
      isLast && l.boardLastMove,
    ]
    return {
      key: `sq-${name}`,
      label: label.filter(Boolean).join(', '),
      isLight: (file + rank) % 2 === 1,
      isPicked: name === picked,
      isLast,
      isTarget,
      piece: piece && <ChessGlyph piece={piece} size={pieceSize} />,
      rank: column === 0 ? String(rank + 1) : undefined,
      file: row === 7 ? files.charAt(file) : undefined,
    }
  })

  const tap = async (key: string) => {
    const name = key.slice('sq-'.length)
    // A press that isn't on a target selects a piece with legal moves. Pressing the selected piece
    // again, or a square without moves, clears the selection.
    if (!picked || !targets.includes(name)) return pick(legal.has(name) && name !== picked ? name : undefined)
    const piece = board.get(picked) ?? ''
    // Testing both end rows is enough for either colour, as pawns don't move backwards.
    const isPromoted = piece.toLowerCase() === 'p' && /[18]$/.test(name)
    const promotion = isPromoted ? await choosePromotion(piece === 'P') : undefined
    // After a cancelled choice the pawn stays selected, so the person can press a target again.
    if (isPromoted && !promotion) return
    sendIntent(actions, view, { t: 'chess', from: picked, to: name, promotion })
    pick(undefined)
  }

  return (
    <SquareBoard squares={squares} onTap={tap}>
      <GameResult result={chess.result} />
    </SquareBoard>
  )
}
