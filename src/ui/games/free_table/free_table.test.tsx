import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { startTable } from '../../../../tests/tables'
import { key } from '../../../../tests/views'

test('cards go from the deck into the hand, to the table and where they are dragged', async () => {
  const { view } = await startTable('crazy_eights')
  const object = (id: number) => view()?.objects.get(id)
  const hand = () => object(100)?.kind // the hand of the first player

  await key('obj-1').click()
  await expect.element(key('hand-card-5')).toBeVisible()
  // the list shows how many cards each player has, since that decides who wins
  await expect.element(page.getByRole('list', { name: 'Players' })).toHaveTextContent(/\(you\)6 cards.*5 cards/)
  await key('hand-card-0').dropTo(key('obj-2'))
  await expect.element(key('hand-card-5')).not.toBeInTheDocument()
  expect(object(3)).toMatchObject({
    x: expect.closeTo(580, 0),
    y: expect.closeTo(240, 0),
    kind: { t: 'card', up: true },
  })

  await key('obj-3').dropTo(key('felt'), { force: true, targetPosition: { x: 250, y: 300 } })
  await expect.poll(() => object(3)?.x).toBeLessThan(200)
  // on a busy machine this may count as a long press and open the menu; dragging closes it again
  await key('obj-3').dropTo(key('obj-1'), { force: true })
  await expect.element(key('obj-3')).not.toBeInTheDocument()
  expect(object(1)?.kind).toMatchObject({ cards: { length: 41 } })

  // cards that weren't dragged anywhere don't partly cover other cards or a deck
  const newest = () => [...(view()?.objects.values() ?? [])].at(-1)
  await key('obj-1').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Take the top card' }).click()
  await expect.poll(newest).toMatchObject({ x: 666, y: 240 })
  await key('hand-card-0').click()
  await expect.poll(newest).toMatchObject({ x: 500, y: 354 })

  await key('obj-2').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Into my hand' }).click()
  await expect.poll(hand).toMatchObject({ cards: { length: 5 } })

  // a long press opens the menu, and doesn't draw a card when it ends
  await key('obj-1').click({ delay: 700 })
  await expect.element(page.getByRole('menuitem', { name: 'Shuffle' })).toBeVisible()
  expect(hand()).toMatchObject({ cards: { length: 5 } })
})

test('a card that is released right after it was moved lands in the right place', async () => {
  const { view } = await startTable('crazy_eights')
  await expect.element(key('hand-card-0')).toBeVisible()
  const card = key('hand-card-0').element()
  // one event right after the other, so that nothing is drawn in between, as on a busy machine
  for (const [type, over] of [
    ['pointerdown', card],
    ['pointermove', key('obj-2').element()],
    ['pointerup', key('obj-2').element()],
  ] as const) {
    const { x, y, width, height } = over.getBoundingClientRect()
    const at = { clientX: x + width / 2, clientY: y + height / 2 }
    card.dispatchEvent(new PointerEvent(type, { ...at, pointerId: 1, bubbles: true }))
  }
  const at = { x: expect.closeTo(580, 0), y: expect.closeTo(240, 0) }
  await expect.poll(() => view()?.objects.get(3)).toMatchObject(at)
})

test('dice are rolled, points counted, and a locked object can’t be moved', async () => {
  const { view } = await startTable('free_dice')
  const kind = (id: number) => view()?.objects.get(id)?.kind
  await key('counter-up-9').click()
  await expect.poll(() => kind(9)).toMatchObject({ value: 1 })
  const { seq = 0 } = view() ?? {}
  await key('roll-all').click()
  // one change for each of the seven dice
  await expect.poll(() => view()?.seq).toBe(seq + 7)

  key('obj-6').element().focus()
  await userEvent.keyboard('{ArrowRight}{Enter}')
  await page.getByRole('menuitem', { name: 'Lock' }).click()
  await expect.element(key('obj-6')).toHaveAccessibleName(/locked$/)
  await key('obj-6').dropTo(key('obj-9'), { force: true })
  expect(view()?.objects.get(6)).toMatchObject({ x: 390, y: 360, locked: true })
})
