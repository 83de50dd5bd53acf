/** Shows the application's free table, where a piece is dragged. */
import { createRoot } from 'react-dom/client'
import { FakeGames } from '../../../src/games/local/fake_games'
import { emptyDoc } from '../../../src/games/model/documents'
import { tokenColor } from '../../../src/games/model/objects'
import { objectAt } from '../../../src/games/rules/free_table'
import { loadL, setTr } from '../../../src/l10n/locales'
import { TableScreen } from '../../../src/ui/games/table_screen'
import { applyPalette, darkPalette } from '../../../src/ui/palette'
import '../../../src/ui/base.css'

declare global {
  /** Shows a table with that many pieces. */
  var showTable: (count: number) => Promise<void>
}

globalThis.showTable = async (count) => {
  const controller = new FakeGames()
  const token = { t: 'token', image: '', size: 40, label: '', color: tokenColor, disc: true } as const
  // Pieces lie in rows of 20, counted from zero: piece 25 is at column 5 of row 1, so x is 60 + 44
  // * 5 = 280 and y is 60 + 36 = 96.
  const objects = Array.from({ length: count }, (_, at) => {
    const [x, y, z] = [60 + 44 * (at % 20), 60 + 36 * Math.floor(at / 20), 1]
    // Ids count up from 1000. The benchmark finds the piece it drags by the key `obj-1000`, so the
    // first piece has to keep this id.
    return objectAt(1000 + at, x, y, z, token)
  })
  const table = await controller.tryDoc({ community: '', channel: '' }, { ...emptyDoc, name: 'Bench', objects })
  const container = document.createElement('div')
  container.id = 'root'
  container.style.display = 'flex'
  // Takes the place of whatever the body contained, so a second call doesn't put its table below
  // the first.
  document.body.replaceChildren(container)
  const actions = { controller, leave: async () => {}, say: () => {} }
  createRoot(container).render(<TableScreen table={table} actions={actions} />)
}

applyPalette(darkPalette)
setTr(await loadL('en'))
