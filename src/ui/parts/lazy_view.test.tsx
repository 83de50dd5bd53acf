/*
 * Lets the loading of a lazy view fail, and checks that the error replaces only this view.
 */
import { lazy } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { LazyView } from './lazy_view'

test('a view that cannot be loaded leaves everything around it in place', async () => {
  // Rejected at the first drawing, so `LazyView` gets an error and never the view itself.
  const Gone = lazy(() => Promise.reject(new Error('Restart to update')))
  draw(
    <>
      <p>around</p>
      <LazyView>
        <Gone />
      </LazyView>
    </>,
  )
  await expect.element(page.getByRole('alert')).toHaveTextContent('Restart to update')
  await expect.element(page.getByText('around')).toBeVisible()
})
