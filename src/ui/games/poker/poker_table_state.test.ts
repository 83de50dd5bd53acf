/*
 * Checks how PokerTableState limits the chosen amount and which intents it sends, without drawing
 * a screen. Both tests open a table right after the blinds, change the amount, and compare it and
 * the recorded intents with exact numbers.
 */
import { expect, test } from 'vitest'
import { openTestTable } from '../../../../tests/test_table'
import { FakeGames } from '../../../games/local/fake_games'
import type { TableKey } from '../../../games/model/games'
import type { GameIntent } from '../../../games/model/intents'
import { isPokerTable, PokerTableState } from './poker_table_state'

/** Only remembers what the person sends, and never answers. */
class SilentGames extends FakeGames {
  readonly sent: GameIntent[] = []

  /**
   * Doesn't call super, so the table stays at the first decision and one test can send several
   * moves.
   */
  override act(_table: TableKey, intent: GameIntent) {
    this.sent.push(intent)
  }
}

/** A table with three players right after the blinds, seen by the one who acts first. */
const startTable = (kind: 'holdem' | 'omaha') => {
  const view = openTestTable(kind, ['Ann', 'Bo', 'Cy']).view(1)
  if (!isPokerTable(view)) throw new Error('no poker table')
  const controller = new SilentGames()
  const state = new PokerTableState(view, { controller, leave: async () => {}, say() {} })
  return { state, sent: controller.sent }
}

test('a raise lies between the least one and all chips, and the presets go by the pot after calling', () => {
  const { state, sent } = startTable('holdem')
  expect([state.isMyTurn, state.raiseAmount]).toEqual([true, 40])
  // the blinds are 10 and 20, so calling costs 20 and makes the pot 50
  expect([state.potRaise(0.5), state.potRaise(1)]).toEqual([45, 70])
  // 7 is below the least raise of 40 and is lifted to it. Typed text is treated differently: 15
  // stays in the field, while the amount behind it is 40.
  state.setRaise(7)
  expect(state.raiseAmount).toBe(40)
  state.typeAmount('1 5')
  expect([state.amountText, state.raiseAmount]).toEqual(['15', 40])
  state.raise()
  // 9999 is cut to the 2000 chips that the person has, so raise sends an all-in move.
  state.setRaise(9999)
  expect([state.raiseAmount, state.isRaiseAllIn]).toEqual([2000, true])
  state.raise()
  expect(sent).toEqual([
    { t: 'poker', move: 'raise', amount: 40 },
    { t: 'poker', move: 'allIn', amount: 2000 },
  ])
})

test('with a pot limit, the largest bet isn’t called all in', () => {
  const { state, sent } = startTable('omaha')
  // Calling costs 20 and makes the pot 50, so the limit is 70. That is less than the person's
  // chips, so allIn sends nothing, and only the raise is recorded.
  state.setRaise(9999)
  expect([state.raiseAmount, state.isRaiseAllIn]).toEqual([70, false])
  state.allIn()
  state.raise()
  expect(sent).toEqual([{ t: 'poker', move: 'raise', amount: 70 }])
})
