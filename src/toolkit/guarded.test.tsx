import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../tests/views'
import { showDialog } from './launchers'

const Broken = () => {
  throw new Error('an address that is none')
}

test('a dialog that can’t be drawn says so, and closes like any other', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  draw(<p>around</p>)
  const answer = showDialog(() => <Broken />)
  await expect.element(page.getByRole('alert')).toHaveTextContent('Something went wrong: An address that is none')
  await userEvent.keyboard('{Escape}')
  expect(await answer).toBeUndefined()
  await expect.element(page.getByText('around')).toBeVisible()
})
