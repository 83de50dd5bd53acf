/**
 * Compares poker hands. A score starts with the hand's category, as its position in `handCategories`. The ranks that decide
 * follow, the most important first.
 */
import { type HandRank, handCategories } from '../model/poker_view'
import { ranks } from './cards'

export type Score = readonly number[]

// a card is a text such as "card:QD"
const rankOf = (card: string) => ranks.indexOf(card.charAt(5))
const suitOf = (card: string) => card.charAt(6)
const scoreOf = (category: (typeof handCategories)[number], values: readonly number[]): Score => [
  handCategories.indexOf(category),
  ...values,
]
const highestFirst = (one: number, other: number) => other - one

export function* combinations<T>(items: readonly T[], count: number, start = 0): Generator<T[]> {
  if (count === 0) yield []
  else
    for (let at = start; at <= items.length - count; at++)
      for (const rest of combinations(items, count - 1, at + 1)) yield [items[at] as T, ...rest]
}

/** The score of exactly five cards. */
export const handScore = (cards: readonly string[]): Score => {
  const values = cards.map(rankOf).sort(highestFirst)
  const counts = new Map<number, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  // the rank that occurs most often comes first
  const groups = [...counts].sort((one, other) => other[1] - one[1] || other[0] - one[0])
  const [most = 0, second = 0] = groups.map(([, count]) => count)
  const decisive = groups.map(([value]) => value)

  const [highest = 0, next = 0, , , lowest = 0] = values
  const isFlush = cards.every((card) => suitOf(card) === suitOf(cards[0] ?? ''))
  const isWheel = highest === 12 && next === 3 // ace, 2, 3, 4 and 5, where the ace counts as 1
  const isStraight = groups.length === 5 && (highest - lowest === 4 || isWheel)
  const top = isWheel ? next : highest

  if (isStraight) return scoreOf(isFlush ? 'straightFlush' : 'straight', [top])
  if (most === 4) return scoreOf('quads', decisive)
  if (most === 3 && second === 2) return scoreOf('fullHouse', decisive)
  if (isFlush) return scoreOf('flush', values)
  if (most === 3) return scoreOf('trips', decisive)
  if (most === 2) return scoreOf(second === 2 ? 'twoPair' : 'pair', decisive)
  return scoreOf('highCard', values)
}

export const compareScores = (one: Score, other: Score) => {
  for (let at = 0; at < Math.min(one.length, other.length); at++) {
    const difference = (one[at] ?? 0) - (other[at] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

/** In Omaha, a hand has exactly two of the player's cards and three of the board. */
function* hands(hole: readonly string[], board: readonly string[], omaha: boolean) {
  if (!omaha) yield* combinations([...hole, ...board], 5)
  else for (const own of combinations(hole, 2)) for (const shared of combinations(board, 3)) yield [...own, ...shared]
}

export const bestScore = (hole: readonly string[], board: readonly string[], omaha: boolean): Score => {
  let best: Score | undefined
  for (const hand of hands(hole, board, omaha)) {
    const score = handScore(hand)
    if (!best || compareScores(score, best) > 0) best = score
  }
  if (best) return best
  // before the flop there are fewer than five cards
  const values = [...hole, ...board].map(rankOf).sort(highestFirst)
  const [highest = 0, next] = values
  return highest === next ? scoreOf('pair', [highest]) : scoreOf('highCard', values)
}

/** The rank that decides between pairs of the same rank: the first one that differs. */
const kickerOf = (score: Score, rivals: readonly Score[]) => {
  const alike = rivals.filter(([category, rank]) => category === score[0] && rank === score[1])
  return score.find((value, at) => alike.some((rival) => rival[at] !== value)) ?? score[2]
}

/** `rivals` are the hands at the showdown. They decide which kicker is named. */
export const handRankOf = (score: Score, rivals: readonly Score[] = []): HandRank => {
  const [category = 0, rank = 0] = score
  const name = handCategories[category] ?? 'highCard'
  const kicker = kickerOf(score, rivals)
  return {
    category: name,
    rank: ranks.charAt(rank),
    kicker: name === 'pair' && kicker !== undefined ? ranks.charAt(kicker) : undefined,
  }
}
