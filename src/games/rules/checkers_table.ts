/**
 * Checkers on 64 squares, numbered row by row. Black moves first, towards row 0. A player who can capture must capture, and
 * must go on with the same piece while it can. If there are several ways to do so, they may choose.
 */
import { CoreError } from '../../core_bridge/native_core'
import type { CheckersView } from '../model/board_views'
import { type GameIntent, moveNotAllowed } from '../model/intents'
import { byNumber, flag, list, optional, shape, text, type Value, whole } from '../model/json'
import { BoardGame } from './board_game'

const CheckersState = shape({
  pieces: byNumber(text()),
  blackToMove: flag(true),
  last: list(whole()), // the path of the last move
  result: optional(text()),
})
type CheckersState = Value<typeof CheckersState>

type Pieces = CheckersView['pieces']
type Path = readonly number[]

const blackSeat = 0
const whiteSeat = 1

const isBlack = (piece: string) => piece.toLowerCase() === 'b'
const isKing = (piece: string) => piece === piece.toUpperCase()
const lastRow = (piece: string) => (isBlack(piece) ? 0 : 7)
const rowOf = (square: number) => square >> 3

const directionsOf = (piece: string) => {
  const forward = isBlack(piece) ? -1 : 1
  const rowSteps = isKing(piece) ? [-1, 1] : [forward]
  return rowSteps.flatMap((down) => [
    [down, -1],
    [down, 1],
  ])
}

/** The square that many steps away; undefined beyond the edge. */
const step = (square: number, [down = 0, right = 0]: readonly number[], steps: number) => {
  const row = rowOf(square) + down * steps
  const column = (square & 7) + right * steps
  return row >= 0 && row < 8 && column >= 0 && column < 8 ? row * 8 + column : undefined
}

/**
 * All ways to continue a capture to its end. Captured pieces stay on the board until the move is over; `taken` prevents that
 * one is captured twice.
 */
const jumps = (pieces: Pieces, piece: string, path: Path, taken: readonly number[]): readonly Path[] => {
  const [start] = path
  const from = path.at(-1) ?? 0
  const continued = directionsOf(piece).flatMap((direction) => {
    const over = step(from, direction, 1)
    const landing = step(from, direction, 2)
    if (over === undefined || landing === undefined) return []
    const victim = pieces.get(over)
    if (!victim || isBlack(victim) === isBlack(piece) || taken.includes(over)) return []
    if (pieces.has(landing) && landing !== start) return [] // the piece itself has left its first square
    const longerPath = [...path, landing]
    const isCrowned = !isKing(piece) && rowOf(landing) === lastRow(piece)
    // a piece that is crowned by a capture stops there
    return isCrowned ? [longerPath] : jumps(pieces, piece, longerPath, [...taken, over])
  })
  return continued.length > 0 || path.length === 1 ? continued : [path]
}

export const checkersMoves = (pieces: Pieces, blackToMove: boolean): readonly Path[] => {
  const movable = [...pieces].filter(([, piece]) => isBlack(piece) === blackToMove)
  const captures = movable.flatMap(([square, piece]) => jumps(pieces, piece, [square], []))
  if (captures.length > 0) return captures
  return movable.flatMap(([square, piece]) =>
    directionsOf(piece).flatMap((direction) => {
      const to = step(square, direction, 1)
      return to === undefined || pieces.has(to) ? [] : [[square, to]]
    }),
  )
}

export const afterCheckersMove = (pieces: Pieces, path: Path): Pieces => {
  const [start = 0] = path
  const end = path.at(-1) ?? start
  const piece = pieces.get(start) ?? ''
  const after = new Map(pieces)
  after.delete(start)
  path.reduce((from, to) => {
    if (Math.abs(rowOf(from) - rowOf(to)) === 2) after.delete((from + to) / 2)
    return to
  })
  return after.set(end, rowOf(end) === lastRow(piece) ? piece.toUpperCase() : piece)
}

export const checkersStart: Pieces = new Map(
  Array.from({ length: 64 }, (_, square) => square)
    .filter((square) => (rowOf(square) + square) % 2 === 1 && (rowOf(square) < 3 || rowOf(square) > 4))
    .map((square) => [square, rowOf(square) < 3 ? 'w' : 'b']),
)

const newGame: CheckersState = { pieces: checkersStart, blackToMove: true, last: [] }

export class CheckersTable extends BoardGame<CheckersState> {
  protected readonly stateForm = CheckersState
  protected readonly newGame = newGame
  protected state = newGame

  get #seatOnTurn() {
    if (this.state.result) return undefined
    return this.state.blackToMove ? blackSeat : whiteSeat
  }

  protected play(seat: number, intent: GameIntent, seenSeq: number) {
    this.expectTurn(seat, this.#seatOnTurn, seenSeq)
    const { pieces, blackToMove } = this.state
    const wanted = intent.t === 'checkers' ? intent.path.join() : undefined
    const path = checkersMoves(pieces, blackToMove).find((legal) => legal.join() === wanted)
    if (!path) throw new CoreError(moveNotAllowed)
    const after = afterCheckersMove(pieces, path)
    const isOver = checkersMoves(after, !blackToMove).length === 0
    const result = blackToMove ? '0-1' : '1-0'
    this.state = { pieces: after, blackToMove: !blackToMove, last: path, result: isOver ? result : undefined }
  }

  protected gameView(seat: number | undefined) {
    const { pieces, blackToMove } = this.state
    const legal = seat !== undefined && seat === this.#seatOnTurn ? checkersMoves(pieces, blackToMove) : []
    return { checkers: { ...this.state, legal, black: blackSeat, white: whiteSeat } }
  }
}
