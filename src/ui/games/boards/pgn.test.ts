/*
 * Compares the written PGN character by character, with a name that contains quotes and a line
 * break, and then has chess.js read a game back.
 */
import { Chess } from 'chess.js'
import { expect, test } from 'vitest'
import { ChessView } from '../../../games/model/board_views'
import { pgnText } from './pgn'

/**
 * Months count from 0, so 2 is March.
 */
const march = new Date(2027, 2, 7)

test('a game is written as other programs read it', () => {
  const chess = ChessView.read({ san: ['e4', 'e5', 'Nf3'], result: null })
  const text = pgnText(chess, { white: 'Ada', black: 'Bob\n[Event "x"]' }, march)
  expect(text).toBe(
    '[Event "Velwyn"]\n[Date "2027.03.07"]\n[White "Ada"]\n[Black "Bob [Event \\"x\\"]"]\n[Result "*"]\n\n1. e4 e5 2. Nf3 *\n',
  )
  const reader = new Chess()
  reader.loadPgn(pgnText(chess, { white: 'Ada', black: 'Bob' }, march))
  expect(reader.history()).toEqual(['e4', 'e5', 'Nf3'])
})
