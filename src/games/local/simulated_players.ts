/**
 * The simulated players of local tables. They see only what a person in their seat would see, and play badly but by the rules.
 */
import type { GameKind } from '../model/games'
import type { GameIntent } from '../model/intents'
import type { Random } from '../model/random'
import { mySeatIndex, type Player, type TableView } from '../model/table_view'

const names = ['Mira', 'Jonas', 'Priya', 'Tomás', 'Elif'] as const

/**
 * The index type matches the five names, so the lookup can't miss. Index 0 gives slot 2 and
 * account "mira", index 4 gives slot 6.
 */
export const botPlayer = (index: 0 | 1 | 2 | 3 | 4): Player => {
  const name = names[index]
  return { slot: index + 2, account: name.toLowerCase(), name }
}

/** A player's next move; undefined if it isn't their turn. */
type Strategy = (view: TableView, random: Random) => GameIntent | undefined

const oneOf = <T>(choices: readonly T[], random: Random): T | undefined => choices[random.below(choices.length)]

const playPoker: Strategy = (view, random) => {
  const { poker } = view
  const seat = mySeatIndex(view)
  const mine = seat === undefined ? undefined : poker?.players.get(seat)
  if (!poker || !mine || poker.toAct !== seat) return undefined
  const { toCall } = poker
  // The whole bet needed to stay in: with 20 already bet and 40 to call, it is 60.
  const currentBet = mine.bet + toCall
  // Drawn once, so the thresholds below split a single range: facing more than 20, it folds below
  // 0.2, calls up to 0.88 and otherwise raises.
  const chance = random.fraction()
  const act = (move: 'check' | 'call' | 'fold' | 'bet' | 'raise', amount = 0) => ({ t: 'poker', move, amount }) as const
  if (toCall === 0) {
    if (chance < 0.75) return act('check')
    // Amounts are whole bets on this street, not additions. From a current bet of 20 this raises
    // to 60, 80 or 100.
    return act(currentBet === 0 ? 'bet' : 'raise', currentBet + 40 + 20 * random.below(3))
  }
  if (chance < 0.2 && toCall > 20) return act('fold')
  if (chance < 0.88 || mine.stack <= toCall) return act('call')
  return act('raise', 2 * currentBet)
}

const playChess: Strategy = ({ chess }, random) => {
  if (!chess) return undefined
  const moves = [...chess.legal].flatMap(([from, targets]) => targets.map((to) => ({ t: 'chess', from, to }) as const))
  // En passant isn't counted as a capture, since its target square is empty.
  const captures = moves.filter(({ to }) => chess.board.has(to))
  // The other half of the time captures still compete with all moves: with 2 captures among 10
  // moves, one is played 60% of the time.
  return oneOf(captures.length > 0 && random.below(2) === 0 ? captures : moves, random)
}

const playCheckers: Strategy = ({ checkers }, random) => {
  // No turn check is needed, because `legal` is empty when it's another player's turn.
  const path = oneOf(checkers?.legal ?? [], random)
  return path && { t: 'checkers', path }
}

const playBackgammon: Strategy = (view, random) => {
  const { backgammon } = view
  if (!backgammon || backgammon.result) return undefined
  const onTurn = backgammon.whiteToMove ? backgammon.white : backgammon.black
  if (onTurn !== mySeatIndex(view)) return undefined
  if (!backgammon.rolled) return { t: 'bgask', request: 'roll' }
  const move = oneOf(backgammon.legal, random)
  return move && { t: 'bgmove', from: move[0], to: move[1] }
}

/** In games that aren't listed here, simulated players only sit at the table. */
export const strategies: Partial<Record<GameKind, Strategy>> = {
  holdem: playPoker,
  omaha: playPoker,
  chess: playChess,
  checkers: playCheckers,
  backgammon: playBackgammon,
}
