/** Draws a game table with simulated players, as the home screen does. */
import { onTestFinished } from 'vitest'
import { FakeGames } from '../src/games/local/fake_games'
import { builtInGames, type GameInfo } from '../src/games/model/games'
import { TableScreen } from '../src/ui/games/table_screen'
import { draw } from './views'

/** Starts a game as its host and draws the table. */
export const startTable = async (gameId: string) => {
  const controller = new FakeGames()
  onTestFinished(() => controller.dispose())
  const game = builtInGames.find(({ id }) => id === gameId) as GameInfo
  const table = await controller.start({ community: 'evening', channel: 'parlour' }, game)
  const said: string[] = []
  const actions = { controller, leave: () => controller.leave(table), say: (text: string) => said.push(text) }
  draw(
    <div style={{ display: 'flex', height: '100%' }}>
      <TableScreen table={table} actions={actions} />
    </div>,
  )
  return { controller, table, said, view: () => controller.table(table) }
}
