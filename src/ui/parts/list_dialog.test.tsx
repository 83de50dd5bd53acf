/*
 * Takes one dialog through its states: loading, failed, empty and filled. The list's source is a
 * queue of prepared answers, of which each fetch uses up one.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { Fetched } from '../../toolkit/fetched'
import { showDialog } from '../../toolkit/launchers'
import { ListDialog } from './list_dialog'

test('a list that cannot be fetched shows the error and can be tried again; an empty one says so', async () => {
  // The order matters: the first load fails, "Try again" gets the empty list, and the last load
  // gets 5000 names.
  const answers = [new Error('no such community'), [], Array.from({ length: 5000 }, (_, i) => `Person ${i}`)]
  const people = new Fetched<readonly string[]>(async () => {
    const answer = answers.shift()
    if (Array.isArray(answer)) return answer
    throw answer
  })
  draw(null)
  showDialog(() => (
    <ListDialog title="Banned" fetched={people} empty="Nobody is banned.">
      {(name) => <div key={name}>{name}</div>}
    </ListDialog>
  ))
  await expect.element(page.getByRole('progressbar', { name: 'Loading…' })).toBeInTheDocument()
  await people.load()
  // The thrown message starts with a small letter, but is shown with a capital.
  await expect.element(page.getByRole('alert')).toHaveTextContent('No such community')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Nobody is banned.')
  await people.load()
  await expect.element(page.getByText('Person 3', { exact: true })).toBeVisible()
  // Only rows near the visible part are in the page, so far fewer than 5000 are found.
  expect(page.getByRole('listitem').elements().length).toBeLessThan(50)
})
