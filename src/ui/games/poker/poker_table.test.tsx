/*
 * Plays poker through the real table screen in a browser, against games simulated in memory. Each
 * test draws a screen, clicks or types, and then checks both what is shown and which intents
 * reached the game. The clock is faked, so the other players move only when waitForTurn advances
 * it. The last test needs no running game: it decodes a finished hand from JSON and draws the
 * poker table directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { draw, field, key } from '../../../../tests/views'
import { connectFakeCore } from '../../../core_bridge/fake_core'
import { FakeGames } from '../../../games/local/fake_games'
import { builtInGames, type TableKey } from '../../../games/model/games'
import type { GameIntent } from '../../../games/model/intents'
import { decodeTableView } from '../../../games/model/table_view'
import { TableScreen } from '../table_screen'
import { PokerTable } from './poker_table'

const room = { community: 'a', channel: 'b' }

/** Remembers the intents that the person sends. */
class RecordedGames extends FakeGames {
  readonly sent: GameIntent[] = []

  /**
   * Passes the intent on after noting it, so that the hand really continues and the later turns
   * can be tested.
   */
  override act(table: TableKey, intent: GameIntent, seq: number) {
    this.sent.push(intent)
    super.act(table, intent, seq)
  }
}

let games: RecordedGames

beforeEach(() => {
  // time stands still while the test clicks, however busy the machine is
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'] })
  connectFakeCore({ avatar: undefined })
  games = new RecordedGames()
})

afterEach(() => {
  // Disposed while the fake clock is still in place, so that any timers cleared here belong to the
  // same clock that made them.
  games.dispose()
  vi.useRealTimers()
})

/**
 * Starts a game and draws its screen. It returns only when the call button is visible, so tests
 * can use the controls at once.
 */
const sitDown = async (id: string) => {
  const game = builtInGames.find((one) => one.id === id)
  if (!game) throw new Error(id)
  const table = await games.start(room, game)
  // Leaving is wired to the games themselves, so a confirmed leave makes the table disappear from
  // them.
  draw(<TableScreen table={table} actions={{ controller: games, leave: () => games.leave(table), say() {} }} />)
  await expect.element(key('poker-call')).toBeVisible()
  return table
}

/** Lets the other players act until it is the person's turn. Returns false if the hand ends before that. */
const waitForTurn = (table: TableKey) => {
  // At most 100 seconds of fake time pass, one at a time, so that the loop stops at the first
  // moment when the person has to act.
  for (let second = 0; second < 100; second++) {
    const poker = games.table(table)?.poker
    // The person sits at index 0 here.
    if (poker?.toAct === 0) return true
    // No pots means that the hand is over. A missing table meets neither condition and ends in the
    // error below.
    if (poker?.pots.length === 0) return false
    vi.advanceTimersByTime(1000)
  }
  // Throws instead of returning false, because false would look like a hand that ended normally.
  throw new Error('the hand stands still')
}

test('a player with chips in the pot is asked before leaving', async () => {
  const table = await sitDown('holdem')
  expect(waitForTurn(table)).toBe(true)
  // Lifts the person's bet above the big blind. A mere blind before the flop isn't a stake, and
  // leaving wouldn't ask.
  await userEvent.click(key('poker-raise'))
  await userEvent.click(key('table-leave'))
  await userEvent.click(key('confirm-yes'))
  await expect.poll(() => games.table(table)).toBeUndefined()
})

test.each(['holdem', 'omaha'])('a hand of %s is played to its end by clicks', async (id) => {
  const table = await sitDown(id)
  expect(waitForTurn(table)).toBe(true)
  await key('poker-pot').click()
  await key('poker-raise').click()
  // The array must match in length too, so this also shows that choosing the pot amount sent
  // nothing by itself.
  expect(games.sent).toMatchObject([{ t: 'poker', move: 'raise' }])
  while (waitForTurn(table)) await key('poker-call').click()
  await expect.element(key('poker-winners')).toHaveTextContent(/wins? \d/)
  await expect.element(key('poker-side-panel')).toHaveTextContent(/River/)
})

test('letters are moves, except while the person types an amount or presses Ctrl', async () => {
  const table = await sitDown('holdem')
  waitForTurn(table)
  await expect.element(key('poker-raise')).toBeEnabled()
  // Without the check for Ctrl, this would go all in. The empty list below proves that neither
  // this nor the typed f sent a move.
  await userEvent.keyboard('{Control>}a{/Control}')
  await field('poker-amount').fill('300')
  await userEvent.keyboard('f')
  await expect.element(key('poker-raise')).toHaveTextContent('300')
  // Arrows work even inside the field. One step is the big blind of 20, so 300 becomes 320.
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(key('poker-raise')).toHaveTextContent('320')
  expect(games.sent).toEqual([])
  await userEvent.keyboard('{Enter}')
  expect(games.sent).toEqual([{ t: 'poker', move: 'raise', amount: 320 }])
  expect(waitForTurn(table)).toBe(true)
  await expect.element(key('poker-fold')).toBeEnabled()
  await userEvent.keyboard('f')
  expect(games.sent[1]).toMatchObject({ move: 'fold' })
})

test('the winner of all chips is shown with the sum of all pots, and no next hand is announced', async () => {
  const won = { kind: 'wins', name: 'Ann' }
  // The person is slot 2, which is Bo at index 1, who is out. Ann has all 4000 chips.
  const table = {
    kind: 'holdem',
    seats: ['Ann', 'Bo'].map((name, at) => ({ slot: at + 1, name })),
    you: 2,
    poker: {
      players: { 0: { stack: 4000, status: 'waiting' }, 1: { status: 'out' } },
      log: [
        { ...won, amount: 3960 },
        { ...won, amount: 40 },
      ],
    },
  }
  const view = decodeTableView(room, JSON.stringify(table), '')
  draw(<PokerTable view={view} actions={{ controller: games, leave: async () => {}, say() {} }} />)
  // The two wins of 3960 and 40 are shown as one sum. The pattern allows a thousands separator,
  // and its end rules out any text about a next hand.
  await expect.element(key('poker-winners')).toHaveTextContent(/^Ann wins 4\D?000$/)
  await expect.element(key('poker-action-bar')).toHaveTextContent(/^You're out of chips\.$/)
})
