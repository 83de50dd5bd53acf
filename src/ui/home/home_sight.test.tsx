import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { line, lines, startChat } from '../../../tests/chat'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { lifeCycle } from '../../platform/life_cycle'
import { showDialog, showSheet } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { showMenu } from '../../toolkit/menu'
import type { HomeScreenState } from './home_screen_state'

type Cover = (home: HomeScreenState) => unknown

const table = { room: { community: 'engine', channel: 'general' }, id: 1 }
const call = { kind: 'ring', conversation: 'c', channel: 'd', call: 'e', from: 'bob', fromSelf: false }
const stream = { streamWatch: 1, streamUnwatch: undefined }

/** What can cover a chat, and whether new messages are still marked as read then. */
const covers: readonly (readonly [string, boolean, Cover])[] = [
  ['nothing', true, () => {}],
  ['another window', false, () => (lifeCycle.state = 'inactive')],
  ['a page such as the settings', false, () => showDialog(() => 'a page', { full: true })],
  ['a dialog', false, () => showDialog(() => 'a dialog')],
  ['a sheet', false, () => showSheet(() => 'a sheet')],
  ['a menu', true, () => showMenu({ x: 9, y: 9 }, [{ key: 'a', label: 'a', run: () => {} }])],
  ['the members, as a drawer', false, ({ panels }) => Object.assign(layout, { width: 1100 }) && panels.toggleMembers()],
  [
    'the channels, as a drawer',
    false,
    ({ panels }) => Object.assign(layout, { width: 400 }) && panels.toggleChannels(),
  ],
  ['somebody who calls', false, ({ calls }) => (calls.incoming = { event: call, title: 'Bob' })],
  ['the friends page', false, ({ friends }) => friends.open()],
  ['a table', false, ({ games }) => games.show(table)],
  ['a game that is being made', false, ({ games }) => games.openBuilder('', table.room)],
  [
    'everybody’s cameras',
    false,
    ({ share, voice }) => {
      voice.status = make(core.VoiceStatusView, { inVoice: true })
      share.callViewOpen = true
    },
  ],
  ['a stream above it', true, ({ share }) => (share.watching = 7)],
  [
    'a stream above the friends page',
    false,
    ({ share, friends }) => Object.assign(share, { watching: 7 }) && friends.open(),
  ],
  ['a stream on the whole screen', false, ({ share }) => Object.assign(share, { watching: 7, isFullScreen: true })],
  [
    'a stream on a phone that lies on its side',
    false,
    ({ share }) => Object.assign(layout, { width: 800, height: 390 }) && Object.assign(share, { watching: 7 }),
  ],
  ['a thread beside it', true, ({ place }) => place.openThread('m1')],
  ['a thread in its place', false, ({ place }) => Object.assign(layout, { width: 900 }) && place.openThread('m1')],
  [
    'older messages',
    false,
    () => {
      const list = document.querySelector('[data-key="chat-list"]')
      if (list) list.scrollTop -= 900
    },
  ],
]

test('a channel is not marked as read before its messages are loaded', async () => {
  const answer = Promise.withResolvers<core.LinesUpdate>()
  const { home, fake } = startChat([], { linesUpdate: () => answer.promise })
  await expect.element(key('composer')).toHaveFocus()
  home.place.openChannel('cards')
  await expect.poll(() => home.place.channel?.channelId).toBe('cards')
  expect(fake.asked('markRead')).toEqual([])
  answer.resolve({ token: '1', lines: lines(1) })
  await expect.poll(() => fake.asked('markRead')).toContainEqual({ communityId: 'engine', channelId: 'cards' })
  expect(fake.asked('markRead')).not.toContainEqual({ communityId: 'engine', channelId: 'general' })
})

test.each(covers)(
  'with %s, new messages of the open chat are marked as read: %s; opening the channel shows the chat again',
  async (_name, isRead, cover) => {
    const news = [
      make(core.NewMessageView, { communityId: 'engine', channelId: 'general', text: 'for you', mentionsMe: true }),
    ]
    const { home, fake } = startChat(lines(60), {
      threadLines: { token: '1', lines: [line('m1')] },
      // the news comes with the fetch below, not with an earlier one
      newMessages: () => (fake.asked('newMessages').length > before ? news.splice(0) : []),
      ...stream,
    })
    let before = Number.POSITIVE_INFINITY
    await expect.element(page.getByText('message m59', { exact: true })).toBeInViewport()
    await expect.poll(() => home.sight.channel).toBeDefined()
    cover(home)
    await expect.poll(() => home.sight.channel !== undefined).toBe(isRead)
    await home.data.reload()
    const read = fake.asked('markRead').length
    before = fake.asked('newMessages').length
    await home.sync.fetchUpdates()
    expect(fake.asked('markRead').length > read).toBe(isRead)
    // there is no sound during a call
    expect(fake.asked('playCue')).toEqual(isRead || home.voice.status ? [] : [{ cue: 'mention' }])
    if (lifeCycle.state === 'resumed') await expect.element(key('in-app-notification')).toHaveLength(isRead ? 0 : 1)
    lifeCycle.state = 'resumed'
    if (home.calls.incoming) home.calls.stopRinging()
    await home.place.openChannel('general')
    await expect.poll(() => home.sight.channel).toBeDefined()
  },
)
