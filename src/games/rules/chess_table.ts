/**
 * Chess with clocks. Only two draws end a game by themselves: stalemate, and time that runs out while the opponent has nothing
 * but a king.
 */
import { Chess, DEFAULT_POSITION, validateFen } from 'chess.js'
import { CoreError } from '../../core_bridge/native_core'
import type { ChessView } from '../model/board_views'
import { type ChessRequest, type GameIntent, type IntentOf, moveNotAllowed } from '../model/intents'
import { type Form, list, optional, shape, text, type Value, whole } from '../model/json'
import { BoardGame } from './board_game'

const mostMoves = 10_000

const position: Form<string> = {
  read(value) {
    const fen = text().read(value)
    if (!validateFen(fen).ok) throw new CoreError('missing position')
    return fen
  },
  write: (fen) => fen,
}

const ChessState = shape({
  positions: list(position, mostMoves), // as FEN; the last one is the present position
  san: list(text(), mostMoves),
  lastFrom: optional(text()),
  lastTo: optional(text()),
  whiteMs: whole(),
  blackMs: whole(),
  runningSince: optional(whole()),
  result: optional(text()),
  drawOfferedBy: optional(whole()),
  undoAsked: optional(shape({ by: whole(), grantedAt: whole() })),
})
type ChessState = Value<typeof ChessState>

const whiteSeat = 0
const blackSeat = 1
const minutes = 10
const increment = 5
/** How long a simulated player thinks about a request to take a move back. */
const undoDelayMs = 900

const opponentOf = (seat: number) => (seat === whiteSeat ? blackSeat : whiteSeat)
const wins = (seat: number) => (seat === whiteSeat ? '1-0' : '0-1')

const newGame: ChessState = {
  positions: [DEFAULT_POSITION],
  san: [],
  whiteMs: minutes * 60_000,
  blackMs: minutes * 60_000,
}

export class ChessTable extends BoardGame<ChessState> {
  protected readonly stateForm = ChessState
  protected readonly newGame = newGame
  protected state = newGame

  protected override isValidState({ positions, san }: ChessState) {
    return positions.length === san.length + 1
  }

  /** Only the moves: if the opponent offers a draw while a player is moving, the move still counts. */
  protected override get situation() {
    return this.state.positions
  }

  get #position() {
    return new Chess(this.state.positions.at(-1))
  }

  get #whiteToMove() {
    return this.state.san.length % 2 === 0
  }

  get #seatOnTurn() {
    if (this.state.result) return undefined
    return this.#whiteToMove ? whiteSeat : blackSeat
  }

  #set(changes: Partial<ChessState>) {
    this.state = { ...this.state, ...changes }
  }

  protected play(seat: number, intent: GameIntent, seenSeq: number) {
    if (intent.t === 'chess') {
      this.expectTurn(seat, this.#seatOnTurn, seenSeq)
      this.#move(seat, intent)
    } else if (intent.t === 'chessask' && !this.state.result) this.#answerRequest(seat, intent.request)
    else throw new CoreError(moveNotAllowed)
  }

  #move(seat: number, { from, to, promotion = 'q' }: IntentOf<'chess'>) {
    const { positions, san, drawOfferedBy } = this.state
    const position = this.#position
    const isLegal = position.moves({ verbose: true }).some((move) => move.from === from && move.to === to)
    if (!isLegal || !'qrbn'.includes(promotion)) throw new CoreError(moveNotAllowed)
    const move = position.move({ from, to, promotion })
    this.#set({
      ...this.#clocks(increment * 1000),
      positions: [...positions, position.fen()],
      san: [...san, move.san],
      lastFrom: from,
      lastTo: to,
      runningSince: undefined,
      drawOfferedBy: drawOfferedBy === seat ? seat : undefined, // a player who moves declines the opponent's offer
    })
    if (position.isCheckmate()) this.#end(wins(seat))
    else if (position.isStalemate()) this.#end('1/2-1/2')
    this.#startOrStopClock()
  }

  protected override peopleChanged() {
    this.#startOrStopClock()
  }

  /** The clock runs after White's first move, and only while the player whose turn it is hasn't gone. */
  #startOrStopClock() {
    const { san, runningSince } = this.state
    const runs = san.length > 0 && this.#seatOnTurn !== undefined && this.isThere(this.#seatOnTurn)
    if (runs && runningSince === undefined) this.#set({ runningSince: this.now })
    if (!runs) this.#set({ ...this.#clocks(0), runningSince: undefined })
  }

  /** The clock of the player whose turn it is, as it stands now. If it was running, it gets `bonusMs` more. */
  #clocks(bonusMs: number) {
    const { whiteMs, blackMs, runningSince } = this.state
    const change = runningSince === undefined ? 0 : bonusMs - (this.now - runningSince)
    return this.#whiteToMove ? { whiteMs: whiteMs + change } : { blackMs: blackMs + change }
  }

  #end(result: string) {
    this.#set({ result, runningSince: undefined, drawOfferedBy: undefined, undoAsked: undefined })
  }

  #answerRequest(seat: number, request: ChessRequest) {
    const { drawOfferedBy } = this.state
    const hasOpponentOffered = drawOfferedBy !== undefined && drawOfferedBy !== seat
    switch (request) {
      case 'resign':
        return this.#end(wins(opponentOf(seat)))
      case 'offerDraw':
        return hasOpponentOffered ? this.#end('1/2-1/2') : this.#set({ drawOfferedBy: seat })
      case 'acceptDraw':
        if (hasOpponentOffered) return this.#end('1/2-1/2')
        break
      case 'declineDraw':
        if (hasOpponentOffered) return this.#set({ drawOfferedBy: undefined })
        break
      case 'askUndo':
        if (!this.setting.practice) throw new CoreError("Taking back moves isn't part of this chess game.")
        if (this.state.san.length > 0) return this.#set({ undoAsked: { by: seat, grantedAt: this.now + undoDelayMs } })
    }
    // `acceptUndo` and `declineUndo` too: only simulated players are asked, and they always agree
    throw new CoreError(moveNotAllowed)
  }

  /** Takes back one or two moves, so that it is the turn of the player who asked. */
  #takeBack(seat: number) {
    const { positions, san } = this.state
    const count = Math.min(san.length, seat === this.#seatOnTurn ? 2 : 1)
    this.#set({
      positions: positions.slice(0, positions.length - count),
      san: san.slice(0, san.length - count),
      lastFrom: undefined,
      lastTo: undefined,
      undoAsked: undefined,
    })
  }

  protected override nextStep() {
    const { undoAsked, result, runningSince, whiteMs, blackMs } = this.state
    if (result) return undefined
    if (undoAsked) return { at: undoAsked.grantedAt, run: () => this.#takeBack(undoAsked.by) }
    if (this.setting.practice || runningSince === undefined) return undefined
    const loser = this.#whiteToMove ? whiteSeat : blackSeat
    const remainingMs = this.#whiteToMove ? whiteMs : blackMs
    return { at: runningSince + remainingMs, run: () => this.#loseOnTime(loser) }
  }

  #loseOnTime(loser: number) {
    this.#set(loser === whiteSeat ? { whiteMs: 0 } : { blackMs: 0 })
    const winner = loser === whiteSeat ? 'b' : 'w'
    const pieces = this.#position.board().flatMap((row) => row.filter((piece) => piece?.color === winner))
    this.#end(pieces.length === 1 ? '1/2-1/2' : wins(opponentOf(loser)))
  }

  protected gameView(seat: number | undefined) {
    const { positions, undoAsked, drawOfferedBy, runningSince, ...state } = this.state
    const position = this.#position
    const board = position.board().flatMap((row) =>
      row.flatMap((piece) => {
        if (!piece) return []
        return [[piece.square, piece.color === 'w' ? piece.type.toUpperCase() : piece.type] as const]
      }),
    )
    const legal = new Map<string, string[]>()
    if (seat !== undefined && seat === this.#seatOnTurn)
      for (const { from, to } of position.moves({ verbose: true })) {
        const targets = legal.get(from) ?? []
        if (!targets.includes(to)) legal.set(from, [...targets, to]) // a promotion is listed once for each piece
      }
    const chess: ChessView = {
      ...state,
      board: new Map(board),
      whiteToMove: this.#whiteToMove,
      legal,
      runningSince: runningSince === undefined ? undefined : this.dateOf(runningSince),
      white: whiteSeat,
      black: blackSeat,
      check: position.isCheck(),
      drawOffered: drawOfferedBy !== undefined,
      drawOfferedBy: drawOfferedBy ?? whiteSeat, // means nothing unless `drawOffered`
      takesBack: this.setting.practice,
      minutes,
      increment,
    }
    return { chess }
  }
}
