/*
 * Opens the poll dialog in a browser over a fake core, and drives it by its fields and buttons.
 * One test keeps the settings in a map that outlives the single dialogs, so that what was written
 * can be looked for when a channel's dialog is opened again. The other follows the number of
 * answers, and posts twice: first refused, then accepted.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { removeLayers } from '../../toolkit/launchers'
import { showPollDialog } from './poll_dialog'

test('a half-written poll is stored for its channel until the person discards it', async () => {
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
  removeLayers()

  // Another channel has its own stored poll, so nothing from "general" may show up here. With
  // nothing written, Escape alone closes the dialog.
  open('plans')
  await expect.element(field('poll-question')).toHaveValue('')
  await userEvent.keyboard('{Escape}')
  await expect.element(key('poll-question')).not.toBeInTheDocument()

  open('general')
  await expect.element(field('poll-question')).toHaveValue('When do we meet?')
  await expect.element(field('poll-answer-3')).toHaveValue('Never')
  // Here something is written, so Escape is followed by a second step, and only `dialog-cancel`
  // discards the poll.
  await userEvent.keyboard('{Escape}')
  await key('dialog-cancel').click()
  await expect.element(key('poll-question')).not.toBeInTheDocument()
  open('general')
  await expect.element(key('poll-add')).toBeVisible()
  await expect.element(field('poll-question')).toHaveValue('')
})

test('a new poll has two to ten answers; one that is refused keeps what was written', async () => {
  const fake = connectFakeCore({
    sendPoll: ({ question }) => {
      if (question === '') throw new CoreError('A poll needs a question and 2 to 10 alternatives.')
    },
  })
  draw(null)
  const posted = showPollDialog({ communityId: 'c', channelId: 'd' })
  const removals = () => page.getByRole('button', { name: 'Remove' }).elements().length
  await page.getByLabelText('Alternative 1').fill('Monday')
  expect(removals()).toBe(0)
  // 2 + 8 = 10 answers: each can be removed now, and the add button is gone.
  for (let i = 0; i < 8; i++) await key('poll-add').click()
  expect(removals()).toBe(10)
  await expect.element(key('poll-add')).not.toBeInTheDocument()
  // Removing the second row eight times leaves "Monday" and the answer added last, which is empty.
  for (let i = 0; i < 8; i++) await page.getByRole('button', { name: 'Remove' }).nth(1).click()
  await key('poll-post').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('A poll needs a question')
  await page.getByLabelText('Question').fill('When?')
  await key('poll-post').click()
  expect(await posted).toBe(true)
  // Index 0 is the refused call, which had no question.
  expect(fake.asked('sendPoll')[1]).toEqual({
    communityId: 'c',
    channelId: 'd',
    question: 'When?',
    options: ['Monday', ''],
    multiple: false,
  })
})
