/** A board of eight by eight squares with its pieces, for mouse, touch, keyboard and screen reader. */
import type { KeyboardEvent, ReactNode } from 'react'
import style from './square_board.module.css'

export interface Square {
  /** What `onTap` gets. It is also the element's `data-key`, by which tests find the square. */
  readonly key: string
  /** The name for screen readers. Squares without one aren't used in the game. */
  readonly label: string | undefined
  readonly isLight: boolean
  readonly isPicked?: boolean
  /** The last move began, ended or passed here. */
  readonly isLast?: boolean
  /** The selected piece can move here. */
  readonly isTarget?: boolean
  /** The player has to move one of the pieces that are marked like this. */
  readonly mustMove?: boolean
  readonly piece?: ReactNode
  /** Written at the edge of a chess board, as is `file`. */
  readonly rank?: string | undefined
  readonly file?: string | undefined
}

interface SquareBoardProps {
  /** Row by row from the top. */
  readonly squares: readonly Square[]
  readonly onTap: (square: string) => void
  /** Drawn over the board. */
  readonly children?: ReactNode
}

/** By how many squares an arrow key moves the focus. If the first square isn't used in the game, the next number is tried. */
const steps: Readonly<Record<string, readonly number[]>> = {
  ArrowLeft: [-1, -2],
  ArrowRight: [1, 2],
  ArrowUp: [-8, -7, -9],
  ArrowDown: [8, 7, 9],
}

const moveOnBoard = (event: KeyboardEvent) => {
  const squares = [...event.currentTarget.children]
  const at = squares.findIndex((square) => square.matches(':focus'))
  const choices = steps[event.key]
  if (!choices || at < 0) return
  event.preventDefault()
  // at the edge of the board, the next number is at the other end of the next row
  const isNear = (to: number) => Math.abs((to % 8) - (at % 8)) <= 2
  const next = choices
    .map((step) => (isNear(at + step) ? squares[at + step] : undefined))
    .find((to) => to?.matches('button'))
  if (next instanceof HTMLElement) next.focus()
}

export const SquareBoard = ({ squares, onTap, children }: SquareBoardProps) => {
  const first = squares.find(({ label }) => label !== undefined)
  return (
    <div className={style.frame}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its buttons take the keys */}
      <div className={style.board} onKeyDown={moveOnBoard}>
        {squares.map((square) => (
          <BoardSquare key={square.key} square={square} isFirst={square === first} onTap={onTap} />
        ))}
      </div>
      {children}
    </div>
  )
}

interface BoardSquareProps extends Pick<SquareBoardProps, 'onTap'> {
  readonly square: Square
  /** The Tab key focuses this square. */
  readonly isFirst: boolean
}

const BoardSquare = ({ square, isFirst, onTap }: BoardSquareProps) => {
  const { key, label, isLight, isPicked, isLast, isTarget, mustMove, piece, rank, file } = square
  const classes = [
    style.square,
    isLight && style.light,
    mustMove && style.mustMove,
    isPicked && style.picked,
    isLast && style.last,
  ]
  const className = classes.filter(Boolean).join(' ')
  if (label === undefined) return <span className={className} />
  return (
    <button
      type="button"
      data-key={key}
      className={className}
      aria-label={label}
      aria-pressed={isPicked}
      tabIndex={isFirst ? 0 : -1}
      onClick={() => onTap(key)}
    >
      {rank && <span className={style.rank}>{rank}</span>}
      {file && <span className={style.file}>{file}</span>}
      {piece}
      {isTarget && <span className={piece ? style.ring : style.dot} />}
    </button>
  )
}
