import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { Presence } from '../../background/presence'
import type { Status } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { showMenu } from '../../toolkit/menu'
import { statusActions } from './own_status'
import { StatusAvatar } from './presence'

test('a picture shows its person’s presence as it changes', async () => {
  let status: Status = 'dnd'
  connectFakeCore({ avatar: undefined, statuses: () => [{ userId: 'ada', status }] })
  draw(
    <main>
      <StatusAvatar id="ada" name="Ada" size={32} />
    </main>,
  )
  await expect.element(page.getByRole('img', { name: 'Offline' })).toBeVisible()
  await Presence.refresh()
  await expect.element(page.getByRole('img', { name: 'Do not disturb' })).toBeVisible()
  status = 'invisible'
  await Presence.refresh()
  await expect.element(page.getByRole('img', { name: 'Invisible' })).toBeVisible()
})

test('the status menu marks the present status and sets the chosen one', async () => {
  const fake = connectFakeCore({ setStatus: undefined, statuses: [] })
  draw(<main />)
  showMenu({ x: 20, y: 20 }, statusActions('idle'))
  await expect.element(key('idle')).toHaveAttribute('aria-checked', 'true')
  await key('invisible').click()
  await expect.poll(() => fake.asked('setStatus')).toEqual([{ status: 'invisible' }])
})
