import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../../tests/views'
import type { SearchHitView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { showEditDialog } from './edit_dialog'
import { showSearchDialog } from './search_dialog'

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
  const field = page.getByRole('textbox', { name: 'Edit message' })
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard('!')
  await expect.element(field).toHaveValue('Hello @Ada!')
  await field.fill(' Good day @Ada, and @everyone ')
  await page.getByTestId('edit-save').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Message too long (at most 4000 characters)')
  refuse = false
  await page.getByTestId('edit-save').click()
  expect(await saved).toBe(true)
  const text = `Good day <@${ada}>, and @everyone`
  expect(fake.asked('editMessage').at(-1)).toEqual({ communityId: 'books', channelId: 'talk', messageId: 'm', text })
})

const hitOf = (text: string): SearchHitView => ({
  channelId: 'talk',
  channelName: 'talk',
  authorName: 'Ada',
  text,
  sentAt: 0,
  unused6: '',
  threadId: '',
})

test('only the answer to the latest search counts', async () => {
  const answers = new Map<string, (hits: readonly SearchHitView[]) => void>()
  connectFakeCore({
    searchMessages: ({ query }) => new Promise<readonly SearchHitView[]>((answer) => answers.set(query, answer)),
  })
  draw(<main />)
  const chosen = showSearchDialog({ communityId: 'books', name: 'Books' })
  const field = page.getByRole('textbox', { name: 'Words in messages' })
  await field.fill('tea')
  await field.fill('tea ')
  await field.fill('teapot')
  await expect.poll(() => [...answers.keys()]).toEqual(['tea', 'teapot'])
  answers.get('teapot')?.([hitOf('A **teapot**')])
  await expect.element(page.getByText('A teapot')).toBeVisible()
  answers.get('tea')?.([])
  await field.fill('teapot ')
  await page.getByText('A teapot').click()
  expect((await chosen)?.text).toBe('A **teapot**')
})
