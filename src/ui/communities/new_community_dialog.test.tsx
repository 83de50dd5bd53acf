/*
 * Runs the dialog for a new community against a fake core. The first pass shows that a blank name
 * is refused and that the trimmed name leads to a community with a channel, whose ids the promise
 * returns. The second closes the dialog with Escape and gets undefined.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { showNewCommunityDialog } from './new_community_dialog'

test('a new community needs a name and gets a channel; cancelling creates nothing', async () => {
  const fake = connectFakeCore({ createCommunity: 'books', createChannel: 'general' })
  draw(<main />)

  const community = showNewCommunityDialog()
  await field('community-name').fill('  ')
  await userEvent.keyboard('{Enter}')
  await field('community-name').fill(' Books ')
  await userEvent.keyboard('{Enter}')
  expect(await community).toEqual({ communityId: 'books', channelId: 'general' })
  // A single request proves that Enter on the blank name sent nothing.
  expect(fake.asked('createCommunity')).toEqual([{ name: 'Books' }])

  const dismissed = showNewCommunityDialog()
  await expect.element(key('community-name')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(await dismissed).toBeUndefined()
})
