/*
 * Checks backgammon moves on bare boards first, then whole turns on a test table whose dice are
 * fixed in advance. Special positions reach the table by saving it, replacing the checkers and
 * reopening it. Time is faked around each test, because a roll without a move passes the turn only
 * after a delay.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestTable } from '../../../tests/test_table'
import { seededRandom } from '../model/random'
import { afterBackgammonMove, type BackgammonBoard, backgammonMoves, backgammonStart, dieFor } from './backgammon_table'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Every position in which a turn with these dice can end. */
const positions = (board: BackgammonBoard, dice: readonly number[], found = new Set<string>()) => {
  const moves = backgammonMoves(board, dice)
  // A branch also ends here with dice left over if none of them can be used. The set merges
  // positions that different orders of moves lead to.
  if (moves.length === 0) found.add(JSON.stringify(board))
  for (const move of moves) {
    // `toSpliced` copies the list, so the other moves of this loop still have all their dice.
    const left = dice.toSpliced(dice.indexOf(dieFor(board, dice, move)), 1)
    positions(afterBackgammonMove(board, move), left, found)
  }
  return found
}

test('every first roll leads to the published number of positions, for both sides', () => {
  // The starting position is symmetrical, so changing the side to move is enough.
  const mirrored = { ...backgammonStart, whiteToMove: false }
  const after = (board: BackgammonBoard, one: number, other: number) =>
    positions(board, one === other ? [one, one, one, one] : [one, other]).size
  const known = [
    [2, 1, 15],
    [3, 1, 16],
    [6, 5, 7],
    [1, 1, 42],
    [3, 3, 73],
  ] as const
  for (const board of [backgammonStart, mirrored]) {
    for (const [one, other, count] of known) expect(after(board, one, other), `${one}${other}`).toBe(count)
    let all = 0
    // `other` stops at `one`, so 2-1 and 1-2 count as one roll: 21 rolls in all.
    for (let one = 1; one <= 6; one++) for (let other = 1; other <= one; other++) all += after(board, one, other)
    expect(all).toBe(447)
  }
})

const place = (checkers: Readonly<Record<number, number>>, more: Partial<BackgammonBoard> = {}): BackgammonBoard => ({
  ...backgammonStart,
  points: backgammonStart.points.map((_, point) => checkers[point] ?? 0),
  ...more,
})

// In the third case White enters on 24 minus the die: the 4 hits the lone checker on 20, while the
// 3 is blocked by two on 21. In the fourth, Black enters on the die minus 1, so the 2 leads to
// point 1.
test.each([
  ['a high die takes off the farthest checker only', place({ 2: 1, 0: 1 }), [6, 1], '2,-1 0,-1 2,1'],
  ['no checker leaves the board while another is outside the home', place({ 6: 1, 0: 1 }), [1], '6,5'],
  ['a checker on the bar must come in first', place({ 5: 2, 20: -1, 21: -2 }, { barWhite: 1 }), [4, 3], '24,20'],
  ['black enters on the other side', place({ 18: -2, 3: 2 }, { barBlack: 1, whiteToMove: false }), [4, 2], '24,1'],
] as const)('%s', (_, board, dice, expected) => {
  expect(backgammonMoves(board, dice).join(' ')).toBe(expected)
})

/**
 * The roll adds 1 to `below`, hence the subtraction. When the list runs out, each further die is a
 * 1.
 */
const rolling = (...dice: number[]) => ({ ...seededRandom(1), below: () => (dice.shift() ?? 1) - 1 })

test('a player doubles, rolls and moves, and then it is the opponent’s turn', () => {
  const { view, act } = openTestTable('backgammon', ['Ann', 'Bo'], { random: rolling(6, 5, 2, 2) })
  const table = () => view().backgammon
  expect(() => act({ t: 'bgmove', from: 23, to: 17 })).toThrow()
  act({ t: 'bgask', request: 'double' })
  expect(table()).toMatchObject({ cube: 2, cubeOwner: 1 })
  // The cube belongs to Bo now, so Ann can't double again.
  expect(() => act({ t: 'bgask', request: 'double' })).toThrow()
  act({ t: 'bgask', request: 'roll' })
  // Moves with the 6 come first, then those with the 5. 23 to 18 is missing because five black
  // checkers stand there.
  expect(table()?.legal.join(' ')).toBe('7,1 12,6 23,17 7,2 12,7')
  expect(view(2).backgammon?.legal).toEqual([])
  act({ t: 'bgmove', from: 23, to: 17 })
  // This uses the last die, so the turn passes at once, without a timer.
  act({ t: 'bgmove', from: 17, to: 12 })
  expect(table()).toMatchObject({ whiteToMove: false, rolled: false, dice: [] })
  act({ t: 'bgask', request: 'roll' }, 2)
  expect(table()?.dice).toEqual([2, 2, 2, 2])
})

test.each([
  { practice: true, shownMs: 900 },
  { practice: false, shownMs: 2500 },
])('a roll that allows no move is shown for a moment, then it is the other player’s turn: $shownMs ms', (one) => {
  const { practice, shownMs } = one
  const { table, view, act } = openTestTable('backgammon', ['Ann', 'Bo'], { practice, random: rolling(6, 6) })
  // White's only checker needs point 17 for a 6, and two black checkers hold it.
  const blocked = place({ 23: 1, 17: -2, 11: -2 })
  const saved = table.save() as { game: object }
  table.reopen({ ...saved, game: { ...saved.game, ...blocked } })
  act({ t: 'bgask', request: 'roll' })
  vi.advanceTimersByTime(shownMs - 1)
  expect(view().backgammon).toMatchObject({ whiteToMove: true, legal: [], dice: [6, 6, 6, 6] })
  vi.advanceTimersByTime(1)
  expect(view().backgammon).toMatchObject({ whiteToMove: false, rolled: false })
})

test('a player who takes off their last checker wins', () => {
  const { table, view, act } = openTestTable('backgammon', ['Ann', 'Bo'], { random: rolling(1, 2) })
  const saved = table.save() as { game: object }
  // With 14 checkers off, the one on point 0 is the fifteenth, and the 1 takes it off exactly.
  table.reopen({ ...saved, game: { ...saved.game, ...place({ 0: 1, 18: -1 }, { offWhite: 14 }) } })
  act({ t: 'bgask', request: 'roll' })
  act({ t: 'bgmove', from: 0, to: -1 })
  expect(view().backgammon).toMatchObject({ result: '1-0', offWhite: 15, legal: [] })
  // Once there is a result, no seat is on turn, so Bo can't roll.
  expect(() => act({ t: 'bgask', request: 'roll' }, 2)).toThrow()
})
