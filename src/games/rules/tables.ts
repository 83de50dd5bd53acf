/** The class with the rules for each kind of table. A new game needs a line here. */
import type { GameKind } from '../model/games'
import { BackgammonTable } from './backgammon_table'
import { CheckersTable } from './checkers_table'
import { ChessTable } from './chess_table'
import { CustomTable } from './custom_table'
import { FreeTable } from './free_table'
import { PokerTable } from './poker_table'
import { RolePlayTable } from './role_play_table'
import type { GameTable, TableSetting } from './table'

const tableClasses: Record<GameKind, new (setting: TableSetting) => GameTable> = {
  holdem: PokerTable,
  omaha: PokerTable,
  chess: ChessTable,
  backgammon: BackgammonTable,
  checkers: CheckersTable,
  crazyEights: FreeTable,
  freeCards: FreeTable,
  freeDice: FreeTable,
  dnd: RolePlayTable,
  custom: CustomTable,
}

/** Creates a table. To set it up, call `open` for a new game or `reopen` for a saved one. */
export const makeTable = (setting: TableSetting): GameTable => new tableClasses[setting.kind](setting)
