/*
 * Plays poker hands at a test table and checks what each person is shown. A fake clock drives what
 * happens without a move: turns that run out, board cards dealt when nobody can bet, and the next
 * hand. Seats count from 0 and slots from 1, so at first the person in seat 0 has slot 1. Moves go
 * through the table, and results are read from the view of one slot, which can differ from that of
 * another.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestTable } from '../../../tests/test_table'
import type { PokerMove } from '../model/intents'
import { potTotal } from '../model/poker_view'
import { seededRandom } from '../model/random'

// `void` makes the hook return nothing, since Vitest would call a returned function as its
// cleanup.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The seed fixes the cards, so a failing test fails the same way each time.
 */
const open = (people = 6, kind: 'holdem' | 'omaha' = 'holdem', seed = 7) => {
  const names = Array.from({ length: people }, (_, at) => `p${at}`)
  const trial = openTestTable(kind, names, { random: seededRandom(seed) })
  const poker = (slot = 1) => {
    const view = trial.view(slot).poker
    if (!view) throw new Error('no poker')
    return view
  }
  /** The player whose turn it is acts. */
  const act = (move: PokerMove, amount = 0) => trial.act({ t: 'poker', move, amount }, (poker().toAct ?? 0) + 1)
  /** Starts a new hand in which the players have these stacks. */
  const stacks = (...chips: number[]) => {
    // Stacks can't be set by a move, so the saved state is altered and loaded again. Bets are
    // cleared, or their chips would come on top of the given stacks. The phase is over and its end
    // has passed, so advancing the clock by 0 is enough to start the next hand, with the button
    // one seat further.
    const saved = trial.table.save() as { game: { seats: object[] } }
    const seats = saved.game.seats.map((seat, at) => ({ ...seat, stack: chips[at], bet: 0, total: 0 }))
    trial.table.reopen({ ...saved, game: { ...saved.game, seats, phase: 'over', phaseEndsAt: 0 } })
    vi.advanceTimersByTime(0)
  }
  const chips = () => [...poker().players.values()].map(({ stack }) => stack)
  return { ...trial, poker, act, stacks, chips }
}

test('blinds are posted, everybody may act, the big blind last, and then the flop is dealt', () => {
  const { poker, act } = open()
  expect(poker()).toMatchObject({ hand: 37, button: 0, toAct: 3, street: 'preflop', toCall: 20, minRaiseTo: 40 })
  expect(poker().players.get(1)).toMatchObject({ bet: 10, stack: 1990, last: { move: 'post', amount: 10 } })
  // Seats 3, 4, 5, 0 and 1 call. The big blind in seat 2 has already paid 20 but still gets a
  // turn, and the pot is then 6 × 20 = 120.
  for (let i = 0; i < 5; i++) act('call')
  expect(poker().toAct).toBe(2)
  expect(() => act('post')).toThrow("That move isn't allowed.")
  act('check')
  expect(poker()).toMatchObject({ street: 'flop', toAct: 1, board: { length: 3 }, pots: [{ amount: 120 }] })
  act('bet', 60)
  expect(() => act('check')).toThrow("That move isn't allowed.")
  // An amount below the minimum is lifted to it: 60 to call plus a raise of 60 makes 120, and the
  // next raise must reach 180.
  act('raise', 1)
  expect(poker()).toMatchObject({ toAct: 3, minRaiseTo: 180 })
  expect(poker().log.at(-1)).toMatchObject({ kind: 'raises', amount: 120, name: 'p2', you: false })
  expect(poker(3).log.at(-1)?.you).toBe(true)
})

test('a player’s cards are hidden from others until the showdown, and stay hidden if they have folded', () => {
  const { poker, act } = open(3)
  const holes = (slot: number) => [0, 1, 2].map((seat) => poker(slot).players.get(seat)?.hole)
  const card = expect.stringMatching(/^card:/)
  expect(holes(2)).toEqual([
    [undefined, undefined],
    [card, card],
    [undefined, undefined],
  ])
  // Slot 9 has no seat, so it stands for somebody who just watches.
  expect(holes(9)).toEqual(Array(3).fill([undefined, undefined]))
  act('fold')
  act('call')
  act('check')
  // Two players are left, and each checks on the flop, the turn and the river.
  for (let i = 0; i < 6; i++) act('check')
  expect(poker(9)).toMatchObject({ street: 'showdown', toAct: undefined, pots: [] })
  expect(holes(9)).toEqual([[], [card, card], [card, card]])
  expect(poker().players.get(1)?.best).toBeDefined()
  vi.advanceTimersByTime(4000)
  expect(poker()).toMatchObject({ hand: 38, street: 'preflop' })
})

test('a player whose time runs out checks, or folds if they would have to pay', () => {
  const { poker } = open(3)
  // Two turns of 30 seconds pass. Seats 0 and 1 would owe 20 and 10, so both fold, and seat 2 wins
  // the blinds of 10 + 20 without showing its cards.
  vi.advanceTimersByTime(60_000)
  expect([0, 1, 2].map((seat) => poker().players.get(seat)?.status)).toEqual(['folded', 'folded', 'active'])
  expect(poker().log.at(-1)).toMatchObject({ kind: 'wins', amount: 30, name: 'p2' })
  expect(poker().players.get(0)?.hole).toHaveLength(2)
  expect(poker(1).players.get(2)?.hole).toEqual([undefined, undefined])
  vi.advanceTimersByTime(4000)
  // at the start of the next hand, players have only posted their blinds
  expect([0, 1, 2].map((seat) => poker().players.get(seat)?.last?.move)).toEqual(['post', undefined, 'post'])
})

test('when nobody can bet any more, there are side pots, and the rest of the board is dealt', () => {
  const { poker, act, stacks, chips } = open(3)
  // The button moves to seat 1, so seat 2 posts the small blind and seat 0 the big one. Each
  // player can match 100, which makes a pot of 3 × 100; the other 200 of seats 1 and 2 make a
  // second pot of 400 that seat 0 can't win.
  stacks(100, 300, 300)
  expect(poker()).toMatchObject({ button: 1, toAct: 1 })
  for (let i = 0; i < 3; i++) act('allIn')
  expect(poker()).toMatchObject({ toAct: undefined, street: 'flop' })
  expect(poker().pots).toEqual([
    { amount: 300, eligible: [0, 1, 2] },
    { amount: 400, eligible: [1, 2] },
  ])
  vi.advanceTimersByTime(2700)
  expect(poker().street).toBe('showdown')
  expect(chips().reduce((sum, stack) => sum + stack)).toBe(700)
})

test('in Omaha nobody can bet more than the pot', () => {
  const { poker, act } = open(3, 'omaha')
  // The pot limit counts the call first: the blinds make 30, calling 20 makes 50, and a raise by
  // 50 more ends at 70. Going all in is cut to that, so the player stays active with chips left.
  expect(poker(1)).toMatchObject({ minRaiseTo: 40, maxRaiseTo: 70, omaha: true })
  act('allIn')
  expect(poker().players.get(0)).toMatchObject({ bet: 70, status: 'active', hole: { length: 4 } })
})

test('a player who leaves folds and loses their bets, and has their other chips when they come back', () => {
  const { table, poker, act, view } = open(2)
  act('raise', 500)
  table.leave(1)
  // The 500 that seat 0 had bet go to the only player left: 2000 + 500.
  expect(poker(2).players.get(1)?.stack).toBe(2500)
  vi.advanceTimersByTime(4000)
  expect(poker(2).players.get(1)?.status).toBe('waiting')
  // A newcomer who only watches leaves the empty seat for its former player.
  table.join({ slot: 3, account: 'new', name: '' }, { watching: true })
  table.join({ slot: 1, account: 'p0', name: '' })
  expect(view(1).seats[0]?.account).toBe('p0')
  // The return starts a hand at once, so the log has just the two blinds. The blind is part of the
  // 1500, which is why stack and bet are added.
  expect(poker().log).toHaveLength(2)
  const { stack = 0, bet = 0 } = poker().players.get(0) ?? {}
  expect(stack + bet).toBe(1500)
})

test('a player who has gone folds at once, gets no cards and keeps their chips', () => {
  const { table, poker, act, view } = open(3)
  expect(poker().toAct).toBe(0)
  table.markGone(1)
  // The fold comes from a timer that is already due, not from `markGone` itself, so the clock has
  // to run.
  vi.advanceTimersByTime(0)
  expect(poker()).toMatchObject({ toAct: 1, log: [{}, {}, { kind: 'folds', name: 'p0' }] })
  act('fold')
  vi.advanceTimersByTime(4000)
  expect(poker(2).players.get(0)).toMatchObject({ hole: [], status: 'waiting', stack: 2000 })
  table.markGone(2)
  vi.advanceTimersByTime(4000)
  // a player who is alone waits, and hasn't won the game
  expect(view(3)).toMatchObject({ over: false, gone: [1, 2], poker: { toAct: undefined } })
  table.join({ slot: 1, account: 'p0', name: 'p0' }, { watching: true })
  expect(poker().players.get(0)?.hole).toHaveLength(2)
  // A newcomer gets the seat of slot 2, who is still gone; slot 1 is back and keeps its own.
  table.join({ slot: 4, account: 'new', name: 'new' })
  expect(view(4).seats.map((player) => player?.slot)).toEqual([1, 4, 3])
})

test('nobody loses their turn while the table can’t be reached', () => {
  const { table, poker } = open(3)
  vi.advanceTimersByTime(20_000)
  // 20 of the 30 seconds are used up. The pause moves the end of the turn by its full length, so
  // exactly 10 seconds remain, checked to the millisecond.
  const { turnEndsAt = 0 } = poker()
  table.stopClock()
  vi.advanceTimersByTime(60_000)
  table.continueClock()
  expect(poker()).toMatchObject({ toAct: 0, turnEndsAt: turnEndsAt + 60_000 })
  vi.advanceTimersByTime(9_999)
  expect(poker().toAct).toBe(0)
  vi.advanceTimersByTime(1)
  expect(poker().toAct).toBe(1)
})

test('a player whose time ran out isn’t dealt into the next hand, until they come back', () => {
  const { table, view, act } = openTestTable('holdem', ['Ann', 'Bo', 'Cy'], { practice: false })
  vi.advanceTimersByTime(30_000)
  // Running out of time folds the hand at once, but the player counts as gone only when the next
  // hand starts.
  expect(view(2)).toMatchObject({ gone: [], poker: { toAct: 1 } })
  act({ t: 'poker', move: 'fold', amount: 0 }, 2)
  vi.advanceTimersByTime(4000)
  expect(view(2)).toMatchObject({ gone: [1], poker: { hand: 2 } })
  expect(view(2).poker?.players.get(0)).toMatchObject({ status: 'waiting', hole: [], stack: 2000 })
  table.join({ slot: 1, account: 'Ann', name: 'Ann' })
  expect(view(2).gone).toEqual([])
})

test('a saved file contains no cards, and players have their bets back', () => {
  const { table, act, poker, chips } = open(3)
  act('raise', 500)
  const file = table.saveForFile()
  expect(JSON.stringify(file)).not.toContain('card:')
  // The copy leaves `file` intact for loading later. Seat 7 doesn't exist at a table of three, so
  // the altered state must be refused.
  const altered = JSON.parse(JSON.stringify(file))
  altered.game.toAct = 7
  expect(() => table.reopen(altered)).toThrow('bad file reference')
  table.reopen(file)
  vi.advanceTimersByTime(0)
  // players pay no blinds until they are back
  expect(chips()).toEqual([2000, 2000, 2000])
  // Two players are enough for a hand. Slot 3 is still away, so seat 2 pays no blind and keeps
  // 2000.
  for (const slot of [1, 2]) table.join({ slot, account: `p${slot - 1}`, name: '' })
  expect(poker()).toMatchObject({ hand: 38, street: 'preflop' })
  expect(chips()[2]).toBe(2000)
})

test('every hand ends, whatever people do, and no chip is lost', () => {
  const moves = ['fold', 'check', 'call', 'call', 'raise', 'allIn'] as const
  for (const kind of ['holdem', 'omaha'] as const) {
    const chance = seededRandom(11)
    let ended = 0
    for (let game = 0; game < 25; game++) {
      // Each game has 2 to 6 players with 5 to 2000 chips, so short stacks and side pots come up
      // often. The game's number is the seed of its cards.
      const { poker, act, stacks, chips, table } = open(2 + chance.below(5), kind, game)
      const start = chips().map(() => 5 + chance.below(1996))
      stacks(...start)
      const all = start.reduce((sum, stack) => sum + stack)
      // The limit of 400 steps turns a game that never ends into a failed count below instead of
      // an endless loop.
      for (let steps = 0; steps < 400 && chips().filter((stack) => stack > 0).length > 1; steps++) {
        if (poker().toAct === undefined) vi.advanceTimersToNextTimer()
        else
          try {
            // A random move may not be allowed at this point; the player then calls, so that the
            // game goes on.
            act(moves[chance.below(6)] ?? 'call', chance.below(400))
          } catch {
            act('call')
          }
        // Holds after each step, also in the middle of a hand: chips only move between stacks and
        // pots.
        expect(potTotal(poker()) + chips().reduce((sum, stack) => sum + stack)).toBe(all)
      }
      ended += chips().filter((stack) => stack > 0).length === 1 ? 1 : 0
      table.close()
    }
    expect(ended).toBe(25)
  }
})

test('when one player has all chips, the players can start another game', () => {
  const { table, view, act } = openTestTable('holdem', ['Ann', 'Bo'], { practice: false })
  const stacks = () => [...(view().poker?.players.values() ?? [])].map(({ stack, bet }) => stack + bet)
  expect(() => act({ t: 'again' })).toThrow("That move isn't allowed.")
  while (!view().over) {
    const { toAct } = view().poker ?? {}
    if (toAct === undefined) vi.advanceTimersByTime(900)
    else act({ t: 'poker', move: 'allIn', amount: 0 }, toAct + 1)
  }
  // The cards decide who wins, so the stacks are sorted before they are compared.
  expect(stacks().toSorted()).toEqual([0, 4000])
  const statuses = () => [...(view().poker?.players.values() ?? [])].map(({ status }) => status)
  expect(statuses()).not.toContain('waiting')
  // An empty seat takes the table out of its finished state, and it takes the return of the player
  // before another game can be started.
  table.leave(2)
  expect(view().over).toBe(false)
  table.join({ slot: 2, account: 'Bo', name: 'Bo' })
  act({ t: 'again' })
  expect(stacks()).toEqual([2000, 2000])
  expect(view().poker?.toAct).toBeDefined()
})

test('no new game starts while a player who has left still has chips', () => {
  const { table, stacks, act, view, poker } = open(3)
  stacks(3000, 3000, 0)
  table.leave(1)
  vi.advanceTimersByTime(4000)
  // Only seat 1 can play now, but the 3000 chips of the player who left still count, so nobody has
  // won. Their return starts a hand without any wait.
  expect(view(2).over).toBe(false)
  expect(() => act('call')).toThrow()
  table.join({ slot: 1, account: 'p0', name: '' })
  expect(poker().toAct).toBeDefined()
})
