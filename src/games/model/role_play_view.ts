/** A role-play table: its map's cells, who acts when, and the dice rolled. */
import { flag, list, optional, shape, text, type Value, whole } from './json'

export const InitiativeEntry = shape({
  name: text(),
  init: whole(),
  hp: whole(),
  maxHp: whole(),
  account: optional(text()),
  token: optional(whole()), // its object
  monster: flag(),
  conditions: list(text()),
})
export type InitiativeEntry = Value<typeof InitiativeEntry>

export const DiceRoll = shape({
  who: text(),
  label: text(),
  formula: text(),
  dice: list(whole()),
  dropped: list(flag()), // beside each die: it doesn't count
  modifier: whole(),
  total: whole(),
  secret: flag(), // seen by the game master alone
  gm: flag(), // rolled by the game master
})
export type DiceRoll = Value<typeof DiceRoll>

export const DndView = shape({
  board: whole(), // the object that is the map
  campaign: text(),
  map: text(),
  feetPerCell: whole(5),
  youGm: flag(),
  gmName: text(),
  initiative: list(InitiativeEntry),
  turn: whole(), // the acting row
  round: whole(1),
  log: list(DiceRoll),
  pings: list(whole()), // cells
})
export type DndView = Value<typeof DndView>
