/**
 * Texas Hold'em without a limit, and Omaha with bets up to the pot. The next hand starts by itself as long as two players have
 * chips. A player whose time runs out checks, or folds if they would have to pay.
 */
import { CoreError } from '../../core_bridge/native_core'
import { type GameIntent, moveNotAllowed, type PokerMove } from '../model/intents'
import { byName, flag, list, optional, shape, text, type Value, whole, word } from '../model/json'
import {
  PokerLast,
  PokerLogKind,
  type PokerPlayer,
  PokerStatus,
  PokerStreet,
  type PokerView,
  type Pot,
} from '../model/poker_view'
import type { Player } from '../model/table_view'
import { shuffleList, standardDeck } from './cards'
import { bestScore, compareScores, handRankOf, type Score } from './poker_hands'
import { GameTable } from './table'

const PokerSeat = shape({
  stack: whole(),
  bet: whole(), // on this street
  total: whole(), // in this hand; stays in the pot if the player leaves
  status: PokerStatus,
  last: optional(PokerLast),
  hole: list(text()),
  acted: flag(), // since the last raise or the start of the street
  idle: flag(), // their time ran out
})
type PokerSeat = Value<typeof PokerSeat>

const PokerState = shape({
  seats: list(PokerSeat),
  purses: byName(whole()), // chips of players who have left, by account
  // "waiting": no hand is played until more players are there; "runOut": nobody can bet any more, and the rest of the board is
  // dealt; "over": the hand has ended, and the next one follows
  phase: word(['waiting', 'betting', 'runOut', 'over'], 'waiting'),
  phaseEndsAt: whole(),
  toAct: whole(),
  hand: whole(),
  button: whole(),
  deck: list(text()),
  board: list(text()),
  street: PokerStreet,
  currentBet: whole(),
  lastRaise: whole(),
  log: list(shape({ kind: PokerLogKind, slot: optional(whole()), name: text(), amount: whole(), cards: list(text()) })),
})
type PokerState = Value<typeof PokerState>

const firstStack = 2000
const smallBlind = 10
const bigBlind = 20
const turnSeconds = 30
const runOutStreetMs = 900
const handPauseMs = 4000

const emptySeat: PokerSeat = {
  stack: 0,
  bet: 0,
  total: 0,
  status: 'out',
  last: undefined,
  hole: [],
  acted: false,
  idle: false,
}

const sum = (amounts: readonly number[]) => amounts.reduce((total, amount) => total + amount, 0)

export class PokerTable extends GameTable<PokerState> {
  protected readonly stateForm = PokerState
  protected state: PokerState = {
    seats: this.seats.map((player) => (player ? { ...emptySeat, stack: firstStack } : emptySeat)),
    purses: new Map(),
    phase: 'waiting',
    phaseEndsAt: 0,
    toAct: 0,
    hand: this.setting.practice ? 36 : 0, // simulated players seem to have played for a while
    button: this.seats.length - 1,
    deck: [],
    board: [],
    street: 'preflop',
    currentBet: 0,
    lastRaise: bigBlind,
    log: [],
  }

  get #omaha() {
    return this.setting.kind === 'omaha'
  }

  get #potTotal() {
    return sum(this.state.seats.map(({ total }) => total))
  }

  #set(changes: Partial<PokerState>) {
    this.state = { ...this.state, ...changes }
  }

  #seat(seat: number): PokerSeat {
    return this.state.seats[seat] ?? emptySeat
  }

  #setSeat(seat: number, changes: Partial<PokerSeat>) {
    this.#set({ seats: this.state.seats.with(seat, { ...this.#seat(seat), ...changes }) })
  }

  #setSeats(change: (seat: PokerSeat, at: number) => Partial<PokerSeat>) {
    this.#set({ seats: this.state.seats.map((seat, at) => ({ ...seat, ...change(seat, at) })) })
  }

  readonly #canAct = (seat: number) => this.#seat(seat).status === 'active'
  readonly #inHand = (seat: number) => ['active', 'allIn'].includes(this.#seat(seat).status)

  /** The score of each player's cards, with the board that it was computed for. Cached because everybody's view needs them. */
  readonly #scores = new WeakMap<readonly string[], { readonly board: readonly string[]; readonly score: Score }>()
  readonly #scoreOf = (seat: number): Score => {
    const { hole } = this.#seat(seat)
    const { board } = this.state
    const cached = this.#scores.get(hole)
    if (cached?.board === board) return cached.score
    const score = bestScore(hole, board, this.#omaha)
    this.#scores.set(hole, { board, score })
    return score
  }

  #seatsWith(test: (seat: number) => boolean) {
    return this.seats.map((_, seat) => seat).filter(test)
  }

  /** The first seat after `from` that passes the test. `from` itself is tried last. */
  #nextSeat(from: number, test: (seat: number) => boolean) {
    const order = this.seats.map((_, at) => (from + 1 + at) % this.seats.length)
    return order.find(test) ?? from
  }

  #log(kind: PokerLogKind, seat?: number, amount = 0, cards: readonly string[] = []) {
    const player = seat === undefined ? undefined : this.seats[seat]
    const line = { kind, slot: player?.slot, name: player?.name ?? '', amount, cards }
    this.#set({ log: [...this.state.log, line] })
  }

  protected override isValidState({ seats, toAct }: PokerState) {
    return seats.length === this.seats.length && seats[toAct] !== undefined
  }

  /** Files don't contain the current hand: players get their bets back, and the loaded table deals a new one. */
  protected override get stateForFile(): PokerState {
    const { seats } = this.state
    // bets of players who have left go to a player who is still in the hand
    const forfeited = sum(seats.map(({ total }, at) => (this.seats[at] ? 0 : total)))
    const [heir] = this.#seatsWith(this.#inHand)
    const stackOf = ({ stack, total }: PokerSeat, at: number) =>
      this.seats[at] ? stack + total + (at === heir ? forfeited : 0) : 0
    return {
      ...this.state,
      seats: seats.map((seat, at) => ({ ...emptySeat, stack: stackOf(seat, at) })),
      phase: 'over',
      phaseEndsAt: this.now,
      deck: [],
      board: [],
      street: 'preflop',
      currentBet: 0,
      log: [],
    }
  }

  protected override begin() {
    this.#startHand()
  }

  #startHand() {
    const statusOf = (seat: number) => (this.isThere(seat) ? 'active' : 'waiting')
    this.#setSeats(({ stack }, at) => ({ ...emptySeat, stack, status: stack > 0 ? statusOf(at) : 'out' }))
    const playing = this.#seatsWith(this.#canAct)
    if (playing.length < 2) {
      this.#setSeats(({ status }) => ({ status: status === 'active' ? 'waiting' : status }))
      return this.#set({ phase: 'waiting' })
    }
    const deck = standardDeck()
    shuffleList(deck, this.setting.random)
    const button = this.#nextSeat(this.state.button, this.#canAct)
    for (const seat of playing) this.#setSeat(seat, { hole: deck.splice(this.#omaha ? -4 : -2).toReversed() })
    this.#set({ deck, button, hand: this.state.hand + 1, log: [], board: [], street: 'preflop' })

    const smallSeat = playing.length === 2 ? button : this.#nextSeat(button, this.#canAct)
    const bigSeat = this.#nextSeat(smallSeat, this.#canAct)
    this.#post(smallSeat, smallBlind)
    this.#post(bigSeat, bigBlind)
    this.#set({ currentBet: bigBlind, lastRaise: bigBlind })
    this.#continueHand(bigSeat)
  }

  #post(seat: number, blind: number) {
    const amount = Math.min(this.#seat(seat).stack, blind)
    this.#pay(seat, amount)
    this.#setSeat(seat, { last: { move: 'post', amount } })
    this.#log('posts', seat, amount)
  }

  /** Returns whether the player has no chips left. */
  #pay(seat: number, amount: number) {
    const { stack, bet, total } = this.#seat(seat)
    const isAllIn = amount === stack
    this.#setSeat(seat, { stack: stack - amount, bet: bet + amount, total: total + amount })
    if (isAllIn) this.#setSeat(seat, { status: 'allIn' })
    return isAllIn
  }

  /** The least and the most that a player can raise their whole bet to. */
  #raiseRange(seat: number) {
    const { stack, bet } = this.#seat(seat)
    const { currentBet, lastRaise } = this.state
    const most = this.#omaha ? Math.min(stack + bet, this.#potTotal + 2 * currentBet - bet) : stack + bet
    return { least: Math.min(most, currentBet + Math.max(lastRaise, bigBlind)), most }
  }

  protected play(seat: number, intent: GameIntent, seenSeq: number) {
    this.expectTurn(seat, this.state.phase === 'betting' ? this.state.toAct : undefined, seenSeq)
    if (intent.t !== 'poker') throw new CoreError(moveNotAllowed)
    this.#act(seat, intent.move, intent.amount)
    this.#setSeat(seat, { idle: false })
  }

  /** Acts for a player whose time has run out, or who has gone. */
  #endTurn(seat: number) {
    const isFree = this.#seat(seat).bet >= this.state.currentBet
    this.#act(seat, isFree ? 'check' : 'fold', 0)
    this.#setSeat(seat, { idle: !this.setting.practice }) // simulated players can wait
  }

  /**
   * Players whose time ran out count as gone, so that the next hand doesn't wait for them. They can come back at any time.
   * The last player stays, because a table without players is closed.
   */
  #markIdleGone() {
    for (const [at, { idle }] of this.state.seats.entries()) {
      const player = this.seats[at]
      if (player && idle && this.playing.length > 1) this.markGone(player.slot)
    }
  }

  #act(seat: number, move: PokerMove, amount: number) {
    const { bet, stack } = this.#seat(seat)
    const toCall = Math.max(0, this.state.currentBet - bet)
    switch (move) {
      case 'fold':
        this.#setSeat(seat, { status: 'folded', last: { move, amount: 0 } })
        this.#log('folds', seat)
        break
      case 'check':
        if (toCall > 0) throw new CoreError(moveNotAllowed)
        this.#setSeat(seat, { last: { move, amount: 0 } })
        this.#log('checks', seat)
        break
      case 'call':
        this.#bet(seat, bet + Math.min(stack, toCall), 'call', 'calls')
        break
      case 'bet':
      case 'raise':
      case 'allIn':
        this.#raise(seat, move, amount)
        break
      case 'post':
        throw new CoreError(moveNotAllowed)
    }
    this.#setSeat(seat, { acted: true })
    this.#continueHand(seat)
  }

  #raise(seat: number, move: PokerMove, amount: number) {
    const { currentBet, lastRaise } = this.state
    const { least, most } = this.#raiseRange(seat)
    const target = move === 'allIn' ? most : Math.min(most, Math.max(least, amount))
    if (target <= currentBet && move !== 'allIn') throw new CoreError(moveNotAllowed)
    if (target > currentBet) {
      this.#set({ currentBet: target, lastRaise: Math.max(lastRaise, target - currentBet) })
      this.#setSeats(() => ({ acted: false }))
    }
    if (currentBet === 0) this.#bet(seat, target, 'bet', 'bets')
    else this.#bet(seat, target, 'raise', 'raises')
  }

  #bet(seat: number, target: number, move: PokerMove, kind: PokerLogKind) {
    const isAllIn = this.#pay(seat, target - this.#seat(seat).bet)
    const amount = isAllIn ? this.#seat(seat).total : target
    this.#setSeat(seat, { last: { move: isAllIn ? 'allIn' : move, amount } })
    this.#log(isAllIn ? 'allIn' : kind, seat, amount)
  }

  /** Called after a player has acted or left. The next player gets the turn, or the street or hand ends. */
  #continueHand(from: number) {
    const inHand = this.#seatsWith(this.#inHand)
    if (inHand.length <= 1) return this.#award([{ amount: this.#potTotal, eligible: inHand }])
    const canBet = inHand.filter(this.#canAct)
    const toRespond = canBet.filter((seat) => {
      const { acted, bet } = this.#seat(seat)
      return !acted || bet < this.state.currentBet
    })
    const [bettor = 0] = canBet
    const others = inHand.filter((seat) => seat !== bettor)
    // if all others are all in and this player's bet covers theirs, nobody can bet any more
    const isCovered = canBet.length === 1 && others.every((seat) => this.#seat(seat).bet <= this.#seat(bettor).bet)
    if (toRespond.length === 0 || isCovered) return this.#endStreet()
    this.#turnTo(this.#nextSeat(from, (seat) => toRespond.includes(seat)))
  }

  #turnTo(seat: number) {
    this.#set({ phase: 'betting', toAct: seat, phaseEndsAt: this.now + turnSeconds * 1000 })
  }

  #endStreet() {
    this.#setSeats(({ status, last }) => ({ bet: 0, acted: false, last: status === 'active' ? undefined : last }))
    this.#set({ currentBet: 0, lastRaise: bigBlind })
    const { street } = this.state
    if (street === 'preflop') this.#deal('flop', 3)
    else if (street === 'flop') this.#deal('turn', 1)
    else if (street === 'turn') this.#deal('river', 1)
    else {
      this.#set({ street: 'showdown' })
      return this.#award(this.#pots())
    }
    if (this.#seatsWith(this.#canAct).length > 1) this.#turnTo(this.#nextSeat(this.state.button, this.#canAct))
    else this.#set({ phase: 'runOut', phaseEndsAt: this.now + runOutStreetMs })
  }

  #deal(street: 'flop' | 'turn' | 'river', count: number) {
    const { deck, board } = this.state
    const cards = deck.slice(-count).toReversed()
    this.#set({ street, deck: deck.slice(0, -count), board: [...board, ...cards] })
    this.#log(street, undefined, 0, cards)
  }

  /** The main pot, and a side pot for the bets beyond the stake of each player who is all in. */
  #pots(): readonly Pot[] {
    let paid = this.state.seats.map(({ total }) => total)
    const pots: Pot[] = []
    for (;;) {
      const eligible = this.#seatsWith((seat) => (paid[seat] ?? 0) > 0 && this.#inHand(seat))
      const allIn = eligible.filter((seat) => !this.#canAct(seat))
      // a pot gets from everybody at most as much as the player who is all in with the least has paid
      const level = Math.min(Number.MAX_SAFE_INTEGER, ...allIn.map((seat) => paid[seat] ?? 0))
      const amount = sum(paid.map((chips) => Math.min(chips, level)))
      if (amount === 0) return pots
      paid = paid.map((chips) => Math.max(0, chips - level))
      const last = pots.at(-1)
      if (last && (eligible.length === 0 || eligible.length === last.eligible.length))
        pots[pots.length - 1] = { ...last, amount: last.amount + amount }
      else pots.push({ amount, eligible })
    }
  }

  /** Gives each pot to the best hand. Without a showdown only one player is left, and no cards are compared. */
  #award(pots: readonly Pot[]) {
    const { button, street } = this.state
    const isShowdown = street === 'showdown'
    const scores = new Map(isShowdown ? this.#seatsWith(this.#inHand).map((seat) => [seat, this.#scoreOf(seat)]) : [])
    for (const { amount, eligible } of pots) {
      const best =
        eligible
          .map((seat) => scores.get(seat) ?? [])
          .sort(compareScores)
          .at(-1) ?? []
      const winners = new Set(eligible.filter((seat) => compareScores(scores.get(seat) ?? [], best) === 0))
      const share = Math.floor(amount / winners.size)
      let oddChips = amount - share * winners.size
      // chips that can't be split evenly go to the winners who sit first after the button
      for (let at = 1; at <= this.seats.length; at++) {
        const seat = (button + at) % this.seats.length
        if (!winners.has(seat)) continue
        const won = share + (oddChips-- > 0 ? 1 : 0)
        this.#setSeat(seat, { stack: this.#seat(seat).stack + won })
        this.#log('wins', seat, won)
      }
    }
    this.#setSeats(() => ({ bet: 0, total: 0 }))
    this.#set({ phase: 'over', phaseEndsAt: this.now + handPauseMs, currentBet: 0 })
  }

  protected override nextStep() {
    const { phase, phaseEndsAt: at, toAct } = this.state
    switch (phase) {
      case 'waiting':
        return undefined
      case 'betting':
        // the turn of a player who has gone ends at once
        return { at: this.isThere(toAct) ? at : this.now, run: () => this.#endTurn(toAct) }
      case 'runOut':
        return { at, run: () => this.#endStreet() }
      case 'over':
        return {
          at,
          run: () => {
            this.#markIdleGone()
            this.#startHand()
          },
        }
    }
  }

  /** The game is over when one player has all chips. The chips of players who have left count too. */
  protected override get isOver() {
    const { phase, seats, purses } = this.state
    const stacks = [...seats.map(({ stack }) => stack), ...purses.values()].filter((chips) => chips > 0)
    return phase === 'waiting' && stacks.length === 1 && this.playing.length > 1
  }

  /** Starts another game, in which everybody gets new chips. */
  protected override beginAgain() {
    this.#set({ purses: new Map() })
    this.#setSeats((_, at) => ({ stack: this.seats[at] ? firstStack : 0 }))
    this.#startHand()
  }

  /** The player joins with the next hand. If they were here before, they get the chips that they left with. */
  protected override seatTaken(seat: number, { account }: Player) {
    const { total } = this.#seat(seat)
    const purses = new Map(this.state.purses)
    const stack = purses.get(account) ?? firstStack
    purses.delete(account)
    this.#set({ purses })
    this.#setSeat(seat, { ...emptySeat, total, stack, status: 'waiting' })
  }

  protected override peopleChanged() {
    if (this.state.phase === 'waiting') this.#startHand()
  }

  protected override seatLeft(seat: number, { account }: Player) {
    const { stack, total } = this.#seat(seat)
    const wasPlaying = this.#inHand(seat)
    this.#set({ purses: new Map(this.state.purses).set(account, stack) })
    this.#setSeat(seat, { ...emptySeat, total, status: 'folded' })
    const { phase, toAct } = this.state
    if (!wasPlaying || (phase !== 'betting' && phase !== 'runOut')) return
    if (toAct === seat || this.#seatsWith(this.#inHand).length === 1) this.#continueHand(seat)
  }

  protected gameView(viewer: number | undefined) {
    const { phase, phaseEndsAt, toAct, log, hand, button, board, street, currentBet } = this.state
    const isBetting = phase === 'betting'
    const own = viewer === undefined ? undefined : this.#seat(viewer)
    const range = viewer === undefined ? undefined : this.#raiseRange(viewer)
    const players = new Map(
      this.#seatsWith((seat) => !!this.seats[seat]).map((seat) => [seat, this.#playerFor(viewer, seat)]),
    )
    const poker: PokerView = {
      omaha: this.#omaha,
      hand,
      small: smallBlind,
      big: bigBlind,
      button,
      toAct: isBetting ? toAct : undefined,
      turnEndsAt: isBetting ? this.dateOf(phaseEndsAt) : undefined,
      turnSeconds,
      board,
      pots: phase === 'over' || phase === 'waiting' ? [] : this.#pots(),
      players,
      street,
      toCall: own ? Math.max(0, currentBet - own.bet) : 0,
      minRaiseTo: range?.least ?? 0,
      maxRaiseTo: range?.most ?? 0,
      log: log.map((line) => ({
        ...line,
        you: viewer !== undefined && line.slot !== undefined && line.slot === this.seats[viewer]?.slot,
      })),
    }
    return { poker }
  }

  #playerFor(viewer: number | undefined, seat: number): PokerPlayer {
    const { stack, bet, status, last, hole } = this.#seat(seat)
    const isShowdown = this.state.street === 'showdown'
    const isPlaying = this.#inHand(seat)
    const isOpen = seat === viewer || (isShowdown && isPlaying)
    const rivals = isShowdown ? this.#seatsWith(this.#inHand).map(this.#scoreOf) : []
    return {
      stack,
      bet,
      // when the game is over, no next hand comes to wait for
      status: status === 'waiting' && this.isOver ? 'active' : status,
      last,
      hole: isOpen ? hole : isPlaying ? hole.map(() => undefined) : [],
      best: isOpen && isPlaying && hole.length > 0 ? handRankOf(this.#scoreOf(seat), rivals) : undefined,
    }
  }
}
