/*
 * Uses the builder screen as a person would, by pressing, typing, dragging and choosing pictures,
 * on top of `FakeGames`. `open` draws the screen and returns what lies outside it: the controller,
 * the unsaved documents, the messages and the tables shown. Tests compare these with what the page
 * displays. Since the unsaved documents outlive the screen, a test can take it away and bring it
 * back to see what was kept.
 */
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { chooseFiles } from '../../../../tests/choose_files'
import { drawPicture } from '../../../../tests/pictures'
import { draw, field, key } from '../../../../tests/views'
import { FakeGames } from '../../../games/local/fake_games'
import type { BuilderDoc } from '../../../games/model/documents'
import type { TableKey } from '../../../games/model/games'
import { BuilderScreen } from './builder_screen'

const room = { community: 'evening', channel: 'parlour' }

/**
 * An empty `docId` begins a new game; another one opens the game with that id.
 */
const open = (docId: string) => {
  const controller = new FakeGames()
  // The map is shallow: putting in or replacing a document is noticed, but the documents
  // themselves aren't made observable.
  const unsaved = observable.map<string, BuilderDoc>({}, { deep: false })
  const said: string[] = []
  const shown: TableKey[] = []
  // `Screen` observes this box, so setting it mounts or unmounts the builder without drawing the
  // page again.
  const isOpen = observable.box(true)
  const Screen = observer(() => (
    <div style={{ display: 'flex', height: '100%' }}>
      {isOpen.get() && (
        <BuilderScreen
          controller={controller}
          room={room}
          docId={docId}
          unsaved={unsaved}
          onClose={() => isOpen.set(false)}
          onShow={(table) => shown.push(table)}
          say={(text) => said.push(text)}
        />
      )}
    </div>
  ))
  draw(<Screen />)
  return { controller, said, shown, isOpen, unsaved }
}

test('a game is made from pictures and tried out, and closing the screen loses no changes', async () => {
  const { shown, controller, isOpen, unsaved } = open('')
  const sheet = new File([new Uint8Array(await drawPicture(400, 420))], 'Spells.PNG')
  // The file is set up before the press that asks for it.
  chooseFiles(sheet)
  await key('builder-add-sheet').click()
  await expect.element(key('bobj-1')).toHaveAccessibleName('Spells: Deck')
  await field('prop-cols').fill('2')
  // 50 rows are too many: the next check expects 20, which with 2 columns makes 40 cards.
  await field('prop-rows').fill('50')
  await expect.element(key('prop-sheet-cut')).toHaveTextContent('2 × 20 = 40 cards')
  await key('prop-deal').click()
  chooseFiles(sheet)
  await key('prop-back-choose').click()
  await expect.element(key('builder-properties')).toHaveTextContent('Spells.PNG')

  // a board gets the proportions of its picture
  chooseFiles(new File([new Uint8Array(await drawPicture(1200, 800))], 'Map.png'))
  await key('builder-add-pictures').click()
  await key('piece-p2').click()
  // 1200 by 800 is divided by 2.5 on both sides, which gives 480 by 320.
  expect(unsaved.get('')?.objects.at(-1)?.kind).toMatchObject({ t: 'board', w: 480, h: 320 })
  await page.getByRole('button', { name: 'Remove Map' }).click()
  await key('confirm-yes').click()
  await expect.element(key('bobj-2')).not.toBeInTheDocument()
  // Removing the picture took its piece and its object from the table, so the deck with id 1 is
  // all that is left there.
  expect(unsaved.get('')).toMatchObject({ pieces: [{ name: 'Spells' }], objects: [{ id: 1 }], assets: { length: 2 } })

  // The name ends like a picture's but the content is plain text, and the file is refused.
  chooseFiles(new File(['no picture'], 'x.png'))
  await key('builder-add-pictures').click()
  await expect.element(page.getByText('pictures must be PNG, JPEG or WebP')).toBeVisible()

  // This unmounts the screen without pressing its close button, so no question about unsaved
  // changes comes up.
  isOpen.set(false)
  await expect.element(key('bobj-1')).not.toBeInTheDocument()
  // The new screen finds the document in `unsaved` under the same empty id.
  isOpen.set(true)
  await expect.element(key('bobj-1')).toHaveAccessibleName('Spells: Deck')
  await expect.element(key('builder-file')).toHaveTextContent('Not saved yet')
  // Trying a game out saves it first, as the changed file text shows, and then hands a table to
  // `onShow`.
  await key('builder-try').click()
  await expect.poll(() => shown.length).toBe(1)
  await expect.element(key('builder-file')).toHaveTextContent('saved on this device')
  const [table] = shown
  // the hand of the first player
  const hand = table && controller.table(table)?.objects.get(100)?.kind
  expect(hand).toMatchObject({ cards: { length: 3 } })
  // trying it again doesn't store a second game
  await key('builder-try').click()
  await expect.poll(() => shown.length).toBe(2)
  // Games made here have ids that begin with "made-"; a second one would mean that the second try
  // had stored a copy.
  expect((await controller.myGames()).filter(({ id }) => id.startsWith('made-'))).toHaveLength(1)
})

test('closing the builder asks about unsaved changes, and then discards them', async () => {
  const { isOpen, unsaved } = open('')
  await key('builder-add-die').click()
  await key('builder-close').click()
  // Cancelling the question keeps both the screen and the die.
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.element(key('bobj-1')).toBeVisible()
  await key('builder-close').click()
  await key('confirm-yes').click()
  await expect.poll(() => isOpen.get()).toBe(false)
  isOpen.set(true)
  await expect.element(key('builder-header')).toBeVisible()
  // The answer yes dropped the changes, so the same empty id now begins without objects.
  await expect.element(key('bobj-1')).not.toBeInTheDocument()

  await key('builder-add-die').click()
  await key('builder-save').click()
  await expect.element(key('builder-file')).toHaveTextContent('saved on this device')
  await key('builder-add-die').click()
  await expect.element(key('builder-file')).toHaveTextContent('Changes not saved yet')
  await key('builder-save').click()
  // Saving has to be finished before the close button is pressed, or there would still be changes
  // to ask about. No question is answered after this.
  await expect.poll(() => unsaved.size).toBe(0)
  await key('builder-close').click()
  await expect.poll(() => isOpen.get()).toBe(false)
})

test('new objects don’t cover each other', async () => {
  const { controller, said } = open('')
  for (let count = 0; count < 10; count++) await key('builder-add-die').click()
  await key('builder-save').click()
  await expect.poll(() => said).toEqual(['Saved to My games.'])
  const { objects } = await controller.loadDoc('made-1')
  // Each position becomes one text, and a set drops duplicates, so 10 means that no two dice share
  // a position.
  expect(new Set(objects.map(({ x, y }) => `${x} ${y}`)).size).toBe(10)
})

test('things are added, dragged, changed and removed, and the game is saved', async () => {
  const { controller, said } = open('castle-siege')
  // this game has objects up to 23, so the new ones are 24 and 25
  await key('builder-add-note').click()
  await field('prop-note').fill('Knights move first')
  await expect.element(key('bobj-24')).toHaveTextContent('Knights move first')
  // Dropping the piece makes object 25 and selects it, so the name typed next changes the knight.
  await key('piece-knight').dropTo(key('bobj-3'))
  await field('prop-name').fill('Guard')
  await expect.element(key('piece-knight')).toHaveTextContent('Guard ×8')
  // Object 25 is dragged to where object 2 lies, which is the position checked at the end.
  await key('bobj-25').dropTo(key('bobj-2'))
  await key('bobj-10').click()
  await key('prop-remove').click()
  await expect.element(key('bobj-10')).not.toBeInTheDocument()
  // An empty name and a maximum of 25 aren't kept as typed: the saved game is called "New game"
  // and allows 10 players.
  await field('prop-game-name').fill('')
  await field('prop-max').fill('25')
  await key('builder-add-seat').click()
  await key('builder-save').click()
  await expect.poll(() => said).toEqual(['Saved to My games.'])
  // Loading through the controller checks what was stored, not what the screen still holds.
  const saved = await controller.loadDoc('castle-siege')
  expect(saved).toMatchObject({ name: 'New game', maxPlayers: 10, seats: { length: 5 } })
  // A precision of -1 allows a difference of less than 5, since a drop by pointer doesn't land on
  // an exact number.
  expect(saved.objects.find(({ id }) => id === 25)).toMatchObject({
    x: expect.closeTo(680, -1),
    y: expect.closeTo(100, -1),
    kind: { image: 'piece:knight' },
  })
})
