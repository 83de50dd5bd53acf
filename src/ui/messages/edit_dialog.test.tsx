import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { showEditDialog } from './edit_dialog'

const ada = 'ada00000000000000000000000'
const bob = 'bob00000000000000000000000'

test('an edited message keeps its mentions; a refused edit can be saved again', async () => {
  let refuse = true
  const fake = connectFakeCore({
    maxMessageLength: 100,
    membersUpdate: { token: '1', members: [make(core.MemberView, { userId: bob, name: 'Bob' })] },
    editMessage: () => {
      if (refuse) throw new CoreError('message too long (at most 4000 characters)')
    },
  })
  draw(<main />)
  const message = { id: 'm', text: `Hello <@${ada}>`, mentions: [{ userId: ada, name: 'Ada' }] }
  const saved = showEditDialog({ communityId: 'books', channelId: 'talk', message })
  const text = page.getByRole('textbox', { name: 'Edit message' })
  await expect.element(text).toHaveFocus()
  await userEvent.keyboard('!')
  await expect.element(text).toHaveValue('Hello @Ada!')
  await text.fill(' Good day @Ada, @Bob and @everyone ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Message too long (at most 4000 characters)')
  refuse = false
  await key('edit-save').click()
  expect(await saved).toBe(true)
  const sent = `Good day <@${ada}>, <@${bob}> and @everyone`
  expect(fake.asked('editMessage').at(-1)).toEqual({
    communityId: 'books',
    channelId: 'talk',
    messageId: 'm',
    text: sent,
  })
})

test('an edit that leaves nothing asks to delete the message', async () => {
  const fake = connectFakeCore({ maxMessageLength: 100, deleteMessage: undefined, editMessage: undefined })
  draw(<main />)
  const message = { id: 'm', text: 'Hello', mentions: [] }
  const saved = showEditDialog({ communityId: 'books', channelId: 'talk', message })
  await page.getByRole('textbox', { name: 'Edit message' }).fill(' ')
  await key('edit-save').click()
  await expect.element(page.getByText('Nothing is left of this message')).toBeVisible()
  await key('confirm-yes').click()
  expect(await saved).toBe(true)
  expect(fake.asked('deleteMessage')).toMatchObject([{ messageId: 'm' }])
  expect(fake.asked('editMessage')).toEqual([])
})
