import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { draw, field, key } from '../../../../tests/views'
import { connectFakeCore } from '../../../core_bridge/fake_core'
import { FakeGames } from '../../../games/local/fake_games'
import { builtInGames, type TableKey } from '../../../games/model/games'
import type { GameIntent } from '../../../games/model/intents'
import { TableScreen } from '../table_screen'

const room = { community: 'a', channel: 'b' }

/** Remembers what the person did. */
class WatchedGames extends FakeGames {
  readonly asked: GameIntent[] = []

  override act(table: TableKey, intent: GameIntent, seen: number) {
    this.asked.push(intent)
    super.act(table, intent, seen)
  }
}

let games: WatchedGames

beforeEach(() => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
    shouldAdvanceTime: true,
  })
  connectFakeCore({ avatar: undefined })
  games = new WatchedGames()
})

afterEach(() => {
  games.dispose()
  vi.useRealTimers()
})

const sitDown = async (id: string) => {
  const game = builtInGames.find((one) => one.id === id)
  if (!game) throw new Error(id)
  const table = await games.start(room, game)
  draw(<TableScreen table={table} actions={{ controller: games, leave: () => games.leave(table), say() {} }} />)
  await expect.element(key('poker-call')).toBeVisible()
  return table
}

const canAct = () => !key('poker-call').element().matches(':disabled')

/** Lets the others think until something is so. */
const waitFor = async (isSo: () => boolean) => {
  for (let second = 0; second < 200 && !isSo(); second++) {
    vi.advanceTimersByTime(1000)
    await new Promise((drawn) => requestAnimationFrame(drawn))
  }
  expect(isSo()).toBe(true)
}

const isOver = () => key('poker-winners').elements().length > 0

test.each(['holdem', 'omaha'])('a hand of %s is played to its end by clicks', async (id) => {
  await sitDown(id)
  await waitFor(canAct)
  await key('poker-pot').click()
  await key('poker-raise').click()
  expect(games.asked).toMatchObject([{ t: 'poker', move: 'raise' }])
  while (!isOver()) {
    await waitFor(() => canAct() || isOver())
    if (canAct()) await key('poker-call').click()
  }
  await expect.element(key('poker-winners')).toHaveTextContent(/wins? \d/)
  await expect.element(key('poker-side-panel')).toHaveTextContent(/River/)
})

test('letters are moves, but not while somebody types or means a shortcut', async () => {
  await sitDown('holdem')
  await waitFor(canAct)
  await userEvent.keyboard('{Control>}a{/Control}')
  await field('poker-amount').fill('300')
  await userEvent.keyboard('f')
  await expect.element(key('poker-raise')).toHaveTextContent('300')
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(key('poker-raise')).toHaveTextContent('320')
  expect(games.asked).toEqual([])
  await userEvent.keyboard('{Enter}')
  expect(games.asked).toEqual([{ t: 'poker', move: 'raise', amount: 320 }])
  await waitFor(canAct)
  await userEvent.keyboard('f')
  expect(games.asked[1]).toMatchObject({ move: 'fold' })
})
