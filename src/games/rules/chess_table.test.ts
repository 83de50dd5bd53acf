/*
 * Plays chess through a test table under a fake clock. Moves go in as short strings, and the tests
 * read back what a given slot is shown. Slot 1 starts as White and slot 2 as Black. The `practice`
 * setting matters throughout: with it moves can be taken back and time ends no game, without it
 * the reverse holds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestTable } from '../../../tests/test_table'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const open = (practice = true) => {
  const trial = openTestTable('chess', ['Ann', 'Bo'], { practice })
  const chess = (slot = 1) => trial.view(slot).chess
  /** Moves such as "e2e4", White's first. */
  const play = (moves: string) => {
    for (const move of moves.split(' ')) {
      // "e7e8n" gives e7, e8 and n. Without a fifth letter the promotion must be undefined, not
      // empty, so that the table falls back to a queen.
      const [from, to, promotion] = [move.slice(0, 2), move.slice(2, 4), move.slice(4) || undefined]
      // Slots are tied to colours here, so this works only until the players change sides.
      trial.act({ t: 'chess', from, to, promotion }, chess()?.whiteToMove ? 1 : 2)
    }
  }
  /** Continues from this position. */
  const from = (fen: string) => {
    const saved = trial.table.save() as { game: object }
    // Whose turn it is follows from the length of `san`, not from the FEN. With White to move the
    // list is empty, which also keeps `positions` one longer than `san`.
    trial.table.reopen({ ...saved, game: { ...saved.game, positions: [fen], san: fen.includes(' b ') ? ['…'] : [] } })
  }
  return { ...trial, chess, play, from }
}

// A letter or digit is added only where two pieces could reach the square: both knights reach d2,
// and both rooks share the a-file, so the row tells them apart. Castling is allowed because the
// king itself crosses only d1 and c1.
test.each([
  ['en passant', '4k3/8/8/3pP3/8/8/8/4K3 w - d6 0 1', 'e5d6', 'exd6'],
  ['a new queen', '7k/4P3/8/8/8/8/8/K7 w - - 0 1', 'e7e8', 'e8=Q+'],
  ['a new knight', '7k/4P3/8/8/8/8/8/K7 w - - 0 1', 'e7e8n', 'e8=N'],
  ['two knights', '4k3/8/8/8/8/5N2/8/1N2K3 w - - 0 1', 'b1d2', 'Nbd2'],
  ['two rooks on a file', '4k3/8/8/R7/8/8/8/R3K3 w - - 0 1', 'a1a3', 'R1a3'],
  ['castling past a guarded b1', '1r2k3/8/8/8/8/8/8/R3K3 w Q - 0 1', 'e1c1', 'O-O-O'],
])('%s is written as players do', (_, fen, move, san) => {
  const { from, play, chess } = open()
  from(fen)
  play(move)
  expect(chess()?.san).toEqual([san])
})

test('mate and stalemate end a game, and refuse requests such as taking a move back', () => {
  const { play, chess, act } = open()
  // `legal` is keyed by starting square: eight pawns and two knights make 10.
  expect([1, 2, 3].map((slot) => chess(slot)?.legal.size)).toEqual([10, 0, 0])
  play('f2f3 e7e5 g2g4 d8h4')
  expect(chess()).toMatchObject({ result: '0-1', check: true, runningSince: undefined, san: { length: 4 } })
  expect(chess()?.san.at(-1)).toBe('Qh4#')
  expect(() => act({ t: 'chessask', request: 'askUndo' })).toThrow("That move isn't allowed.")

  const still = open()
  still.from('7k/5K2/8/6Q1/8/8/8/8 w - - 0 1')
  still.play('g5g6')
  expect(still.chess()?.result).toBe('1/2-1/2')
})

test('clocks run from the first move on and end a game between people only', () => {
  for (const practice of [true, false]) {
    const { play, chess } = open(practice)
    vi.advanceTimersByTime(60_000)
    play('e2e4')
    // White gets no increment for the first move, since no clock was running yet.
    expect(chess()).toMatchObject({ whiteMs: 600_000, blackMs: 600_000, runningSince: Date.now() })
    vi.advanceTimersByTime(12_300)
    play('e7e5')
    // 600,000 less 12,300 used plus the increment of 5,000 makes 592,700.
    expect(chess()?.blackMs).toBe(592_700)
    vi.advanceTimersByTime(600_000)
    expect(chess()?.result).toBe(practice ? undefined : '0-1')
  }
})

test('a clock stops while its player isn’t there', () => {
  const { table, play, chess, view } = open(false)
  const [, bo] = view().seats
  if (!bo) throw new Error('nobody sits there')
  table.leave(bo.slot)
  play('e2e4')
  vi.advanceTimersByTime(700_000)
  expect(chess()).toMatchObject({ blackMs: 600_000, runningSince: undefined })
  table.join(bo)
  vi.advanceTimersByTime(10_000)
  table.markGone(bo.slot)
  vi.advanceTimersByTime(700_000)
  // Only the 10 seconds between joining and going are charged, and no increment is added, since no
  // move was made.
  expect(chess()).toMatchObject({ blackMs: 590_000, runningSince: undefined })
  table.join(bo, { watching: true })
  play('e7e5')
  expect(chess()).toMatchObject({ blackMs: 595_000, runningSince: Date.now() })
})

test('draws are offered to the opponent, moves are taken back in practice', () => {
  const { play, chess, act } = open()
  play('e2e4')
  act({ t: 'chessask', request: 'offerDraw' })
  expect(chess(3)).toMatchObject({ drawOffered: true, drawOfferedBy: 0 })
  expect(() => act({ t: 'chessask', request: 'acceptDraw' })).toThrow()
  play('e7e5')
  expect(chess(2)?.drawOffered).toBe(false)
  // It is White's own turn, so two moves go back and the board is empty of moves. After d2d4 it is
  // Black's turn, and the same request takes back just one.
  act({ t: 'chessask', request: 'askUndo' })
  vi.advanceTimersByTime(900)
  expect(chess()).toMatchObject({ san: [], whiteToMove: true, lastFrom: undefined })
  play('d2d4')
  act({ t: 'chessask', request: 'askUndo' })
  vi.advanceTimersByTime(900)
  expect(chess()?.board.get('d2')).toBe('P')
  act({ t: 'chessask', request: 'offerDraw' }, 2)
  act({ t: 'chessask', request: 'acceptDraw' })
  expect(chess()?.result).toBe('1/2-1/2')

  const live = open(false)
  live.play('e2e4')
  expect(live.chess()?.takesBack).toBe(false)
  expect(() => live.act({ t: 'chessask', request: 'askUndo' })).toThrow("Taking back moves isn't part")
  live.act({ t: 'chessask', request: 'resign' })
  expect(live.chess()?.result).toBe('0-1')
})

test('a move counts although the opponent has just offered a draw, and if both players start the next game, there is only one', () => {
  const { table, act, play, chess, view } = open(false)
  const { seq } = view()
  act({ t: 'chessask', request: 'offerDraw' }, 2)
  table.join({ slot: 3, account: 'Cy', name: 'Cy' })
  // `seq` is older than the draw offer and the new guest, but only a change of `positions` makes a
  // view outdated for a move. The next line fails because this move has changed them.
  table.act(1, { t: 'chess', from: 'f2', to: 'f3' }, seq)
  expect(() => table.act(2, { t: 'chess', from: 'e7', to: 'e5' }, seq)).toThrow("That move isn't allowed.")
  play('e7e5 g2g4 d8h4')
  const over = view().seq
  // Both requests carry the same `seq`. If the second one started another game too, the sides
  // would be swapped back to 1, 2.
  for (const slot of [1, 2]) table.act(slot, { t: 'again' }, over)
  expect(view().seats.map((player) => player?.slot)).toEqual([2, 1])
  expect(chess()?.san).toEqual([])
})

test('if a player’s time runs out and the opponent has only a king, the game is a draw', () => {
  const { from, play, chess } = open(false)
  from('K7/8/8/8/8/8/8/k5q1 w - - 0 1')
  play('a8b8')
  vi.advanceTimersByTime(700_000)
  // Black's queen doesn't matter: what counts is that White, who would win, has a single piece.
  expect(chess()).toMatchObject({ blackMs: 0, result: '1/2-1/2' })
})

test('players change sides for the next game', () => {
  const { view, act, play } = open(false)
  play('f2f3 e7e5 g2g4')
  expect(() => act({ t: 'again' })).toThrow("That move isn't allowed.")
  play('d8h4')
  expect(view().over).toBe(true)
  act({ t: 'again' }, 2)
  expect(view(2)).toMatchObject({ over: false, seats: [{ name: 'Bo' }, { name: 'Ann' }] })
  expect(view(2).chess).toMatchObject({ san: [], whiteMs: 600_000, legal: { size: 10 } })
  // Tables share one starting state, so a finished game must replace its state and never change
  // that object.
  expect(open().view().over).toBe(false)
})
