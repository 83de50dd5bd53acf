import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { connectQuietCore } from '../../../tests/quiet_core'
import { draw } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import type { Answers } from '../../core_bridge/fake_core'
import { make } from '../../core_bridge/wire'
import { lifeCycle } from '../../platform/life_cycle'
import { layout } from '../../toolkit/layout'
import { HomeScreen } from './home_screen'
import { type HomeScreenProps, HomeScreenState } from './home_screen_state'

const channel = (name: string, known: Partial<core.ChannelView> = {}) =>
  make(core.ChannelView, { channelId: name, name, canView: true, encrypted: true, hasKeys: true, ...known })

const garden = make(core.CommunityView, {
  communityId: 'garden',
  name: 'Gardeners',
  kind: 'community',
  categories: [make(core.CategoryView, { categoryId: 1, name: 'Outside' })],
  channels: [channel('general'), channel('staff', { canView: false }), channel('seeds', { categoryId: 1 })],
})

const props: HomeScreenProps = {
  account: make(core.AccountView, { id: 'ada', name: 'Ada', serverAddress: 'https://home.velwyn.example/' }),
  notice: undefined,
  onRemoved: () => {},
  onSignedOut: () => {},
}

interface World {
  readonly communities?: readonly core.CommunityView[]
  readonly members?: readonly core.MemberView[]
  readonly answers?: Answers
}

const start = ({ communities = [garden], members = [], answers }: World = {}) => {
  const { fake, settings } = connectQuietCore({
    communitiesUpdate: ({ token }) => (token === '' ? { token: '1', communities } : { token }),
    membersUpdate: { token: '1', members },
    statuses: [{ userId: 'ada', status: 'online' }],
    ...answers,
  })
  draw(<HomeScreen {...props} />)
  return { fake, settings }
}

beforeEach(() => {
  lifeCycle.state = 'resumed'
})

const row = (name: string) => page.getByRole('treeitem', { name })

test.each([
  [1280, 800, false, 'channels, chat, members'],
  [1199, 800, false, 'channels, chat'],
  [1280, 800, true, 'channels, chat, thread'],
  [999, 800, true, 'channels, thread'],
  [700, 800, false, 'chat'],
  [1050, 480, true, 'thread'],
])('%i × %i, thread open: %s', async (width, height, thread, shown) => {
  const home = new HomeScreenState(props)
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

test('the channel list shows what the person may see, and remembers folded categories', async () => {
  const { settings } = start()
  await expect.element(row('seeds')).toBeVisible()
  await expect.element(row('staff')).not.toBeInTheDocument()
  await row('Outside').click()
  await expect.element(row('seeds')).not.toBeInTheDocument()
  expect(settings.get('collapsed:garden')).toBe('1')
  // nothing to arrange for somebody who may not
  await row('general').click({ button: 'right' })
  await expect.element(page.getByRole('menuitem')).toHaveLength(1)
})

test('whoever manages a community moves channels with the mouse and with the keyboard', async () => {
  const { fake } = start({ communities: [{ ...garden, canManage: true }], answers: { moveChannel: undefined } })
  await userEvent.dragAndDrop(row('general'), row('seeds'))
  await expect
    .poll(() => fake.asked('moveChannel'))
    .toEqual([{ communityId: 'garden', channelId: 'general', categoryId: 1, position: 0 }])
  await row('seeds').click()
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}')
  await expect
    .poll(() => fake.asked('moveChannel').at(-1))
    .toEqual({ communityId: 'garden', channelId: 'seeds', categoryId: undefined, position: 2 ** 30 })
})

test('an owner is told how to leave; anybody else leaves after a question', async () => {
  const chess = { ...garden, communityId: 'chess', name: 'Chess', isOwner: true }
  const { fake } = start({ communities: [garden, chess], answers: { leaveCommunity: undefined } })
  await page.getByRole('button', { name: 'Chess' }).click({ button: 'right' })
  await page.getByTestId('menu-leave-community').click()
  await expect.element(page.getByText('You own Chess')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await page.getByTestId('community-menu').click()
  await page.getByTestId('menu-leave-community').click()
  await page.getByTestId('confirm-yes').click()
  await expect.element(page.getByText('You left Gardeners.')).toBeVisible()
  expect(fake.asked('leaveCommunity')).toEqual([{ communityId: 'garden' }])
})

test('an owner moves the community to another node', async () => {
  const nodeLatencies = [{ address: 'https://near.example', latencyMs: 12 }]
  const owned = { ...garden, isOwner: true, serverAddress: 'https://home.velwyn.example' }
  const { fake } = start({ communities: [owned], answers: { nodeLatencies, moveCommunity: undefined } })
  await page.getByTestId('community-menu').click()
  await page.getByTestId('move').click()
  await page.getByLabelText('near.example').click()
  await page.getByTestId('community-move').click()
  await expect.element(page.getByText('Gardeners moved to near.example.')).toBeVisible()
  expect(fake.asked('moveCommunity')).toEqual([{ communityId: 'garden', serverAddress: 'https://near.example' }])
})

test('a member’s menu offers what one may do; a refusal says why', async () => {
  const person = (name: string, known: Partial<core.MemberView>) =>
    make(core.MemberView, { userId: name, name, ...known })
  const { fake } = start({
    members: [person('Bob', {}), person('Eve', { canKick: true, canBan: true })],
    answers: {
      removeMember: () => {
        throw new Error('you may not do that')
      },
    },
  })
  await page.getByRole('button', { name: 'Bob' }).click()
  const entries = page.getByRole('menuitem')
  await expect.element(entries).toHaveLength(3)
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: 'Eve' }).click()
  await page.getByTestId('ban').click()
  await page.getByTestId('confirm-yes').click()
  await expect.element(page.getByText('Could not change Eve')).toBeVisible()
  expect(fake.asked('removeMember')).toEqual([{ communityId: 'garden', userId: 'Eve', banned: true }])
})

test('a few letters lead anywhere, and leave none behind', async () => {
  start({ communities: [{ ...garden, channels: [channel('general', { canSend: true }), channel('seeds')] }] })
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
  const { fake } = start({ answers: { newMessages: () => news } })
  await expect.element(row('general')).toHaveAttribute('aria-current', 'true')
  news = [message('seeds', 'first'), message('seeds', '**second**'), message('general', 'seen')]
  fake.post('eventStream', 'garden')
  const banner = page.getByTestId('in-app-notification')
  await expect.element(banner).toHaveTextContent('Bob in #seedssecond (+1 more)')
  await banner.click()
  await expect.element(row('seeds')).toHaveAttribute('aria-current', 'true')
})
