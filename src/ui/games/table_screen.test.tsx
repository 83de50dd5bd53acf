import { expect, test } from 'vitest'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { FakeGames } from '../../games/local/fake_games'
import { builtInGames, type TableKey } from '../../games/model/games'
import { TableScreen } from './table_screen'

class GamesWithoutHost extends FakeGames {
  override table(table: TableKey) {
    const view = super.table(table)
    return view && { ...view, hostAway: true }
  }
}

/** Controls that don't act on the game. */
const alwaysUsable = ['table-leave', 'table-save', 'table-more', 'zoom-out', 'zoom-in', 'zoom-fit']

test.each(builtInGames.map(({ id }) => id))('nobody can act at a %s table while its starter is away', async (id) => {
  connectFakeCore({ avatar: undefined })
  const controller = new GamesWithoutHost()
  const game = builtInGames.find((one) => one.id === id)
  if (!game) throw new Error(id)
  const table = await controller.start({ community: 'a', channel: 'b' }, game)
  draw(<TableScreen table={table} actions={{ controller, leave: async () => {}, say() {} }} />)
  await expect.element(key('table-header')).toHaveTextContent('Waiting for the table…')
  const controls = [...document.querySelectorAll('#root :is(button, [role="button"], input, [role="slider"])')]
  const active = controls.filter((control) => !control.closest('[inert]') && !control.matches(':disabled'))
  expect(
    active.map((control) => control.getAttribute('data-key')).filter((name) => !alwaysUsable.includes(name ?? '')),
  ).toEqual([])
  controller.dispose()
})
