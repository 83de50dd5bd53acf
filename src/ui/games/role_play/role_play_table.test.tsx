/*
 * Runs the whole table in a browser, once as the game master in slot 1 and once as a player in
 * slot 2, and compares the intents that they send. The controller only records them, so the view
 * stays as it was drawn, and a token that was moved or hidden looks unchanged in the next step.
 * The first test takes the newest intent after each step. The second reads the whole list at its
 * end, which also shows that the refused formula sent nothing.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { openTestTable } from '../../../../tests/test_table'
import { draw, field, key } from '../../../../tests/views'
import type { GameController } from '../../../games/model/controller'
import type { GameIntent } from '../../../games/model/intents'
import { RolePlayTable } from './role_play_table'

/** Shows the table as the person with this slot sees it. Returns the intents that they send. */
const sit = (slot: number) => {
  const sent: GameIntent[] = []
  const act: GameController['act'] = (_key, intent) => sent.push(intent)
  const controller = { act, picture: () => undefined } as unknown as GameController
  const { view } = openTestTable('dnd', ['Me', 'Ann', 'Bo', 'Cem', 'Dee'])
  draw(
    <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
      <RolePlayTable view={view(slot)} actions={{ controller, leave: async () => {}, say: () => {} }} />
    </div>,
  )
  return sent
}

test('a game master moves and hides tokens, clears fog, and counts hit points', async () => {
  const sent = sit(1)
  await key('token-10').dropTo(key('token-14'))
  expect(sent.pop()).toMatchObject({ t: 'move', id: 10, x: 14.5 * 48, y: 6.5 * 48, done: true })
  await key('dnd-tool-gm').click()
  await key('token-14').click()
  expect(sent.pop()).toEqual({ t: 'layer', id: 14, layer: 'gm' })
  await key('dnd-tool-fog').click()
  await key('dnd-map').click({ position: { x: 2, y: 2 } })
  // The point (2, 2) is in cell 0. A row has 26 cells, so the brush, cut off at the corner, covers
  // 0 and 1 and below them 26 and 27.
  expect(sent.pop()).toEqual({ t: 'fog', cells: new Set([0, 1, 26, 27]), reveal: true })
  await key('init-1').click()
  await field('dnd-hp-field').fill('7')
  await key('dnd-hp-save').click()
  await expect.poll(() => sent.pop()).toEqual({ t: 'hp', index: 1, hp: 7 })
})

test('a player has their own tools and rolls openly', async () => {
  const sent = sit(2)
  await expect.element(key('dnd-tool-fog')).not.toBeInTheDocument()
  await expect.element(key('token-16')).not.toBeInTheDocument()
  await expect.element(key('dnd-dice-log')).toHaveTextContent('GM rolled in secret')
  await field('dnd-formula').fill('2d6d8')
  await key('dnd-roll').click()
  await expect.element(page.getByText(/^Not a dice formula/)).toBeVisible()
  await field('dnd-formula').fill(' 4d6kh3 ')
  await key('dnd-roll').click()
  expect(sent).toEqual([{ t: 'formula', formula: '4d6kh3', label: '', secret: false }])
})
