/*
 * Draws the reaction bar, the reply quote and the link card on a browser page, and checks what a
 * person reads there and what the parts report or request. Parts that ask the core get a fake one,
 * which has to be connected before they are drawn. Its list of requests shows whether a picture
 * was fetched again.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { drawPicture } from '../../../tests/pictures'
import { draw } from '../../../tests/views'
import type { ReplyView } from '../../core_bridge/core'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { LinkCard } from './link_card'
import { ReactionBar } from './reaction_bar'
import { ReplyQuote } from './reply_quote'

test("a click removes the person's own reaction, or adds theirs to that of others", async () => {
  const onToggle = vi.fn()
  // The two entries differ in `mine`, which decides the direction of a click: the first one has to
  // be taken back, the second one added.
  const reactions = [
    { emoji: '👍', count: 2, mine: true, personNames: ['Ada', 'Bo'], personIds: ['Ada', 'Bo'] },
    { emoji: ':wave:', count: 1, mine: false, personNames: ['Ada'], personIds: ['Ada'] },
  ]
  draw(<ReactionBar reactions={reactions} onToggle={onToggle} />)
  await page.getByRole('button', { name: '👍 2', pressed: true }).click()
  await page.getByRole('button', { name: ':wave: 1' }).click()
  // The second argument is the state that the click asks for, the opposite of `mine`: true gives
  // false, and false gives true.
  expect(onToggle.mock.calls).toEqual([
    ['👍', false],
    [':wave:', true],
  ])
})

// Each case has the kind, the text and the expected summary. Formatting marks are dropped and a
// line break becomes a space. The five hidden letters of "words" come out as four blocks, and a
// deleted message ignores its text.
test.each<[ReplyView['kind'], string, string]>([
  ['text', 'First **line**\nsecond', 'First line'],
  ['picture', '', 'Picture'],
  ['picture', 'With ||words||', 'With ▒▒▒▒'],
  ['deleted', 'gone', 'Original message was deleted'],
])('the quote of a message of the kind "%s" with the text %j reads "%s"', async (kind, text, summary) => {
  connectFakeCore({ avatar: undefined })
  draw(<ReplyQuote reply={{ messageId: 'm', authorId: 'ada', authorName: 'Ada', text, kind }} />)
  await expect.element(page.getByText(summary, { exact: true })).toBeVisible()
  // The name appears once as the author, but not at all for a deleted message. This count doesn't
  // wait, so it has to follow the check that the summary is visible.
  expect(page.getByText('Ada').elements()).toHaveLength(kind === 'deleted' ? 0 : 1)
})

test('the quote of somebody who is blocked says so', async () => {
  connectFakeCore({ avatar: undefined })
  const reply = { messageId: 'm', authorId: 'ada', authorName: 'Ada', text: '', kind: 'missing' } as const
  draw(<ReplyQuote reply={reply} isBlocked />)
  await expect.element(page.getByText('Ada is blocked')).toBeVisible()
})

test('the picture of a link is fetched once, and only where there is one', async () => {
  const fake = connectFakeCore({ linkPicture: await drawPicture(100, 50) })
  const card = { address: 'https://a.example', title: 'A', description: '', siteName: '', pictureHeight: 50 }
  // Only the width varies. With 0 there is no picture to fetch, although the height stays 50.
  const cardOf = (messageId: string, pictureWidth: number) => (
    <LinkCard communityId="c" channelId="d" messageId={messageId} card={{ ...card, pictureWidth }} />
  )
  draw(
    <>
      {cardOf('with', 100)}
      {cardOf('without', 0)}
    </>,
  )
  await expect.poll(() => document.querySelectorAll('img').length).toBe(1)
  // This drawing is added to the first one, so the page now has two pictures. The last check shows
  // that the second one needed no request of its own.
  draw(cardOf('with', 100))
  await expect.poll(() => document.querySelectorAll('img').length).toBe(2)
  expect(fake.asked('linkPicture')).toEqual([{ communityId: 'c', channelId: 'd', messageId: 'with' }])
})
