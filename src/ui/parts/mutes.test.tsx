import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { channelMuteKey, isMuted } from '../../background/mutes'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { MuteButton, muteAction } from './mutes'

test('a channel is muted from its header and heard again from its menu', async () => {
  connectFakeCore({ setSetting: undefined })
  const muteKey = channelMuteKey('books', 'general')
  draw(
    <main>
      <MuteButton muteKey={muteKey} placeName="#general" />
    </main>,
  )
  const button = page.getByTestId('mute-button')
  await button.click()
  await page.getByTestId('mute-3600').click()
  await expect.element(button).toHaveAccessibleName(/^Muted until /)
  muteAction(muteKey, '#general').run()
  await expect.element(page.getByTestId('mute-3600')).not.toBeInTheDocument()
  await page.getByTestId('unmute').click()
  await expect.element(button).toHaveAccessibleName('Mute #general')
  expect(isMuted(muteKey)).toBe(false)
})
