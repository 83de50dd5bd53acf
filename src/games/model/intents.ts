/** What a person asks a table to do. The table decides whether it is allowed. */
import { CoreError, type Refusal } from '../../core_bridge/native_core'
import { coordinate, type Form, filledText, flag, list, shape, tagged, text, type Value, whole } from './json'
import { cellSet, Layer } from './objects'

/** One of these words. Any other is refused, since a default would do something that nobody asked for. */
const oneOf = <W extends string>(words: readonly W[], refusal: (asked: string) => Refusal): Form<W> => ({
  read(value) {
    const word = words.find((one) => one === value)
    if (word === undefined) throw new CoreError(refusal(String(value).slice(0, 100)))
    return word
  },
  write: (value) => value,
})

export const moveNotAllowed = "That move isn't allowed."

export const pokerMoves = ['post', 'check', 'call', 'bet', 'raise', 'fold', 'allIn'] as const
export type PokerMove = (typeof pokerMoves)[number]

const chessRequest = oneOf(
  ['resign', 'offerDraw', 'acceptDraw', 'declineDraw', 'askUndo', 'acceptUndo', 'declineUndo'],
  () => moveNotAllowed,
)
export type ChessRequest = Value<typeof chessRequest>

const backgammonRequest = oneOf(['roll', 'double'], (asked) => `not a backgammon request: ${asked}`)
export type BackgammonRequest = Value<typeof backgammonRequest>

const id = whole()
const at = { x: coordinate, y: coordinate }

const intents = {
  // cards, dice and pieces of free tables; `n` and `up` are ignored: it's always one card, and it lands face up
  move: shape({ id, ...at, done: flag() }), // false while the object is still being dragged
  flip: shape({ id }),
  rotate: shape({ id, rot: whole() }), // the new rotation
  lock: shape({ id, locked: flag() }),
  roll: shape({ id }),
  counter: shape({ id, value: whole() }),
  draw: shape({ deck: id, n: whole(1) }), // into your hand
  deal: shape({ deck: id, n: whole(1) }), // to each seat
  take: shape({ deck: id, ...at, up: flag() }), // the top card onto the table
  shuffle: shape({ deck: id }),
  tohand: shape({ card: id }),
  play: shape({ index: whole(), ...at, up: flag() }), // a card of your hand onto the table

  poker: shape({
    move: oneOf(pokerMoves, (asked) => `not a poker move: ${asked}`),
    amount: whole(), // for a bet or raise: what the player's whole bet on this street becomes
  }),
  chess: shape({ from: text(), to: text(), promotion: filledText }),
  chessask: shape({ request: chessRequest }),
  checkers: shape({ path: list(whole(), 64) }), // the squares visited, the first one included
  bgmove: shape({ from: whole(), to: whole() }), // 24 is the bar, -1 is off the board
  bgask: shape({ request: backgammonRequest }),

  again: shape({}), // starts another game with the same people, after one has ended

  // role-play
  ping: shape({ cell: whole() }),
  hp: shape({ index: whole(), hp: whole() }), // `index` is a row of the initiative
  next: shape({}), // ends the turn
  fog: shape({ cells: cellSet, reveal: flag() }),
  layer: shape({ id, layer: Layer }),
  formula: shape({ formula: text(), label: text(), secret: flag() }), // if `secret`, only the game master sees the roll
}

const Intent = tagged(intents)
/** `t` says which intent it is: `{ t: 'flip', id }`. */
export type GameIntent = Value<typeof Intent>
export type IntentOf<Tag extends GameIntent['t']> = Extract<GameIntent, { t: Tag }>

export const encodeIntent = Intent.write
export const decodeIntent = Intent.read
