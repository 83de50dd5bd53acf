import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { channel, garden, homeProps, row, startHome } from '../../../tests/home'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { layout } from '../../toolkit/layout'
import { HomeScreenState } from './home_screen_state'

test.each([
  [1280, 800, false, 'channels, chat, members'],
  [1199, 800, false, 'channels, chat'],
  [1280, 800, true, 'channels, chat, thread'],
  [999, 800, true, 'channels, thread'],
  [700, 800, false, 'chat'],
  [1050, 480, true, 'thread'],
])('%i × %i, thread open: %s', async (width, height, thread, shown) => {
  const home = new HomeScreenState(homeProps)
  Object.assign(layout, { width, height })
  home.data.communities = [garden]
  home.place.follow([garden])
  if (thread) home.place.openThread('message')
  const panels = {
    channels: !layout.isNarrow,
    chat: !home.panels.threadReplacesChat,
    thread: home.panels.threadShown,
    members: home.panels.membersShown,
  }
  const there = Object.entries(panels).flatMap(([name, isThere]) => (isThere ? [name] : []))
  expect(there.join(', ')).toBe(shown)
})

test('a few letters lead anywhere, and leave none behind', async () => {
  startHome({ communities: [{ ...garden, channels: [channel('general', { canSend: true }), channel('seeds')] }] })
  await expect.element(row('general')).toBeVisible()
  await userEvent.keyboard('{Control>}k{/Control}see{Enter}')
  await expect.element(row('seeds')).toHaveAttribute('aria-current', 'true')
  await expect.element(page.getByTestId('quick-switcher')).not.toBeInTheDocument()
  await userEvent.keyboard('{Control>}k{/Control}gen{Enter}')
  await expect.element(page.getByTestId('composer')).toHaveFocus()
  await expect.element(page.getByTestId('composer')).toHaveValue('')
})

const message = (channelId: string, text: string) =>
  make(core.NewMessageView, {
    communityId: 'garden',
    channelId,
    channelName: channelId,
    authorName: 'Bob',
    text,
    mentionsMe: true,
  })

test('news from elsewhere is told once and leads there; the open chat needs no telling', async () => {
  let news: readonly core.NewMessageView[] = []
  const { fake } = startHome({ answers: { newMessages: () => news } })
  await expect.element(row('general')).toHaveAttribute('aria-current', 'true')
  news = [message('seeds', 'first'), message('seeds', '**second**'), message('general', 'seen')]
  fake.post('eventStream', 'garden')
  const banner = page.getByTestId('in-app-notification')
  await expect.element(banner).toHaveTextContent('Bob in #seedssecond (+1 more)')
  await banner.click()
  await expect.element(row('seeds')).toHaveAttribute('aria-current', 'true')
})
