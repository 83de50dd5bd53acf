import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { showEditDialog } from './edit_dialog'

const ada = 'ada00000000000000000000000'

test('an edited message keeps its mentions; what is refused stays to be sent again', async () => {
  let refuse = true
  const fake = connectFakeCore({
    maxMessageLength: 100,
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
  await text.fill(' Good day @Ada, and @everyone ')
  await key('edit-save').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Message too long (at most 4000 characters)')
  refuse = false
  await key('edit-save').click()
  expect(await saved).toBe(true)
  const sent = `Good day <@${ada}>, and @everyone`
  expect(fake.asked('editMessage').at(-1)).toEqual({
    communityId: 'books',
    channelId: 'talk',
    messageId: 'm',
    text: sent,
  })
})
