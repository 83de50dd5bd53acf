/*
 * Draws a lazy view whose promise is rejected, next to a paragraph that has to survive.
 */
import { lazy } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { Later } from './later'

test('a view that can’t come any more takes nothing else with it', async () => {
  // React throws this error while drawing `Gone`, and `Later` shows its text instead.
  const Gone = lazy(() => Promise.reject(new Error('Restart to update')))
  draw(
    <>
      <p>around</p>
      <Later>
        <Gone />
      </Later>
    </>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('Restart to update')
  await expect.element(page.getByText('around')).toBeVisible()
})
