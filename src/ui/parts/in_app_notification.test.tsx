/*
 * Shows two banners in a row and taps the one that is left, whose handler alone may run.
 */
import { expect, test, vi } from 'vitest'
import { draw, key } from '../../../tests/views'
import { showInAppNotification } from './in_app_notification'

test('only the newest banner is shown; a tap closes it and opens its target once', async () => {
  const [goBack, goThere] = [vi.fn(), vi.fn()]
  draw(<main />)
  showInAppNotification({ title: 'Bob', body: 'earlier', onTap: goBack })
  showInAppNotification({ title: 'Ada', body: 'hello', onTap: goThere })
  const banner = key('in-app-notification')
  // Title and body are neighbouring elements without a space between them, so their texts join to
  // "Adahello".
  await expect.element(banner).toHaveTextContent('Adahello')
  await banner.click()
  await expect.element(banner).not.toBeInTheDocument()
  expect([goBack.mock.calls.length, goThere.mock.calls.length]).toEqual([0, 1])
})
