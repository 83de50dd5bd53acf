/** A role-play table as one person sees it: its map, whose turn it is, and the dice that were rolled. */
import { flag, list, optional, shape, text, type Value, whole } from './json'

export const InitiativeEntry = shape({
  name: text(),
  init: whole(), // whoever has more acts earlier in a round
  hp: whole(),
  maxHp: whole(),
  account: optional(text()), // the player's; monsters have none
  token: optional(whole()), // the id of its object
  monster: flag(),
  conditions: list(text()),
})
export type InitiativeEntry = Value<typeof InitiativeEntry>

export const DiceRoll = shape({
  who: text(),
  label: text(),
  formula: text(),
  dice: list(whole()),
  dropped: list(flag()), // for each die, whether it was dropped and doesn't count
  modifier: whole(),
  total: whole(),
  secret: flag(), // only the game master sees the result
  gm: flag(), // rolled by the game master
})
export type DiceRoll = Value<typeof DiceRoll>

export const DndView = shape({
  board: whole(), // the id of the object that is the map
  campaign: text(),
  map: text(),
  feetPerCell: whole(5),
  youGm: flag(),
  gmName: text(),
  initiative: list(InitiativeEntry),
  turn: whole(), // the row whose turn it is; -1 if this person may not see it
  round: whole(1),
  log: list(DiceRoll),
  pings: list(whole()), // the cells that people point at
})
export type DndView = Value<typeof DndView>
