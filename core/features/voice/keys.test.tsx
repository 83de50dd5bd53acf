import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { captureKey } from './keys'

test('whoever clicks somewhere instead of pressing a key writes on undisturbed', async () => {
  const field = document.createElement('input')
  document.body.append(field)
  const captured = captureKey()
  await userEvent.click(field)
  expect(await captured).toBeUndefined()
  await userEvent.keyboard('m')
  expect(field.value).toBe('m')

  const again = captureKey()
  await userEvent.keyboard('m')
  expect(await again).toEqual({ key: 'KeyM', label: 'M' })
  expect(field.value).toBe('m')
})
