/**
 * Tables of chess, checkers and backgammon as one person sees them. `legal` has moves only for the player whose turn it is. The
 * values in `whole(1)` and `flag(true)` are defaults.
 */
import { CoreError } from '../../core_bridge/native_core'
import { byName, byNumber, converted, flag, list, optional, shape, text, type Value, whole } from './json'

/** "1-0", "0-1" or "1/2-1/2", the player named `white` first. */
const result = optional(text())

export const ChessView = shape({
  board: byName(text()), // square such as "e4" to piece letter, upper case for White
  whiteToMove: flag(true),
  lastFrom: optional(text()),
  lastTo: optional(text()),
  legal: byName(list(text())), // square to the squares that its piece may go to
  san: list(text(), 10_000), // all moves so far, such as "Nf3"
  whiteMs: whole(), // both clocks as they stood when the running one started
  blackMs: whole(),
  runningSince: optional(whole()), // milliseconds since 1970; undefined while no clock runs
  white: whole(0), // seats
  black: whole(1),
  result,
  check: flag(),
  drawOffered: flag(),
  drawOfferedBy: whole(), // the seat that offered it, if `drawOffered`
  takesBack: flag(), // whether this table allows taking moves back
  minutes: whole(), // for each player
  increment: whole(), // seconds that a player gets for each move
})
export type ChessView = Value<typeof ChessView>

export const CheckersView = shape({
  pieces: byNumber(text()), // square (row × 8 + column) to "w" or "b", upper case once crowned
  blackToMove: flag(true),
  legal: list(list(whole(), 64)), // paths: every square visited, the first one included
  last: list(whole(), 64), // the path of the last move
  black: whole(0),
  white: whole(1),
  result,
})
export type CheckersView = Value<typeof CheckersView>

/** Moves go from one of the points 0 to 23 to another, or from the bar, or off the board. */
export const backgammonBar = 24
export const backgammonOff = -1
const BackgammonMove = converted(
  list(whole(), 2),
  ([from, to]): readonly [from: number, to: number] => {
    if (from === undefined || to === undefined) throw new CoreError('missing number')
    return [from, to]
  },
  (move) => move,
)

/** The doubling cube goes no further. */
export const highestCube = 64

export const BackgammonView = shape({
  points: list(whole(), 24), // above 0: White's checkers, below: Black's
  barWhite: whole(),
  barBlack: whole(),
  offWhite: whole(),
  offBlack: whole(),
  dice: list(whole(), 4), // still to be played
  whiteToMove: flag(true),
  rolled: flag(),
  cube: whole(1),
  cubeOwner: optional(whole()), // a seat; undefined while the cube lies in the middle
  legal: list(BackgammonMove),
  white: whole(0),
  black: whole(1),
  result,
})
export type BackgammonView = Value<typeof BackgammonView>
