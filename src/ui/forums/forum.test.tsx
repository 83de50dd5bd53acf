/*
 * Tests a forum in a browser, with a fake core whose answers the tests control. Each test opens
 * the same channel through `openForum`, holds back some answers to check what is shown meanwhile,
 * and then looks at the requests that reached the fake core.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { channel, garden, row, startHome } from '../../../tests/home'
import { field, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import type { Answers } from '../../core_bridge/fake_core'
import { make } from '../../core_bridge/wire'

const post = (id: string, title: string, tags: readonly number[] = []) =>
  make(core.ForumPostView, { id, title, kind: 'text', tags, author: 'Bob' })
const tags = [
  { id: 1, name: 'Roses' },
  { id: 2, name: 'Bees' },
]

/**
 * The given answers are spread last, so a test can replace the default `forumTags`.
 */
const openForum = async (answers: Answers) => {
  const ideas = channel('ideas', { kind: 'forum', canSend: true, canManage: true })
  const communities = [{ ...garden, channels: [...garden.channels, ideas] }]
  const started = startHome({
    communities,
    answers: { forumTags: tags, linesUpdate: { token: '1', lines: [] }, ...answers },
  })
  await row('ideas').click()
  return started
}

test('only the latest search of a forum counts, and a tag narrows it', async () => {
  // Holds the function that answers each search, by its query, so that the test decides the order
  // of the answers.
  const answers = new Map<string, (posts: readonly core.ForumPostView[]) => void>()
  const { fake } = await openForum({
    forumPosts: ({ query }) =>
      query === '' ? [post('1', 'Thorns', [1])] : new Promise((answer) => answers.set(query, answer)),
  })
  await expect.element(key('forum-post-1')).toHaveTextContent('Roses')
  await field('forum-search').fill('be')
  await field('forum-search').fill('bees')
  await expect.poll(() => [...answers.keys()]).toEqual(['be', 'bees'])
  // The later search is answered first. The answer for 'be' then arrives last, and must not
  // replace the posts for 'bees'.
  answers.get('bees')?.([post('2', 'Bees in June')])
  answers.get('be')?.([post('3', 'Beetles')])
  await expect.element(page.getByText('Bees in June')).toBeVisible()
  await expect.element(page.getByText('Beetles')).not.toBeInTheDocument()
  await field('forum-search').fill('')
  await key('forum-tag-2').click()
  await expect.poll(() => fake.asked('forumPosts').at(-1)).toMatchObject({ tagId: 2, query: '' })
})

test('tags can be edited once they are loaded, and are saved together with what they were before', async () => {
  let answerDialog = (_tags: readonly core.ForumTagView[]) => {}
  let requests = 0
  const { fake } = await openForum({
    forumPosts: [],
    forumTags: () => {
      // the first request is the forum's own, the second comes from the dialog
      if (++requests !== 2) return tags
      // Stays unanswered until the test calls `answerDialog`, so that the disabled button can be
      // seen.
      return new Promise<readonly core.ForumTagView[]>((resolve) => {
        answerDialog = resolve
      })
    },
    setForumTags: undefined,
  })
  await key('forum-tags').click()
  await expect.element(key('forum-tags-save')).toBeDisabled()
  answerDialog(tags)
  // A blank name removes the tag: 'Roses' with id 1 is missing from what is saved, 'Bees' keeps id
  // 2, and the new 'Soil' has no id yet.
  await field('forum-tag-name-0').fill(' ')
  await key('forum-tag-add').click()
  await userEvent.keyboard('Soil{Enter}')
  await expect
    .poll(() => fake.asked('setForumTags'))
    .toMatchObject([{ tagIds: [2, undefined], tagNames: ['Bees', 'Soil'], known: tags }])
})
