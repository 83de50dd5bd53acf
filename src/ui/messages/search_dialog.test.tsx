/*
 * Runs the search dialog in a browser against a fake core. One test holds answers back to settle
 * them in the wrong order, the other chooses a hit with the keyboard alone. Both await the promise
 * of `showSearchDialog`, which yields the chosen hit.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../../tests/views'
import type { SearchHitView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { showSearchDialog } from './search_dialog'

const hitOf = (text: string): SearchHitView => ({
  channelId: 'talk',
  channelName: 'talk',
  authorName: 'Ada',
  text,
  sentAt: 0,
  threadId: '',
  authorId: 'ada',
})

test('a late answer to an earlier search is ignored', async () => {
  // Keeps the resolver of each search under its query, so the test decides when and in which order
  // they are answered.
  const answers = new Map<string, (hits: readonly SearchHitView[]) => void>()
  connectFakeCore({
    searchMessages: ({ query }) => new Promise<readonly SearchHitView[]>((answer) => answers.set(query, answer)),
  })
  const openedProfiles: string[] = []
  draw(<main />)
  const chosen = showSearchDialog({
    communityId: 'books',
    name: 'Books',
    hasChannels: true,
    showPerson: (id) => openedProfiles.push(id),
    nodeProblem: () => 'The server is away',
  })
  const words = page.getByRole('textbox', { name: 'Words in messages' })
  await expect.element(page.getByText('The server is away')).toBeVisible()
  await words.fill('tea')
  // The space changes the text but not the trimmed query, so it starts no search of its own.
  await words.fill('tea ')
  await words.fill('teapot')
  await expect.poll(() => [...answers.keys()]).toEqual(['tea', 'teapot'])
  answers.get('teapot')?.([hitOf('A **teapot**')])
  await expect.element(page.getByText('A teapot')).toBeVisible()
  // If this empty answer were accepted, the hit would vanish and the clicks below would find
  // nothing.
  answers.get('tea')?.([])
  await words.fill('teapot ')
  await page.getByRole('button', { name: 'Profile of Ada' }).click()
  expect(openedProfiles).toEqual(['ada'])
  await page.getByText('A teapot').click()
  expect((await chosen)?.text).toBe('A **teapot**')
})

test('the arrow keys lead to the hits, and Enter opens one', async () => {
  connectFakeCore({ searchMessages: [hitOf('black tea'), hitOf('green tea')] })
  draw(<main />)
  const chosen = showSearchDialog({
    communityId: 'books',
    name: 'Books',
    hasChannels: true,
    showPerson: () => {},
    nodeProblem: () => undefined,
  })
  await page.getByRole('textbox', { name: 'Words in messages' }).fill('tea')
  await expect.element(page.getByText('green tea')).toBeVisible()
  // The first arrow goes from the field to "black tea", the second to "green tea".
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}')
  expect((await chosen)?.text).toBe('green tea')
})
