/*
 * Checks the rules functions directly, by counting every line of play from the start and by
 * listing captures in small positions, then plays on a table. Only that last test involves seats,
 * turns and outdated views.
 */
import { expect, test } from 'vitest'
import { openTestTable } from '../../../tests/test_table'
import { afterCheckersMove, checkersMoves, checkersStart } from './checkers_table'

/** The number of different games with this many moves. */
const count = (pieces: ReadonlyMap<number, string>, blackToMove: boolean, depth: number): number => {
  const moves = checkersMoves(pieces, blackToMove)
  // The last move is counted without being played, so `depth` must be at least 1 or this stop is
  // missed.
  if (depth === 1) return moves.length
  return moves.reduce((sum, path) => sum + count(afterCheckersMove(pieces, path), !blackToMove, depth - 1), 0)
}

test('there are as many possible games of each length as published', () => {
  const known = [7, 49, 302, 1469, 7361, 36768, 179740]
  expect(known.map((_, at) => count(checkersStart, true, at + 1))).toEqual(known)
})

// The king on 28 can go round the ring of four men either way, 28, 10, 24, 42, 28 or the reverse,
// hence two paths.
test.each([
  ['a man goes on capturing while it can', { 42: 'b', 33: 'w', 17: 'w' }, [[42, 24, 10]]],
  ['a man that is crowned stops', { 26: 'b', 17: 'w', 10: 'w', 11: 'w' }, [[26, 8]]],
  ['a king may come back to where it began', { 28: 'B', 19: 'w', 17: 'w', 35: 'w', 33: 'w' }, 2],
  ['a player who can capture must do so', { 42: 'b', 33: 'w', 44: 'b' }, [[42, 24]]],
] as const)('%s', (_, pieces, expected) => {
  // Object keys are strings, but the rules look squares up by number.
  const moves = checkersMoves(new Map(Object.entries(pieces).map(([square, piece]) => [Number(square), piece])), true)
  if (typeof expected === 'number') expect(moves).toHaveLength(expected)
  else expect(moves).toEqual(expected)
})

test('only the player whose turn it is can move, by the rules, and not after an outdated view', () => {
  const { table, view, act } = openTestTable('checkers', ['Ann', 'Bo'])
  const move = { t: 'checkers', path: [40, 33] } as const
  expect([1, 2, 9].map((slot) => view(slot).checkers?.legal.length)).toEqual([7, 0, 0])
  expect(() => act(move, 2)).toThrow("That move isn't allowed.")
  expect(() => act({ ...move, path: [40, 24] })).toThrow("That move isn't allowed.")
  const { seq } = view()
  table.join({ slot: 3, account: '', name: '' })
  table.act(1, move, seq)
  expect(view(2).checkers).toMatchObject({ blackToMove: false, last: [40, 33], legal: { length: 7 } })
  // 17 to 24 is among White's seven moves here, so only the old `seq` can make it fail.
  expect(() => table.act(2, { t: 'checkers', path: [17, 24] }, seq)).toThrow("That move isn't allowed.")
})
