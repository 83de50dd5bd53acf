/**
 * Backgammon. White moves from point 23 down to 0, Black from 0 up to 23. For both, 24 is the bar and -1 is off the board. A
 * player may make any move that one of the dice allows, even if the other die can't be used afterwards.
 */
import { CoreError } from '../../core_bridge/native_core'
import { backgammonBar, backgammonOff, highestCube } from '../model/board_views'
import { type GameIntent, moveNotAllowed } from '../model/intents'
import { flag, list, optional, shape, text, type Value, whole } from '../model/json'
import { BoardGame } from './board_game'

const BackgammonState = shape({
  points: list(whole()),
  barWhite: whole(),
  barBlack: whole(),
  offWhite: whole(),
  offBlack: whole(),
  dice: list(whole()),
  whiteToMove: flag(true),
  rolled: flag(),
  cube: whole(1),
  cubeOwner: optional(whole()),
  result: optional(text()),
  rolledAt: whole(),
})
type BackgammonState = Value<typeof BackgammonState>

export type BackgammonBoard = Pick<
  BackgammonState,
  'points' | 'barWhite' | 'barBlack' | 'offWhite' | 'offBlack' | 'whiteToMove'
>
type Move = readonly [from: number, to: number]

const whiteSeat = 0
const blackSeat = 1
const checkersEach = 15
/** How long a roll is shown that allows no move. Simulated players take no longer for it than for any other move. */
const passMs = 2500
const practicePassMs = 900

/** By point. Numbers above 0 are White's checkers, those below are Black's. */
const startingCheckers = new Map([
  [23, 2],
  [12, 5],
  [7, 3],
  [5, 5],
  [0, -2],
  [11, -5],
  [16, -3],
  [18, -5],
])
export const backgammonStart: BackgammonBoard = {
  points: Array.from({ length: 24 }, (_, point) => startingCheckers.get(point) ?? 0),
  barWhite: 0,
  barBlack: 0,
  offWhite: 0,
  offBlack: 0,
  whiteToMove: true,
}

/** How many points a checker still has to move until it is off the board. */
const stepsToGo = (white: boolean, point: number) => {
  if (point === backgammonOff) return 0
  if (point === backgammonBar) return 25
  return white ? point + 1 : 24 - point
}
const pointAt = (white: boolean, steps: number) => (steps <= 0 ? backgammonOff : white ? steps - 1 : 24 - steps)

/** All moves that one die allows. */
const movesWith = ({ points, barWhite, barBlack, whiteToMove: white }: BackgammonBoard, die: number): Move[] => {
  const checkersOn = (point: number) => Math.max(0, (white ? 1 : -1) * (points[point] ?? 0))
  const isOpen = (point: number) => (white ? -1 : 1) * (points[point] ?? 0) <= 1
  if ((white ? barWhite : barBlack) > 0) {
    const entry = pointAt(white, 25 - die)
    return isOpen(entry) ? [[backgammonBar, entry]] : []
  }
  const occupied = points.map((_, point) => point).filter((point) => checkersOn(point) > 0)
  const farthest = Math.max(...occupied.map((point) => stepsToGo(white, point)))
  return occupied.flatMap((from): Move[] => {
    const steps = stepsToGo(white, from) - die
    const to = pointAt(white, steps)
    if (to !== backgammonOff) return isOpen(to) ? [[from, to]] : []
    // a die that is higher than necessary takes off the farthest checker only
    const mayLeave = farthest <= 6 && (steps === 0 || stepsToGo(white, from) === farthest)
    return mayLeave ? [[from, to]] : []
  })
}

export const backgammonMoves = (board: BackgammonBoard, dice: readonly number[]): readonly Move[] => {
  const moves = [...new Set(dice)].flatMap((die) => movesWith(board, die))
  return moves.filter(([from, to], at) => moves.findIndex((other) => other[0] === from && other[1] === to) === at)
}

/** The die that a move uses up: the exact one, or the smallest of those that are larger. */
export const dieFor = ({ whiteToMove }: BackgammonBoard, dice: readonly number[], [from, to]: Move) => {
  const needed = stepsToGo(whiteToMove, from) - stepsToGo(whiteToMove, to)
  return Math.min(...dice.filter((die) => die >= needed))
}

export const afterBackgammonMove = (board: BackgammonBoard, [from, to]: Move): BackgammonBoard => {
  const { whiteToMove: white } = board
  const checker = white ? 1 : -1
  const points = [...board.points]
  let { barWhite, barBlack, offWhite, offBlack } = board
  if (from !== backgammonBar) points[from] = (points[from] ?? 0) - checker
  else if (white) barWhite--
  else barBlack--
  if (to === backgammonOff) {
    if (white) offWhite++
    else offBlack++
  } else if (points[to] === -checker) {
    points[to] = checker
    if (white) barBlack++
    else barWhite++
  } else points[to] = (points[to] ?? 0) + checker
  return { points, barWhite, barBlack, offWhite, offBlack, whiteToMove: white }
}

const newGame: BackgammonState = { ...backgammonStart, dice: [], rolled: false, cube: 1, rolledAt: 0 }

export class BackgammonTable extends BoardGame<BackgammonState> {
  protected readonly stateForm = BackgammonState
  protected readonly newGame = newGame
  protected state = newGame

  protected override isValidState({ points }: BackgammonState) {
    return points.length === backgammonStart.points.length
  }

  get #seatOnTurn() {
    if (this.state.result) return undefined
    return this.state.whiteToMove ? whiteSeat : blackSeat
  }

  get #moves() {
    return backgammonMoves(this.state, this.state.dice)
  }

  protected play(seat: number, intent: GameIntent, seenSeq: number) {
    this.expectTurn(seat, this.#seatOnTurn, seenSeq)
    if (intent.t === 'bgmove') return this.#move(intent)
    if (intent.t !== 'bgask' || this.state.rolled) throw new CoreError(moveNotAllowed)
    if (intent.request === 'roll') this.#roll()
    else this.#double(seat)
  }

  #roll() {
    const roll = () => this.setting.random.below(6) + 1
    const first = roll()
    const second = roll()
    const dice = first === second ? [first, first, first, first] : [first, second]
    this.state = { ...this.state, dice, rolled: true, rolledAt: this.now }
  }

  /** Doubles the stakes and gives the cube to the opponent, who can't refuse. */
  #double(seat: number) {
    const { cube, cubeOwner = seat } = this.state
    if (cubeOwner !== seat || cube >= highestCube) throw new CoreError(moveNotAllowed)
    this.state = { ...this.state, cube: cube * 2, cubeOwner: seat === whiteSeat ? blackSeat : whiteSeat }
  }

  #move({ from, to }: { readonly from: number; readonly to: number }) {
    const move = this.#moves.find((legal) => legal[0] === from && legal[1] === to)
    if (!move) throw new CoreError(moveNotAllowed)
    const { dice, whiteToMove } = this.state
    const remaining = dice.toSpliced(dice.indexOf(dieFor(this.state, dice, move)), 1)
    this.state = { ...this.state, ...afterBackgammonMove(this.state, move), dice: remaining }
    const { offWhite, offBlack } = this.state
    if (offWhite === checkersEach || offBlack === checkersEach)
      this.state = { ...this.state, result: whiteToMove ? '1-0' : '0-1' }
    else if (this.#moves.length === 0) this.#pass()
  }

  #pass() {
    this.state = { ...this.state, dice: [], rolled: false, whiteToMove: !this.state.whiteToMove }
  }

  protected override nextStep() {
    const { rolled, rolledAt, result } = this.state
    if (!rolled || result || this.#moves.length > 0) return undefined
    return { at: rolledAt + (this.setting.practice ? practicePassMs : passMs), run: () => this.#pass() }
  }

  protected gameView(seat: number | undefined) {
    const { rolledAt, ...state } = this.state
    const legal = seat !== undefined && seat === this.#seatOnTurn ? this.#moves : []
    return { backgammon: { ...state, legal, white: whiteSeat, black: blackSeat } }
  }
}
