/** A poker table as its person plays there: whether it is their turn, and how much they are about to bet. */
import { computed, observable, observableRef } from 'mobx'
import type { PokerMove } from '../../../games/model/intents'
import { type PokerView, potTotal } from '../../../games/model/poker_view'
import { isGone, mySeatIndex, type TableView } from '../../../games/model/table_view'
import { ViewState } from '../../../toolkit/view_state'
import { sendIntent, type TableActions } from '../table_actions'

export interface PokerTableView extends TableView {
  readonly poker: PokerView
}

export const isPokerTable = (view: TableView): view is PokerTableView => view.poker !== undefined

export class PokerTableState extends ViewState {
  @observableRef accessor view: PokerTableView
  /** What the whole bet on this street is to become. */
  @observable accessor raiseAmount: number
  /** As it stands in its field. */
  @observable accessor amountText: string
  @observable private accessor now = Date.now()

  constructor(
    view: PokerTableView,
    readonly actions: TableActions,
  ) {
    super()
    this.view = view
    // between hands there is no least bet
    this.raiseAmount = view.poker.minRaiseTo || view.poker.big
    this.amountText = String(this.raiseAmount)
  }

  override start() {
    // what somebody chose holds for this street, and only until another raise makes it too little
    this.react(
      () => [this.poker.hand, this.poker.street, this.poker.minRaiseTo],
      () => this.poker.toAct !== undefined && this.setRaise(this.poker.minRaiseTo),
    )
    this.every(1000, () => {
      this.now = Date.now()
    })
  }

  get poker() {
    return this.view.poker
  }

  @computed get mySeat() {
    return mySeatIndex(this.view)
  }

  get #me() {
    return this.mySeat === undefined ? undefined : this.poker.players.get(this.mySeat)
  }

  get myStack() {
    return this.#me?.stack ?? 0
  }

  get #myBet() {
    return this.#me?.bet ?? 0
  }

  get isAlone() {
    const { seats } = this.view
    return seats.filter((player) => player && !isGone(this.view, player)).length < 2
  }

  /** They have no seat, or the others play on without them. */
  get isWatching() {
    return this.mySeat === undefined || isGone(this.view, this.view.seats[this.mySeat])
  }

  /** All their chips are gone while others play on. */
  get isOut() {
    return this.#me?.stack === 0 && this.#me.status === 'out'
  }

  /** More than a blind of theirs lies in the pot, and they can still win it. */
  get hasStake() {
    const { pots, street, big } = this.poker
    const isPlaying = this.#me?.status === 'active' || this.#me?.status === 'allIn'
    return pots.length > 0 && isPlaying && (this.#myBet > big || street !== 'preflop')
  }

  @computed get isMyTurn() {
    return this.mySeat !== undefined && this.poker.toAct === this.mySeat
  }

  /** A hand is over, and another one follows by itself. */
  get isBetweenHands() {
    const { pots, players } = this.poker
    return pots.length === 0 && [...players.values()].filter(({ stack }) => stack > 0).length > 1
  }

  @computed get canRaise() {
    return this.isMyTurn && this.poker.toCall + this.#myBet < this.poker.maxRaiseTo
  }

  @computed get nobodyHasBet() {
    return this.poker.toCall === 0 && [...this.poker.players.values()].every(({ bet }) => bet === 0)
  }

  /** Where bets end with the pot, a person may have more chips than they can bet. */
  get canGoAllIn() {
    return this.poker.maxRaiseTo === this.myStack + this.#myBet
  }

  get isAllIn() {
    return this.canGoAllIn && this.raiseAmount >= this.poker.maxRaiseTo
  }

  @computed get secondsLeft() {
    const { turnEndsAt } = this.poker
    return turnEndsAt === undefined ? 0 : Math.max(0, Math.floor((turnEndsAt - this.now) / 1000))
  }

  /** A raise by a share of the pot as it is after calling. */
  potRaise(share: number) {
    const { poker } = this
    return this.#myBet + poker.toCall + Math.floor((potTotal(poker) + poker.toCall) * share)
  }

  #clamped(amount: number) {
    const { minRaiseTo, maxRaiseTo } = this.poker
    return Math.max(minRaiseTo, Math.min(maxRaiseTo, amount))
  }

  setRaise(amount: number) {
    this.raiseAmount = this.#clamped(amount)
    this.amountText = String(this.raiseAmount)
  }

  /** Leaves what is being typed as it is. */
  typeAmount(text: string) {
    this.amountText = text.replace(/\D/g, '')
    if (this.amountText !== '') this.raiseAmount = this.#clamped(Number(this.amountText))
  }

  #send(move: PokerMove, amount = 0) {
    if (this.isMyTurn && !this.view.hostAway) sendIntent(this.actions, this.view, { t: 'poker', move, amount })
  }

  fold() {
    this.#send('fold')
  }

  checkOrCall() {
    this.#send(this.poker.toCall === 0 ? 'check' : 'call')
  }

  raise() {
    if (!this.canRaise) return
    if (this.isAllIn) this.allIn()
    else this.#send(this.nobodyHasBet ? 'bet' : 'raise', this.raiseAmount)
  }

  allIn() {
    if (this.canGoAllIn) this.#send('allIn', this.poker.maxRaiseTo)
  }
}
