/*
 * Runs the thread panel in a real browser against a fake core, whose answers each test passes to
 * `startChat`. The fakes for `threadLines` and `communitiesUpdate` use a token to tell whether
 * there is something new, so a test that changes data has to change the token as well. Checks of
 * what was asked of the core go through `fake.asked`, and those for an empty list come after a
 * visible sign that the screen has got that far.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { engine, line, startChat } from '../../../tests/chat'
import { key } from '../../../tests/views'
import { CoreError } from '../../core_bridge/native_core'
import { dismissLayers, showDialog } from '../../toolkit/launchers'

test('a reply appears in its thread; one that fails returns to the field, before newly typed text', async () => {
  const root = line('m1', 0, { replyCount: 1 })
  const replies = [line('r1', 1)]
  // Stays pending until the test rejects it, so the unsent row can be seen before the failure.
  const failing = Promise.withResolvers<void>()
  let online = true
  const { home } = startChat([root], {
    // The token is the number of replies. The first request has an empty token and gets the lines;
    // with '1' it gets no lines until `sendReply` adds r2 and the token becomes '2'.
    threadLines: ({ token }) => {
      const now = String(replies.length)
      return token === now ? { token } : { token: now, lines: [root, ...replies] }
    },
    sendReply: ({ text }) => {
      if (!online) return failing.promise
      replies.push(line(`r${replies.length + 1}`, 2, { text }))
    },
  })
  await key('replies').click()
  const panel = key('thread-panel')
  await expect.element(panel.getByText('1 reply')).toBeVisible()
  await expect.element(key('thread-reply')).toHaveFocus()
  await userEvent.keyboard('I agree{Enter}')
  await expect.element(panel.getByText('I agree')).toBeVisible()
  online = false
  // "next" is typed while "lost" is still being sent, so the field isn't empty when the failed
  // text comes back.
  await userEvent.keyboard('lost{Enter}next')
  await expect.element(panel.getByText('lost', { exact: true })).toBeVisible()
  failing.reject(new CoreError('the connection is gone'))
  await expect.element(key('thread-reply')).toHaveValue('lost\nnext')
  await expect.element(panel.getByText('lost', { exact: true })).not.toBeInTheDocument()
  await expect.element(page.getByText('Could not send')).toBeVisible()
  home.place.closeThread()
  await expect.element(panel).not.toBeInTheDocument()
  await expect.element(key('composer')).toHaveFocus()
})

test('a reply that notifies everyone asks for confirmation too', async () => {
  const { home, fake } = startChat([line('m1')], {
    threadLines: { token: '1', lines: [line('m1')] },
    sendReply: undefined,
  })
  await expect.element(page.getByText('message m1')).toBeVisible()
  home.place.openThread('m1')
  await key('thread-reply').fill('@everyone hello')
  await userEvent.keyboard('{Enter}')
  await key('dialog-cancel').click()
  await expect.element(key('thread-reply')).toHaveValue('@everyone hello')
  expect(fake.asked('sendReply')).toEqual([])
})

test('in the open channel, the thread with unread replies to the person is marked', async () => {
  // The fake reads both variables at each call, so assigning them later changes its next answer.
  let [channels, token] = [engine.channels, '1']
  const { home } = startChat([line('m1', 0, { replyCount: 1 }), line('m2', 1, { replyCount: 3 })], {
    communitiesUpdate: () => ({ token, communities: [{ ...engine, channels }] }),
  })
  await expect.element(key('replies').last()).toHaveTextContent(/^3 replies$/)
  // Only m2 is the calling thread, so its label changes to the 2 mentions while m1 keeps its plain
  // count.
  channels = channels.map((channel) => ({ ...channel, unreadCount: 2, mentionCount: 2, callingThread: 'm2' }))
  token = '2'
  await home.data.reload()
  await expect.element(key('replies').last()).toHaveTextContent('2 unread mentions')
  await expect.element(key('replies').first()).toHaveTextContent(/^1 reply$/)
})

test('a thread is marked as read when its newest reply is visible', async () => {
  const root = line('m1', 0, { replyCount: 60 })
  // Sixty replies are too many for the panel, so r59 is out of sight while r1 is visible.
  const replies = Array.from({ length: 60 }, (_, i) => line(`r${i}`, i + 1))
  const { fake } = startChat([root], { threadLines: { token: '1', lines: [root, ...replies] } })
  await key('replies').click()
  const panel = key('thread-panel')
  await expect.element(panel.getByText('message r1', { exact: true })).toBeVisible()
  expect(fake.asked('markThreadRead')).toEqual([])
  // A dialog above the thread hides it from the person, so reaching the newest reply must not mark
  // it as read yet.
  const dialog = showDialog(() => 'above it')
  const list = panel.getByTestId('chat-list').element()
  await expect
    .poll(() => {
      // Scrolls again at each poll, because r59 has to be rendered before it can be found.
      list.scrollTop = list.scrollHeight
      return panel.getByText('message r59').elements().length
    })
    .toBe(1)
  expect(fake.asked('markThreadRead')).toEqual([])
  dismissLayers()
  await dialog
  await expect.poll(() => fake.asked('markThreadRead').length).toBeGreaterThan(0)
})
