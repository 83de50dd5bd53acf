/*
 * Mutes a channel with the header's button, then ends that through the dialog of the menu entry.
 * The button's accessible name shows the state after each step.
 */
import { expect, test } from 'vitest'
import { draw, key } from '../../../tests/views'
import { channelMuteKey, isMuted } from '../../background/mutes'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { MuteButton, muteAction } from './mutes'

test('a channel is muted from its header and unmuted from its menu', async () => {
  connectFakeCore({ setSetting: undefined })
  const muteKey = channelMuteKey('books', 'general')
  draw(
    <main>
      <MuteButton muteKey={muteKey} placeName="#general" />
    </main>,
  )
  const button = key('mute-button')
  await button.click()
  await key('mute-3600').click()
  await expect.element(button).toHaveAccessibleName(/^Muted until /)
  // Not awaited, because `run` ends only after the dialog is answered, which the click on `unmute`
  // does below.
  muteAction(muteKey, '#general').run()
  await expect.element(key('mute-3600')).not.toBeInTheDocument()
  await key('unmute').click()
  await expect.element(button).toHaveAccessibleName('Mute #general')
  expect(isMuted(muteKey)).toBe(false)
})
