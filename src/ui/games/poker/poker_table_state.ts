/** The state of a poker table's screen: whether it is the person's turn, and the amount that they have chosen to bet. */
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
  /** What the person's whole bet on this street becomes when they raise. */
  @observable accessor raiseAmount: number
  /** The text in the field for the amount. */
  @observable accessor amountText: string
  @observable private accessor now = Date.now()

  constructor(
    view: PokerTableView,
    readonly actions: TableActions,
  ) {
    super()
    this.view = view
    // between hands there is no least raise
    this.raiseAmount = view.poker.minRaiseTo || view.poker.big
    this.amountText = String(this.raiseAmount)
  }

  override start() {
    // the chosen amount is reset on each new street, and when another raise has increased the least one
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

  /** The person has no seat, or they have gone and the others play on without them. */
  get isWatching() {
    return this.mySeat === undefined || isGone(this.view, this.view.seats[this.mySeat])
  }

  /** The person has lost all their chips while others play on. */
  get isOut() {
    return this.#me?.stack === 0 && this.#me.status === 'out'
  }

  /**
   * Whether the person would lose chips that they can still win back if they left now. Before the first cards of the board, a
   * mere blind doesn't count.
   */
  get hasStake() {
    const { pots, street, big } = this.poker
    const isPlaying = this.#me?.status === 'active' || this.#me?.status === 'allIn'
    return pots.length > 0 && isPlaying && (this.#myBet > big || street !== 'preflop')
  }

  @computed get isMyTurn() {
    return this.mySeat !== undefined && this.poker.toAct === this.mySeat
  }

  /** A hand is over, and the next one starts by itself. */
  get isBetweenHands() {
    const { pots, players } = this.poker
    return pots.length === 0 && [...players.values()].filter(({ stack }) => stack > 0).length > 1
  }

  @computed get canRaise() {
    return this.isMyTurn && this.poker.toCall + this.#myBet < this.poker.maxRaiseTo
  }

  @computed get nobodyHasBet() {
    // a player who has left isn't in the list, but what they bet still has to be called
    return this.poker.toCall === 0 && [...this.poker.players.values()].every(({ bet }) => bet === 0)
  }

  /** With a pot limit, a person may have more chips than they can bet. */
  get canGoAllIn() {
    return this.poker.maxRaiseTo === this.myStack + this.#myBet
  }

  /** Whether the chosen raise takes all the person's chips. */
  get isRaiseAllIn() {
    return this.canGoAllIn && this.raiseAmount >= this.poker.maxRaiseTo
  }

  @computed get secondsLeft() {
    const { turnEndsAt } = this.poker
    return turnEndsAt === undefined ? 0 : Math.max(0, Math.floor((turnEndsAt - this.now) / 1000))
  }

  /** The amount of a raise by a share of the pot. The pot is counted as it is after calling. */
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

  /** Doesn't correct the text while the person is typing. */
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
    if (this.isRaiseAllIn) this.allIn()
    else this.#send(this.nobodyHasBet ? 'bet' : 'raise', this.raiseAmount)
  }

  allIn() {
    if (this.canGoAllIn) this.#send('allIn', this.poker.maxRaiseTo)
  }
}
