/*
 * Checks the names and the drawing of table objects. The first test calls the naming function
 * directly with a list of kinds and the names expected for them. The second draws three faces in a
 * browser page, clicks the counter, and then reads back what was sent, which pictures were
 * requested and where the sheet lies. Both build their objects with the same helper, so a case
 * states little more than its kind.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../../tests/views'
import type { GameIntent } from '../../../games/model/intents'
import type { Kind, Obj } from '../../../games/model/objects'
import { tr } from '../../../l10n/locales'
import { ObjectFace, objectLabel } from './object_face'

const objectOf = (kind: Kind, id = 1): Obj => ({ id, x: 0, y: 0, rot: 0, z: 0, locked: false, layer: 'all', kind })

test('names for screen readers don’t reveal hidden cards', () => {
  const card = { t: 'card', face: 'card:QH', back: 'card:back' } as const
  // The same queen lies face up, face down, in a face-down deck and in a hand, so a leak of her
  // name would show in three of these rows.
  const labels: readonly (readonly [Kind, string])[] = [
    [{ ...card, up: true }, 'Queen of hearts'],
    [{ ...card, up: false }, 'Face-down card'],
    [{ t: 'deck', cards: ['card:QH'], back: 'card:back', up: false }, 'Deck, 1 card'],
    [{ t: 'die', sides: 20, value: 17 }, 'd20 showing 17'],
    [{ t: 'counter', label: 'Points', value: -3 }, 'Points: -3'],
    [{ t: 'zone', w: 10, h: 10, label: '', rule: { t: 'area' } }, 'Zone'],
    [{ t: 'hand', owner: 0, cards: ['card:QH'], shown: false }, ''],
  ]
  for (const [kind, label] of labels) expect(objectLabel(tr, objectOf(kind))).toBe(label)
  expect(objectLabel(tr, { ...objectOf({ ...card, up: true }), locked: true })).toBe('Queen of hearts, locked')
})

test('buttons change a counter; a deck shows its number of cards and the picture of its visible side', async () => {
  const sent: GameIntent[] = []
  const requested: string[] = []
  const deck = { t: 'deck', cards: ['card:2C', 'piece:x#5'], back: 'piece:x#back' } as const
  const counter = { t: 'counter', label: 'Points', value: 0 } as const
  const picture = (reference: string) => {
    requested.push(reference)
    return { bytes: new Uint8Array(), cols: 4, rows: 3, index: 5 }
  }
  const face = (kind: Kind, id: number) => (
    <ObjectFace object={objectOf(kind, id)} picture={picture} send={(intent) => sent.push(intent)} />
  )
  draw(
    <>
      {face(counter, 7)}
      {face({ ...deck, up: true }, 8)}
      {face({ ...deck, up: false }, 9)}
    </>,
  )
  // Nothing applies the sent intents, so the counter stays at 0 and the second click sends 1, not
  // 0.
  await key('counter-down-7').click()
  await page.getByRole('button', { name: 'Points: 1' }).click()
  expect(sent).toEqual([
    { t: 'counter', id: 7, value: -1 },
    { t: 'counter', id: 7, value: 1 },
  ])
  // The face-up deck asks for its last card, the face-down one for its back, and the counter for
  // nothing.
  expect(requested).toEqual(['piece:x#5', 'piece:x#back'])
  expect(page.getByText('2', { exact: true }).elements()).toHaveLength(2)
  // the sheet is shifted so that the cell in its second column and row is visible
  const card = page.getByRole('img').first().element().getBoundingClientRect()
  // Cell 5 of a sheet with 4 columns is in column 5 % 4 = 1 and row floor(5 / 4) = 1, both counted
  // from 0.
  const sheet = document.querySelector('img')?.getBoundingClientRect()
  expect(sheet?.width).toBeCloseTo(4 * card.width)
  expect(sheet?.left).toBeCloseTo(card.left - card.width)
  expect(sheet?.top).toBeCloseTo(card.top - card.height)
})
