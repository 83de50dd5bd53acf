/*
 * Drives `FakeGames` through the methods of `GameController` and checks what its listeners, lists
 * and tables then show. `games` is made anew before each test, so table ids start at 4096 again.
 * Timers are faked: a simulated player decides only when a test moves the clock. The last test
 * does so, and plays the person's seat with `strategies` too, until the game is over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptyDoc } from '../model/documents'
import { builtInGames, type GameInfo, type TableKey } from '../model/games'
import { seededRandom } from '../model/random'
import type { TableView } from '../model/table_view'
import { FakeGames } from './fake_games'
import { castleSiege } from './samples'
import { strategies } from './simulated_players'

const room = { community: 'aaa', channel: 'bbb' }
const gameOf = (id: string) => builtInGames.find((game) => game.id === id) as GameInfo

let games: FakeGames
beforeEach(() => {
  vi.useFakeTimers()
  games = new FakeGames()
})
afterEach(() => {
  // Closing the tables clears their thinking timers, which belong to the fake clock, so this comes
  // before the real one is back.
  games.dispose()
  vi.useRealTimers()
})

test('listeners hear of new tables and of changes, and a table that the person has left is removed', async () => {
  const heard: number[] = []
  const stop = games.roomUpdates(room, ({ tables }) => heard.push(tables.length))
  const starting = games.start(room, gameOf('free_cards'))
  // `start` has announced the table by the time it returns its promise, so this shows that
  // listeners are called later and not from within the call.
  expect(heard).toEqual([])
  const key = await starting
  expect([key.id, (await games.start(room, gameOf('free_dice'))).id]).toEqual([4096, 4097])
  expect(games.room(room).tables[0]).toMatchObject({ kind: 'freeCards', players: 2, maxPlayers: 6, joined: true })

  const seqs: (number | undefined)[] = []
  games.tableUpdates(key, ({ seq }) => seqs.push(seq))
  games.tableUpdates(key, ({ seq }) => seqs.push(seq))
  await games.join(key)
  games.act(key, { t: 'move', id: 100, x: 0, y: 0, done: true }, 0)
  games.act(key, { t: 'flip', id: 1 }, 0)
  await Promise.resolve()
  // The two entries are the two listeners: each hears once, after the join and both acts together.
  expect(seqs).toEqual([1, 1])

  await games.leave(key)
  await games.join(key)
  expect(games.table(key)).toBeUndefined()
  expect(games.room(room).tables).toHaveLength(1)
  stop()
  await games.start(room, gameOf('free_dice'))
  expect(heard.at(-1)).toBe(1)
})

test('games that were built here or imported are listed, and can be played', async () => {
  const made = await games.saveDoc({ ...emptyDoc, name: 'Mine', maxPlayers: 4 })
  expect(made).toMatchObject({ id: 'made-1', bytes: 'vwgame fake 1 Mine\n'.length })
  await games.saveDoc(castleSiege)
  const { id, name } = await games.importGame('quiz.vwgame', new Uint8Array(5))
  // Saving Castle Siege replaced its sample, so the list holds three samples and Mine, and the
  // import is number 4.
  expect([id, name]).toEqual(['import-4', 'quiz'])
  const mine = await games.myGames()
  expect(mine.map((game) => game.name)).toEqual(['Ember Vale campaign', 'Half True', 'Mine', 'Castle Siege', 'quiz'])

  const seats = (key: TableKey) => games.table(key)?.seats.map((player) => player?.slot)
  expect(seats(await games.tryDoc(room, made))).toEqual([1, undefined, undefined, undefined])
  const siege = await games.start(room, mine[3] as GameInfo)
  expect(seats(siege)).toEqual([1, 2, 3, undefined])
  expect(games.table(siege)).toMatchObject({ name: 'Castle Siege', kind: 'custom' })
  // The document leaves these labels empty; the table takes name and colour from the piece that
  // the token's image refers to.
  const tokens = [10, 20].map((id) => games.table(siege)?.objects.get(id)?.kind)
  expect(tokens).toMatchObject([{ label: 'Raider', color: 0xff7a3434 }, { label: 'Knight' }])
  expect(games.table(siege)?.objects.get(2)?.kind).toMatchObject({ cards: { length: 40 } })
  expect(games.table(await games.loadSave(room, new Uint8Array()))?.name).toBe('Deck of cards')
})

test.each([
  ['checkers', 3000],
  ['backgammon', 3000],
  ['chess', 120],
  ['holdem', 600],
  ['omaha', 600],
])('%s is played against simulated players', async (id, longest) => {
  const key = await games.start(room, gameOf(id))
  const chance = seededRandom(3)
  const table = () => games.table(key) as TableView
  const isOver = () => {
    const { chess, checkers, backgammon, poker } = table()
    return !!(chess ?? checkers ?? backgammon)?.result || (poker?.hand ?? 0) > 42
  }
  let moves = 0
  for (; moves < longest && !isOver(); moves++) {
    const view = table()
    const intent = strategies[view.kind]?.(view, chance)
    if (intent) games.act(key, intent, view.seq)
    // If the seq stands still, the person had no move or it was refused; running the next timer
    // lets a simulated player decide.
    if (table().seq === view.seq) vi.advanceTimersToNextTimer()
  }
  // 120 passes may be too few to finish a chess game, so the person gives up to end it.
  if (id === 'chess') games.act(key, { t: 'chessask', request: 'resign' }, table().seq)
  expect(isOver(), `after ${moves}`).toBe(true)
})
