import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { Presence } from '../../background/presence'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { StatusAvatar } from './presence'
import { showStatusMenu } from './presence_menu'

test('a picture shows its person’s presence as it changes', async () => {
  let status = 'dnd'
  connectFakeCore({ avatar: undefined, statuses: () => [{ userId: 'ada', status }] })
  draw(
    <main>
      <StatusAvatar id="ada" name="Ada" size={32} />
    </main>,
  )
  await expect.element(page.getByRole('img', { name: 'Ada: Offline' })).toBeVisible()
  await Presence.refresh()
  await expect.element(page.getByRole('img', { name: 'Ada: Do not disturb' })).toBeVisible()
  status = 'invisible'
  await Presence.refresh()
  await expect.element(page.getByRole('img', { name: 'Ada: Invisible' })).toBeVisible()
})

test('the status menu marks the present status and answers the chosen entry', async () => {
  draw(<main />)
  const chosen = showStatusMenu({ x: 20, y: 20 }, { status: 'idle', hasPicture: false })
  await expect.element(page.getByTestId('idle')).toHaveAttribute('aria-checked', 'true')
  await expect.element(page.getByTestId('nopicture')).not.toBeInTheDocument()
  await page.getByTestId('invisible').click()
  expect(await chosen).toBe('invisible')
})
