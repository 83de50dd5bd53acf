/*
 * Checks the scoring functions against known totals and small worked examples. A score lists the
 * category's position first, then ranks counted from 0 for a two up to 12 for an ace.
 */
import { expect, test } from 'vitest'
import { standardDeck } from './cards'
import { bestScore, combinations, compareScores, handRankOf, handScore } from './poker_hands'

const cards = (text: string) => text.split(' ').map((card) => `card:${card}`)

test('there are as many hands of each category, and as many different scores, as mathematics says', () => {
  const categories = Array(9).fill(0)
  const classes = new Set<number>()
  for (const hand of combinations(standardDeck(), 5)) {
    const score = handScore(hand)
    categories[score[0] ?? 0]++
    // The leading 1 keeps scores of different lengths apart, and no value reaches 16: [4, 3] gives
    // 1, 20, 323.
    classes.add(score.reduce((key, value) => key * 16 + value, 1))
  }
  expect(categories).toEqual([1302540, 1098240, 123552, 54912, 10200, 5108, 3744, 624, 40])
  expect(classes.size).toBe(7462)
})

test.each([
  ['the wheel is the lowest straight', 'AC 2D 3H 4S 5C', [4, 3]],
  ['a straight doesn’t continue from ace to two', 'QC KD AH 2S 3C', [0, 12, 11, 10, 1, 0]],
  ['two pair', 'KC KD 4H 4S QC', [2, 11, 2, 10]],
  ['a full house', '3C 3D 3H AS AC', [6, 1, 12]],
])('%s', (_, hand, score) => {
  expect(handScore(cards(hand))).toEqual(score)
})

test('a player’s best hand is found and named', () => {
  const board = cards('2H 9C TD JS QC')
  expect(bestScore(cards('KD KS'), board, false)).toEqual([4, 11])
  // A flush would need more than two hearts from the hand, so ace and king join the jack, ten and
  // nine.
  expect(bestScore(cards('AH KH 7H 6H'), cards('2H 9C TD JS 3C'), true)).toEqual([0, 12, 11, 9, 8, 7])
  // Without a board Omaha has no five-card hands, so the ranks are listed; 11 and 7 differ, so no
  // pair is scored.
  expect(bestScore(cards('KC 9D 9S 2C'), [], true)).toEqual([0, 11, 7, 7, 0])
  expect(handRankOf(bestScore(cards('8C 8D'), [], false))).toEqual({ category: 'pair', rank: '8', kicker: undefined })
  expect(handRankOf([1, 9, 12, 5, 2])).toEqual({ category: 'pair', rank: 'J', kicker: 'A' })
  // Both kickers start with the ace, so the next rank decides: 5 against 4 names the seven.
  expect(handRankOf([1, 9, 12, 5, 2], [[1, 9, 12, 4, 3]])).toEqual({ category: 'pair', rank: 'J', kicker: '7' })
  expect(handRankOf([4, 3])).toMatchObject({ category: 'straight', rank: '5' })
  expect(compareScores([5, 12, 9, 7, 4, 2], [5, 12, 9, 7, 4, 1])).toBeGreaterThan(0)
})
