/** A poker table as one person sees it. Cards that are hidden from them are undefined. */
import { pokerMoves } from './intents'
import { byNumber, filledText, flag, ifObject, list, optional, shape, text, type Value, whole, word } from './json'
import { cardList } from './objects'

/** "waiting" is for the next hand; players who are "out" have no chips left. */
export const PokerStatus = word(['waiting', 'active', 'folded', 'allIn', 'out'], 'waiting')
export type PokerStatus = Value<typeof PokerStatus>

export const PokerStreet = word(['preflop', 'flop', 'turn', 'river', 'showdown'], 'preflop')
export type PokerStreet = Value<typeof PokerStreet>

/** From the weakest to the strongest. */
export const handCategories = [
  'highCard',
  'pair',
  'twoPair',
  'trips',
  'straight',
  'flush',
  'fullHouse',
  'quads',
  'straightFlush',
] as const

export const HandRank = shape({
  category: word(handCategories, 'highCard'),
  rank: text(), // "K" for a pair of kings
  kicker: filledText, // the rank that decides between equal pairs; other hands have none
})
export type HandRank = Value<typeof HandRank>

/** What a player did last. */
export const PokerLast = shape({ move: word(pokerMoves, 'post'), amount: whole() })
export type PokerLast = Value<typeof PokerLast>

const PokerPlayer = shape({
  stack: whole(),
  bet: whole(), // on this street
  status: PokerStatus,
  last: ifObject(PokerLast),
  hole: cardList,
  best: ifObject(HandRank),
})
export type PokerPlayer = Value<typeof PokerPlayer>

export const Pot = shape({ amount: whole(), eligible: list(whole()) }) // seats that can win it
export type Pot = Value<typeof Pot>

export const PokerLogKind = word(
  ['posts', 'checks', 'calls', 'bets', 'raises', 'allIn', 'folds', 'flop', 'turn', 'river', 'wins', 'newHand'],
  'wins',
)
export type PokerLogKind = Value<typeof PokerLogKind>

export const PokerLog = shape({
  kind: PokerLogKind,
  slot: optional(whole()), // the player's; two people may have the same name
  name: text(), // empty if cards were dealt to the board
  you: flag(),
  amount: whole(),
  cards: list(text()), // that were dealt to the board
})
export type PokerLog = Value<typeof PokerLog>

export const PokerView = shape({
  omaha: flag(),
  hand: whole(), // its number, counted from the start of the game
  small: whole(),
  big: whole(),
  blindsRiseAt: optional(whole()), // times are milliseconds since 1970
  button: whole(), // seats are numbered as in the table's list
  toAct: optional(whole()),
  turnEndsAt: optional(whole()),
  turnSeconds: whole(30),
  board: list(text()),
  pots: list(Pot),
  players: byNumber(PokerPlayer), // by seat
  street: PokerStreet,
  toCall: whole(), // what this player has to add
  minRaiseTo: whole(), // the least and most that this player's whole bet can become
  maxRaiseTo: whole(),
  log: list(PokerLog),
})
export type PokerView = Value<typeof PokerView>

export const potTotal = ({ pots }: PokerView) => pots.reduce((total, { amount }) => total + amount, 0)
