/** Game tables for tests. Players have the slots 1, 2, 3 …; slot 1 is the host. Random numbers are the same in each run. */
import type { GameKind } from '../src/games/model/games'
import type { GameIntent } from '../src/games/model/intents'
import { seededRandom } from '../src/games/model/random'
import type { TableSetting } from '../src/games/rules/table'
import { makeTable } from '../src/games/rules/tables'

export const testTableSetting = (
  kind: GameKind,
  names: readonly (string | undefined)[],
  more: Partial<TableSetting> = {},
): TableSetting => ({
  key: { id: 1, room: { community: 'a', channel: 'b' } },
  kind,
  name: '',
  host: 1,
  seats: names.map((name, at) => (name === undefined ? undefined : { slot: at + 1, account: name, name })),
  encrypted: true,
  practice: true,
  random: seededRandom(7),
  changed() {},
  ...more,
})

export const openTestTable = (...setting: Parameters<typeof testTableSetting>) => {
  const table = makeTable(testTableSetting(...setting))
  table.open()
  const view = (slot = 1) => table.viewFor(slot)
  /** Makes a move, as a player who sees the table's present state. */
  const act = (intent: GameIntent, slot = 1) => table.act(slot, intent, view(slot).seq)
  return { table, view, act }
}
