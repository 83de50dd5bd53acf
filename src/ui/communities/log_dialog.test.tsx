/*
 * Loads a log of 150 entries in pages while the log grows and the connection fails, and checks
 * that the second page still continues where the first one ended.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { showLogDialog } from './log_dialog'

test('entries that new ones have shifted to the next page aren’t shown twice; a failed page can be loaded again', async () => {
  // Newest first, as `at` falls by one with each entry.
  const log = Array.from({ length: 150 }, (_, i) =>
    make(core.ModLogEntryView, { action: 'kick', actor: 'Ada', member: `Guest ${i}`, at: 1000 - i }),
  )
  let connected = true
  const fake = connectFakeCore({
    // Answers from the current `log` and `connected`, which the test changes between requests.
    moderationLog: ({ offset, pageSize }) => {
      if (!connected) throw new CoreError('the connection is gone')
      return { entries: log.slice(offset, offset + pageSize), more: log.length > offset + pageSize }
    },
  })
  draw(null)
  showLogDialog(make(core.CommunityView, { communityId: 'c', name: 'Gardeners' }))
  await expect.element(page.getByText('Ada kicked Guest 0')).toBeVisible()
  // Shifts everybody by one: Guest 99, the last of the first page, is now at index 100, where the
  // second page begins.
  log.unshift(make(core.ModLogEntryView, { action: 'other', actor: 'Bob', at: 2000 }))
  page.getByRole('list').element().parentElement?.scrollTo(0, 100_000)
  connected = false
  await key('log-more').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  connected = true
  await key('log-more').click()
  await expect.element(page.getByText('Ada kicked Guest 100')).toBeVisible()
  expect(page.getByText('Ada kicked Guest 99').elements()).toHaveLength(1)
  // The first page, the failed request and its repetition.
  expect(fake.asked('moderationLog')).toHaveLength(3)
})
