/*
 * Drives a five-player role-play table through intents and checks what the views of different
 * slots show. Slot 1 is the game master, so calls with another slot test what a player may see or
 * do. Both tests rely on the positions, initiative and hit points of the example fight.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestTable } from '../../../tests/test_table'

// Pings expire by the clock, so it has to be faked before a test opens its table.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const open = () => {
  const trial = openTestTable('dnd', ['Me', 'Ann', 'Bo', 'Cem', 'Dee'])
  return { ...trial, dnd: (slot = 1) => trial.view(slot).dnd }
}

test('players’ views contain neither hidden monsters nor secret rolls', () => {
  const { view, act, dnd } = open()
  const tokens = (slot: number) => [...view(slot).objects.keys()].filter((id) => id >= 10)
  expect(tokens(1)).toEqual([10, 11, 12, 13, 14, 15, 16, 17])
  expect(tokens(2)).toEqual([10, 11, 12, 13, 14, 15])
  expect(dnd(2)).toMatchObject({ youGm: false, initiative: { length: 5 } })
  expect(() => act({ t: 'move', id: 16, x: 0, y: 0, done: true }, 2)).toThrow()

  act({ t: 'next' })
  // This point is in column 22, row 6, which is under fog. The boss has the turn, so without its
  // row the player's view gives turn -1.
  act({ t: 'move', id: 14, x: 1100, y: 300, done: true })
  expect(tokens(2)).not.toContain(14)
  expect(dnd(2)).toMatchObject({ turn: -1, initiative: { length: 4 } })
  act({ t: 'layer', id: 16, layer: 'all' })
  act({ t: 'fog', cells: new Set([5 * 26 + 22]), reveal: true })
  expect(tokens(2)).toContain(16)

  act({ t: 'formula', formula: '2D20 kh1+5', label: '', secret: true })
  expect(dnd()?.log.at(-1)).toMatchObject({ who: 'GM', formula: '2D20kh1+5', secret: true, dice: { length: 2 } })
  expect(dnd(2)?.log.at(-1)).toMatchObject({ who: 'GM', formula: '', secret: true, dice: [], total: 0 })
  act({ t: 'formula', formula: 'd6', label: '', secret: true }, 2)
  expect(dnd(3)?.log.at(-1)).toMatchObject({ who: 'Ann', secret: false, dice: { length: 1 } })
})

test('turns start again after the last row, hit points stay in their bounds, pings disappear', () => {
  const { act, dnd } = open()
  expect(() => act({ t: 'next' }, 2)).toThrow()
  // Five steps through five rows lead from turn 0 back to 0, and the round goes from 3 to 4.
  for (let i = 0; i < 5; i++) act({ t: 'next' })
  expect(dnd()).toMatchObject({ turn: 0, round: 4 })
  act({ t: 'hp', index: 0, hp: 50 })
  act({ t: 'hp', index: 1, hp: -5 })
  expect(dnd()?.initiative.map(({ hp }) => hp)).toEqual([38, 0, 18, 27, 22])
  expect(() => act({ t: 'hp', index: 5, hp: 1 })).toThrow('no such entry')

  act({ t: 'ping', cell: 4 }, 3)
  vi.advanceTimersByTime(1000)
  act({ t: 'ping', cell: 5 })
  vi.advanceTimersByTime(2000)
  // The first ping ends at 3000 ms and the second at 4000 ms.
  expect(dnd()?.pings).toEqual([5])
  vi.advanceTimersByTime(1000)
  expect(dnd()?.pings).toEqual([])
})
