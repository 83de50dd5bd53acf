/*
 * Drives the home screen through a fake core, mostly by keys and clicks in a browser page.
 * `startHome` mounts the screen with canned answers; several of these are functions that read a
 * `let` variable of the test. Such a test first assigns the new value and then posts to
 * `eventStream`, which makes the screen ask again, so the order of these two steps matters.
 * Expectations on elements are awaited because the screen updates asynchronously. The table of
 * window sizes and the last test work on the state object directly.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { line, startChat } from '../../../tests/chat'
import { channel, garden, homeProps, row, startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { layout } from '../../toolkit/layout'
import { HomeScreenState } from './home_screen_state'

// Each row pairs a window size with the panels that fit. At 1280 an open thread takes the place of
// the members; at 1159 it takes the place of the chat as well. The rows on either side of a
// threshold keep it from shifting unnoticed.
test.each([
  [1280, 800, false, 'channels, chat, members'],
  [1199, 800, false, 'channels, chat'],
  [1280, 800, true, 'channels, chat, thread'],
  [1159, 800, true, 'channels, thread'],
  [700, 800, false, 'chat'],
  [1050, 480, true, 'thread'],
])('%i × %i, thread open: %s', async (width, height, thread, shown) => {
  const home = new HomeScreenState(homeProps)
  // `layout` is shared by the whole page, so assigning to it changes what the state computes
  // without resizing the window.
  Object.assign(layout, { width, height })
  home.data.communities = [garden]
  // This has to come before `openThread`: `follow` opens a channel, and opening another place
  // resets `thread` to undefined.
  home.place.follow([garden])
  if (thread) home.place.openThread('message')
  const panels = {
    channels: !layout.isNarrow,
    chat: !home.panels.threadReplacesChat,
    thread: home.panels.threadShown,
    members: home.panels.membersShown,
  }
  // Entries keep the order in which `panels` was written, so the expected text must name the
  // panels in that order: channels, chat, thread, members.
  const shownPanels = Object.entries(panels).flatMap(([name, isShown]) => (isShown ? [name] : []))
  expect(shownPanels.join(', ')).toBe(shown)
})

test('without communities there is a welcome page, whose buttons the keyboard reaches first', async () => {
  startHome({ communities: [] })
  // The Tab below is only meaningful once the heading has the focus, since it moves on from there
  // to the first button.
  await expect.element(page.getByRole('heading', { name: 'Welcome to Velwyn' })).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(key('welcome-new')).toHaveFocus()
})

test('the quick switcher opens a channel by a few letters, and none of them end up in the composer', async () => {
  startHome({ communities: [{ ...garden, channels: [channel('general', { canSend: true }), channel('seeds')] }] })
  await expect.element(row('general')).toBeVisible()
  await userEvent.keyboard('{Control>}k{/Control}see{Enter}')
  await expect.element(row('seeds')).toHaveAttribute('aria-current', 'true')
  await expect.element(key('quick-switcher')).not.toBeInTheDocument()
  // Going back to "general" gives a channel with a text field again. Its empty value then shows
  // that neither "see" nor "gen" leaked into it.
  await userEvent.keyboard('{Control>}k{/Control}gen{Enter}')
  await expect.element(key('composer')).toHaveFocus()
  await expect.element(key('composer')).toHaveValue('')
})

test('text typed after a click on a button beside the chat goes to the composer', async () => {
  startHome({ communities: [{ ...garden, channels: [channel('general', { canSend: true })] }], answers: typing })
  // The click takes the focus away from the text field, so the keys that follow have to be led
  // back to it, including the first one and the space.
  await key('members-button').click()
  await userEvent.keyboard('hello you')
  await expect.element(key('composer')).toHaveValue('hello you')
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

/**
 * Tests above this line may use it too, because their callbacks run only after the whole module
 * has been evaluated.
 */
const typing = { findLink: undefined, sendTyping: undefined }

test('messages of another channel show one banner, which opens it; those of the open channel show none', async () => {
  let news: readonly core.NewMessageView[] = []
  const { fake } = startHome({ answers: { newMessages: () => news } })
  await expect.element(row('general')).toHaveAttribute('aria-current', 'true')
  // Two messages for "seeds" and one for the open channel. The banner shows the newest of the two
  // without its asterisks and counts the other as "+1 more"; "seen" is neither shown nor counted.
  news = [message('seeds', 'first'), message('seeds', '**second**'), message('general', 'seen')]
  fake.post('eventStream', 'garden')
  const banner = key('in-app-notification')
  await expect.element(banner).toHaveTextContent('Bob in #seedssecond (+1 more)')
  await banner.click()
  await expect.element(row('seeds')).toHaveAttribute('aria-current', 'true')
})

test('after joining a community, banners are only shown for other channels, until these are opened', async () => {
  let communities: readonly core.CommunityView[] = []
  let news: readonly core.NewMessageView[] = []
  const { fake } = startHome({
    answers: { communitiesUpdate: () => ({ token: '', communities }), newMessages: () => news },
  })
  // Waits until the screen has asked for messages while there is no community, so that joining is
  // a change to a running screen and not its first load.
  await expect.poll(() => fake.asked('newMessages').length).toBeGreaterThan(0)
  communities = [garden]
  // "general" is what opens by itself after joining, so "welcome" must not appear and the banner
  // has no "+1 more".
  news = [message('seeds', 'first'), message('general', 'welcome')]
  fake.post('eventStream', 'garden')
  const banner = key('in-app-notification')
  await expect.element(banner).toHaveTextContent('Bob in #seedsfirst')
  news = []
  await row('seeds').click()
  await expect.element(banner).not.toBeInTheDocument()
})

test('a page with a missing file asks before it reloads if there is unsent text', async () => {
  startHome({ communities: [{ ...garden, channels: [channel('general', { canSend: true })] }], answers: typing })
  await key('composer').fill('half a thought')
  // Vite fires this event when a lazily loaded file can't be fetched. Sending it by hand gives the
  // same situation without a missing file.
  window.dispatchEvent(Object.assign(new Event('vite:preloadError'), { payload: new Error('Failed to fetch') }))
  await expect.element(key('confirm-yes')).toHaveTextContent('Restart now')
  await key('dialog-cancel').click()
  await expect.element(key('composer')).toHaveValue('half a thought')
})

test('people who join a voice channel are notified if the setting is on, but not those who were there before', async () => {
  const person = (userId: string) => make(core.VoicePersonView, { userId, name: userId })
  let people = [person('Bob')]
  const { fake } = startHome({
    answers: {
      getSetting: ({ key }) => (key === 'notify_voice' ? 'on' : ''),
      voiceRooms: () => [{ channelId: 'general', people }],
    },
  })
  await expect.element(row('general')).toBeVisible()
  // the list of channels calls it too
  const before = fake.asked('voiceRooms').length
  fake.post('eventStream', 'voice:garden')
  // One call comes from the list of channels, the other from the code that notifies. Only when
  // both have seen Bob alone may Eve be added; otherwise she could count as somebody who was there
  // before.
  await expect.poll(() => fake.asked('voiceRooms').length).toBe(before + 2)
  people = [person('Bob'), person('Eve')]
  fake.post('eventStream', 'voice:garden')
  await expect.element(key('in-app-notification')).toHaveTextContent('GardenersEve joined general')
})

test.each([
  ['community', [], "You can't see this community anymore."],
  ['channel', [{ ...garden, channels: [channel('seeds')] }], "You can't see this channel anymore."],
])(
  'if the person is removed from the open %s, their unsent texts can still be copied, and further typing is ignored',
  async (_what, remaining, notice) => {
    // A second community stays in the list in both cases. The screen could switch to it, but has
    // to keep showing the notice, because the person may be typing.
    const choir = make(core.CommunityView, { communityId: 'choir', name: 'Choir', channels: [channel('general')] })
    const before = [{ ...garden, channels: [channel('general', { canSend: true }), channel('seeds')] }, choir]
    let communities = before
    // The promise never settles, so the first message stays queued and must be offered for copying
    // along with the draft.
    const offline = { queueMessage: 'one', sendQueued: () => new Promise<void>(() => {}) }
    const { fake } = startHome({
      answers: { ...typing, ...offline, communitiesUpdate: () => ({ token: '', communities }) },
    })
    await key('composer').fill('Still waiting')
    await userEvent.keyboard('{Enter}')
    await expect.poll(() => fake.asked('sendQueued')).toHaveLength(1)
    await key('composer').fill('I never told anybody')
    communities = [...remaining, choir]
    fake.post('eventStream', 'garden')
    await expect.element(page.getByText(notice)).toBeVisible()
    await expect.element(page.getByText('No community yet')).not.toBeInTheDocument()
    // These keys arrive after the channel is gone. They must neither extend the draft, which is
    // compared below without " that", nor send anything: `queueMessage` stays at one call.
    await userEvent.keyboard(' that{Enter}')
    const texts = () =>
      key('place-gone')
        .getByRole('textbox')
        .elements()
        .map((one) => (one as HTMLTextAreaElement).value)
    await expect.poll(texts).toEqual(['Still waiting', 'I never told anybody'])
    await expect.element(key('composer')).not.toBeInTheDocument()
    expect(fake.asked('queueMessage')).toHaveLength(1)
  },
)

test('a thread that replaces the chat keeps its draft, and the chat keeps its scroll position', async () => {
  // Only message 20 has a reply, so there is exactly one "replies" button to click and measure.
  const messages = Array.from({ length: 60 }, (_, i) => line(`m${i}`, i * 3, { replyCount: i === 20 ? 1 : 0 }))
  const community = { ...garden, channels: [channel('general', { canSend: true })] }
  const answers = {
    ...typing,
    linesUpdate: { token: '1', lines: messages },
    threadLines: { token: '1', lines: messages.slice(20, 22) },
  }
  startHome({ communities: [community], answers })
  await expect.element(page.getByText('message m59')).toBeVisible()
  // The list starts at its newest message; scrolling up brings message 20 into reach and gives a
  // position that differs from the default.
  document.querySelector('[data-key="chat-list"]')?.scrollBy(0, -1500)
  const replies = key('replies')
  await replies.click()
  const top = replies.element().getBoundingClientRect().top
  await userEvent.keyboard('half a tho')
  layout.width = 700
  // The text field of the chat still exists inside an inert element: the chat is covered, not
  // unmounted, which is what preserves its scroll position. The rest of the word is typed only
  // after this change, to show that the thread's field kept both focus and draft.
  await expect.poll(() => document.querySelector('[inert] [data-key="composer"]')).toBeTruthy()
  await userEvent.keyboard('ught')
  await expect.element(key('thread-reply')).toHaveValue('half a thought')
  await key('thread-close').click()
  layout.width = 1280
  await expect.poll(() => Math.abs(replies.element().getBoundingClientRect().top - top)).toBeLessThan(5)
})

test('a chat in which only blocked people wrote says so and shows them again', async () => {
  let blocked = ['bob']
  startHome({
    answers: {
      blockedIds: () => blocked,
      // Later calls of `blockedIds` get the emptied list, so the message can only appear if the
      // screen asks again after unblocking.
      setBlocked: () => {
        blocked = []
      },
      linesUpdate: { token: '1', lines: [line('1', 0, { authorId: 'bob', authorName: 'Bob', text: 'Hello' })] },
    },
  })
  await expect.element(page.getByText('Bob is blocked: their messages are hidden.')).toBeVisible()
  await key('chat-unblock').click()
  await expect.element(page.getByText('Hello')).toBeVisible()
})

test('only the community whose node is away shows a notice', async () => {
  const shed = { ...garden, communityId: 'shed', name: 'Shed', serverAddress: 'https://shed.example' }
  const { fake } = startHome({
    communities: [garden, shed],
    answers: {
      syncCommunity: ({ communityId }) => {
        if (communityId === 'shed') throw new CoreError('the connection is gone')
      },
    },
  })
  const notice = page.getByText('Sync failed')
  await page.getByRole('button', { name: 'Shed' }).click()
  await expect.element(notice).toBeVisible()
  // An event of the other community must not clear the notice. Waiting for a further `newMessages`
  // call makes sure that the event has been handled before the notice is checked again.
  const asked = fake.asked('newMessages').length
  fake.post('eventStream', 'garden')
  await expect.poll(() => fake.asked('newMessages').length).toBeGreaterThan(asked)
  await expect.element(notice).toBeVisible()
  await page.getByRole('button', { name: 'Gardeners' }).click()
  await expect.element(notice).not.toBeInTheDocument()
})

test('after being let in again, the chat says that earlier messages cannot be read', async () => {
  let communities = [garden]
  let isCopied = false
  const { fake } = startHome({
    answers: {
      communitiesUpdate: () => ({ token: '1', communities }),
      // Answers late, and flips `isCopied` just before it does. Until then `earlierMessages` says
      // "nothing", so the notice depends on asking again once the lines have arrived.
      linesUpdate: async () => {
        await new Promise((resolve) => setTimeout(resolve, 100))
        isCopied = true
        return { token: '1', lines: [] }
      },
      // the core answers "nothing" while messages may still arrive
      earlierMessages: () => (isCopied ? 'before_person' : 'nothing'),
    },
  })
  const notice = page.getByText("You can't read what was written before you came")
  await expect.element(notice).toBeVisible()
  communities = []
  fake.post('eventStream', 'garden')
  await expect.element(key('place-gone')).toBeVisible()
  // Reset before the community returns, so that the second visit goes through the same wait as the
  // first.
  isCopied = false
  communities = [garden]
  fake.post('eventStream', 'garden')
  await expect.element(notice).toBeVisible()
})

test.each([
  ['cards', false],
  ['general', true],
])(
  'something that took long may still open after the person has opened the channel "%s": %s',
  async (opened, mayOpen) => {
    const { home } = startChat([])
    await expect.element(key('composer')).toHaveFocus()
    const late = Promise.withResolvers<void>()
    // `staysDuring` remembers `here` as soon as it is called, so it must run before `openChannel`.
    // Opening "cards" replaces that object and gives false; "general" is open already, `here`
    // stays the same object, and the result is true.
    const stays = home.place.staysDuring(late.promise)
    await home.place.openChannel(opened)
    late.resolve()
    expect(await stays).toBe(mayOpen)
  },
)
