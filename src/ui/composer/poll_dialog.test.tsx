import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { closeLayers } from '../../toolkit/launchers'
import { showPollDialog } from './poll_dialog'

test('a half-written poll outlives its window, in its channel alone, until somebody throws it away', async () => {
  const settings = new Map<string, string>()
  connectFakeCore({
    getSetting: ({ key }) => settings.get(key) ?? '',
    setSetting: ({ key, value }) => {
      settings.set(key, value)
    },
  })
  draw(null)
  const open = (channelId: string) => showPollDialog({ communityId: 'garden', channelId })
  open('general')
  await field('poll-question').fill('When do we meet?')
  await key('poll-add').click()
  await field('poll-answer-3').fill('Never')
  window.dispatchEvent(new Event('pagehide'))
  closeLayers()

  open('plans')
  await expect.element(field('poll-question')).toHaveValue('')
  await userEvent.keyboard('{Escape}')
  await expect.element(key('poll-question')).not.toBeInTheDocument()

  open('general')
  await expect.element(field('poll-question')).toHaveValue('When do we meet?')
  await expect.element(field('poll-answer-3')).toHaveValue('Never')
  await userEvent.keyboard('{Escape}')
  await key('dialog-cancel').click()
  await expect.element(key('poll-question')).not.toBeInTheDocument()
  open('general')
  await expect.element(key('poll-add')).toBeVisible()
  await expect.element(field('poll-question')).toHaveValue('')
})
