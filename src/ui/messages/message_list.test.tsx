/*
 * Runs a whole chat in a browser and checks how its list scrolls, loads older messages, moves the
 * focus and speaks to screen readers. The helpers below read positions from the page itself.
 * startChat hands out `arrive` to deliver a message, `home` for the state behind the view, and
 * `fake` for the requests made. Many tests first wait until the newest message is visible and the
 * list has settled, because a position measured earlier could still change.
 */
import { flushSync } from 'react-dom'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ada, bob, line, lines, startChat } from '../../../tests/chat'
import { key } from '../../../tests/views'

/**
 * Looks the element up at each call, so a measurement never uses one that has been replaced.
 * Throwing here spares the helpers below a check for null.
 */
const list = () => {
  const element = document.querySelector('[data-key="chat-list"]')
  if (!element) throw new Error('There is no message list.')
  return element
}

/**
 * Has to be exact, as 'message m1' is also the beginning of 'message m10'.
 */
const message = (id: string) => page.getByText(`message ${id}`, { exact: true })

/**
 * Undefined if the message has no row at the moment. The id goes into the selector unescaped, so
 * this works for ordinary ids only.
 */
const topOf = (id: string) => document.querySelector(`[data-message="${id}"]`)?.getBoundingClientRect().top

/** How far the list is scrolled up from its end, in pixels. */
const fromEnd = () => Math.abs(list().scrollHeight - list().clientHeight - list().scrollTop)

/** Waits until the list has noticed that it no longer scrolls. */
const settled = () => new Promise((done) => setTimeout(done, 350))

/**
 * The pause lets the browser report the scrolling to the list. It is shorter than `settled`, so
 * tests that need the list at rest wait for that as well.
 */
const scrollUp = async (pixels: number) => {
  list().scrollTop -= pixels
  await new Promise((done) => setTimeout(done, 100))
}

test('a chat stays at its newest message when others arrive and when its height changes', async () => {
  const { arrive } = startChat(lines(150))
  await expect.element(message('m149')).toBeVisible()
  expect(fromEnd()).toBe(0)
  await settled()
  // each new message pushes one of the same height out of the newest hundred
  for (const [i, id] of ['one', 'two', 'three', 'four'].entries()) {
    await arrive(line(id, 450 + i * 3))
    await settled()
    // The short timeout matters: after settling, the list must already be at its end, and a longer
    // wait could hide a late correction.
    await expect.element(message(id), { timeout: 100 }).toBeInViewport()
  }
  // Twelve lines make this row taller than the others, so the list's height changes by more than
  // the row that drops out.
  await arrive(line('new', 500, { text: 'a long one\n'.repeat(12) }))
  await expect.element(page.getByText('a long one').last()).toBeVisible()
  await expect.poll(fromEnd).toBe(0)
  // The composer grows with its text and takes height from the list. The end stays in view only if
  // the list scrolls by the difference.
  await key('composer').fill('five\nlines\nto\nwrite\nhere')
  await expect.poll(fromEnd).toBe(0)
})

test('a chat stays at its newest message when a phone is turned', async () => {
  await page.viewport(320, 568)
  startChat(lines(8).map((message) => ({ ...message, text: 'many words '.repeat(12) })))
  await expect.poll(fromEnd).toBe(0)
  await settled()
  // The new width wraps the long texts differently, so the rows change their heights together with
  // the list.
  await page.viewport(740, 360)
  await settled()
  expect(fromEnd()).toBe(0)
  // The size of the page outlasts the test, so it is set back for those that follow.
  await page.viewport(1280, 800)
})

test('a list that is scrolled up keeps its position when messages arrive and when older ones are loaded', async () => {
  const { arrive, home } = startChat(lines(400))
  await expect.element(message('m399')).toBeVisible()
  await scrollUp(1200)
  // Takes the first row that begins more than 200 pixels below the top of the window and follows
  // its position through all the changes.
  const readRow = [...list().querySelectorAll<HTMLElement>('[data-message]')].find(
    (row) => row.getBoundingClientRect().top > 200,
  )
  const id = readRow?.dataset.message ?? ''
  const top = topOf(id) ?? 0
  const moved = () => Math.abs((topOf(id) ?? 0) - top)
  // Tall messages are added below the visible rows. A list that stuck to its end would move by
  // their height.
  for (const [i, arrived] of ['new', 'newer', 'newest'].entries()) {
    await arrive(line(arrived, 1300 + i, { text: 'tall\n'.repeat(9) }))
    await settled()
    expect(moved()).toBeLessThan(1)
  }
  await home.history.showOlder()
  expect(home.history.lines).toHaveLength(206)
  await expect.poll(moved).toBeLessThan(1)
})

test('scrolling up at the moment in which the rows change is not undone', async () => {
  const { home } = startChat(lines(90))
  await expect.element(message('m89')).toBeVisible()
  await settled()
  // Doesn't use scrollUp, whose pause would let the scroll event through. The event is sent later
  // than this assignment, so the list still knows only its old position.
  list().scrollTop -= 600
  // before the browser reports that the list was scrolled
  flushSync(() => {
    // Blocking an author takes rows away, and flushSync renders that at once, before the event.
    home.data.blocked = new Set([ada])
  })
  await settled()
  // The list was scrolled by 600 pixels. The limit leaves some room for the rows that went, while
  // a jump back to the end would give about 0.
  expect(fromEnd()).toBeGreaterThan(500)
})

test('a message that arrives while older ones are being loaded does not move the list', async () => {
  const { arrive, home } = startChat(lines(400))
  await expect.element(message('m399')).toBeVisible()
  await settled()
  await scrollUp(900)
  await settled()
  const top = topOf('m355') ?? 0
  // Not awaited yet, so that the new message arrives while this is still loading.
  const older = home.history.showOlder()
  await arrive(line('new', 1300, { text: 'tall\n'.repeat(9) }))
  await older
  await settled()
  // The older rows go in above m355 and the tall one below it, and neither may move it.
  expect(Math.abs((topOf('m355') ?? 0) - top)).toBeLessThan(2)
})

test('loading older messages keeps the scroll position, and does not jump to the oldest one', async () => {
  const { home } = startChat(lines(800))
  await expect.element(message('m799')).toBeVisible()
  // Leaves the list 300 pixels from its top. That is near enough for it to load older messages by
  // itself, as nothing here calls showOlder.
  await scrollUp(list().scrollTop - 300)
  await settled()
  await expect.poll(() => home.history.lines).toHaveLength(200)
  // The rows added above must have increased scrollTop. If it had stayed near 0, the list would
  // show the oldest message and could go on loading.
  expect(list().scrollTop).toBeGreaterThan(list().clientHeight)
})

test('a late answer with fewer messages removes none from the list', async () => {
  const all = lines(400)
  // Still undefined during the first load, which is therefore answered without delay.
  let late: Promise<void> | undefined
  const { home } = startChat(all, {
    linesUpdate: async ({ limit = all.length }) => {
      // Only requests for the first hundred wait. The one for older messages has a higher limit
      // and overtakes them.
      if (limit === 100) await late
      return { token: '', lines: all.slice(-limit) }
    },
  })
  await expect.element(message('m399')).toBeVisible()
  await scrollUp(1200)
  const { promise, resolve } = Promise.withResolvers<void>()
  late = promise
  // Has to start before showOlder, so that it asks for 100 messages and is answered after the 200
  // are there. Its shorter answer must not replace them.
  const reload = home.data.reload()
  await home.history.showOlder()
  resolve()
  await reload
  expect(home.history.lines).toHaveLength(200)
})

test('a quote jumps to an old message; back at the end, old messages are unloaded', async () => {
  const old = lines(500)
  const answered = old[10]
  if (!answered) throw new Error('no message')
  const reply = { messageId: answered.id, authorId: ada, authorName: 'Ada', text: 'the old one', kind: 'text' as const }
  const { home, arrive } = startChat([...old, line('answer', 1600, { reply })])
  await key('reply-quote').click()
  await expect.element(message('m10')).toBeInViewport()
  // From m10 to m499 there are 490 messages, and the answer makes 491, so everything from the
  // quoted message to the end is loaded.
  expect(home.history.lines.length).toBeGreaterThan(490)
  // The highlight has to disappear by itself.
  await expect.poll(() => home.history.highlight, { timeout: 3000 }).toBeUndefined()
  list().scrollTop = list().scrollHeight
  await expect.element(message('answer')).toBeInViewport()
  // The unloading is checked after an arrival at the end of the list, where the count must fall
  // back to the newest hundred.
  await arrive(line('last', 1601))
  await expect.poll(() => home.history.lines.length).toBe(100)
  await expect.element(message('last')).toBeInViewport()
})

test('a jump to an old message still works after old messages were unloaded', async () => {
  const { home } = startChat(lines(500))
  await expect.element(message('m499')).toBeVisible()
  await home.history.showOlder()
  // Puts the history back to its first page after it had grown, so the jump has to load as far as
  // m10 again.
  home.history.resetPageSize()
  expect(await home.history.jumpTo('m10')).toBe(true)
  await expect.element(message('m10')).toBeInViewport()
})

test('arrow keys go through the messages, Tab through one, Escape back to the composer', async () => {
  const reactions = [{ emoji: '🎉', count: 1, mine: false, personNames: ['Bob'], personIds: ['Bob'] }]
  startChat([...lines(60), line('last', 200, { reactions })])
  await expect.element(message('last')).toBeVisible()
  const focused = () => document.activeElement?.getAttribute('data-message')
  await userEvent.keyboard('{ArrowUp}')
  await expect.poll(focused).toBe('last')
  // The first step leads from 'last' to m59 and the other 39 from there to m20.
  for (let i = 0; i < 40; i++) await userEvent.keyboard('{ArrowUp}')
  await expect.poll(focused).toBe('m20')
  await expect.element(message('m20')).toBeInViewport()
  await userEvent.keyboard('{End}')
  await expect.poll(focused).toBe('last')
  await userEvent.keyboard('{Tab}')
  await expect.element(key('message-author').last()).toHaveFocus()
  await userEvent.keyboard('{Tab}')
  await expect.element(key('reaction-🎉')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(key('composer')).toHaveFocus()
  // Going back from the composer must reach the message itself, not the reaction in it that had
  // the focus before.
  await userEvent.keyboard('{Shift>}{Tab}{Tab}{/Shift}')
  await expect.poll(focused).toBe('last')
  // A letter typed while a message has the focus goes to the composer, and the first one must not
  // get lost on the way.
  await userEvent.keyboard('{Escape}{ArrowUp}h')
  await expect.element(key('composer')).toHaveValue('h')
})

test('a message whose id is no usual one can have the focus: an altered node could otherwise empty the window', async () => {
  // Put unescaped into a selector like the one in topOf, this id would end the attribute early,
  // and querySelector would throw. The focus is therefore read with getAttribute.
  startChat([line('m1'), line('"]', 1)])
  await expect.element(page.getByText('message "]')).toBeVisible()
  await userEvent.keyboard('{ArrowUp}')
  await expect.poll(() => document.activeElement?.getAttribute('data-message')).toBe('"]')
})

test('screen readers read a message with its author and time, and announce new ones', async () => {
  const { arrive } = startChat([line('m1'), line('m2', 1)])
  await expect.element(page.getByRole('article', { name: 'Bob message m2' })).toBeVisible()
  await userEvent.keyboard('{ArrowUp}')
  // The name includes the time once the message has the focus. Before that it is just the author
  // and the text.
  await expect.element(page.getByRole('article', { name: /^Bob Friday, May 1, 2026 .* message m2$/ })).toBeVisible()
  await arrive(line('m3', 2))
  // Checks for presence, not visibility, since the announcement is meant for screen readers.
  await expect.element(page.getByText('Bob message m3')).toBeInTheDocument()
})

test('the first message of an empty channel is announced to screen readers too', async () => {
  const { arrive, home } = startChat([])
  // Without this wait the message could be part of the first load, which isn't an arrival to
  // announce.
  await expect.poll(() => home.history.linesLoaded).toBe(true)
  await arrive(line('m1'))
  await expect.element(page.getByText('Bob message m1')).toBeInTheDocument()
})

test('messages of blocked people are hidden', async () => {
  // The function returns this same array each time, so pushing an id and reloading is enough to
  // block someone.
  const blocked: string[] = []
  const { home } = startChat([line('m1'), line('m2', 1, { authorId: ada })], { blockedIds: () => blocked })
  await expect.element(message('m1')).toBeVisible()
  blocked.push(bob)
  await home.data.reload()
  await expect.element(message('m1')).not.toBeInTheDocument()
  await expect.element(message('m2')).toBeVisible()
})

test('messages that arrive while the list is scrolled up are marked as read when it is back at the end', async () => {
  const { arrive, fake, home } = startChat(lines(150))
  await expect.element(message('m149')).toBeVisible()
  await settled()
  await scrollUp(1200)
  // Opening the chat can already have marked messages as read, so only requests beyond this number
  // count.
  const before = fake.asked('markRead').length
  await arrive(line('new', 500))
  // Nothing counts as seen while the list is scrolled up, even though the chat is open.
  expect(home.sight.channel).toBeUndefined()
  expect(fake.asked('markRead')).toHaveLength(before)
  await key('to-newest').click()
  await expect.element(message('new')).toBeInViewport()
  await expect.element(key('to-newest')).not.toBeInTheDocument()
  await expect.poll(() => fake.asked('markRead').length).toBeGreaterThan(before)
})

// A few messages fit into the list without scrolling, while sixty don't. The newest must count as
// seen in both cases.
test.each([3, 60])('a jump to the newest of %i messages leaves that message in view', async (count) => {
  const { home } = startChat(lines(count))
  await expect.element(message(`m${count - 1}`)).toBeVisible()
  await home.history.jumpTo(`m${count - 1}`)
  await expect.poll(() => home.sight.channel).toBeDefined()
})

/** The parts of messages' texts that the bar of actions covers. */
const coveredText = () => {
  const bar = page.getByRole('toolbar').element().getBoundingClientRect()
  const text = document.createRange()
  // A range gives the boxes of the text's lines. The box of a paragraph can be wider than its text
  // and would report an overlap where there are no words.
  return [...list().querySelectorAll('article p')].flatMap((paragraph) => {
    text.selectNodeContents(paragraph)
    // A box counts if it overlaps the bar in both directions. One pixel at the top and bottom is
    // tolerated.
    return [...text.getClientRects()].filter(
      ({ left, right, top, bottom }) =>
        left < bar.right && right > bar.left && top < bar.bottom - 1 && bottom > bar.top + 1,
    )
  })
}

// Each text is tried in three widths and both directions, so lines also end on the side opposite
// to the one usual for their script.
test.each(['long words in a line ', 'מילים ארוכות בשורה '])('the bar of actions covers no text: %s', async (words) => {
  startChat([line('m1'), line('m2', 1, { text: words.repeat(40) }), line('m3', 2, { text: words.repeat(40) })])
  for (const width of ['1200px', '640px', '380px']) {
    for (const direction of ['ltr', 'rtl']) {
      Object.assign(document.body.style, { width, direction })
      await userEvent.hover(page.getByRole('article').last())
      // Waits for exactly one bar, because coveredText asks for a single toolbar and fails if
      // there are several.
      await expect.poll(() => page.getByRole('toolbar').elements()).toHaveLength(1)
      expect(coveredText()).toEqual([])
    }
  }
  // The styles sit on the body that all tests share, so they must not remain.
  document.body.removeAttribute('style')
})

test('pointing at a message shows its buttons and moves nothing', async () => {
  startChat(lines(40))
  const newest = page.getByRole('article').last()
  await expect.element(newest).toBeVisible()
  const { height } = newest.element().getBoundingClientRect()
  await newest.hover()
  await expect.element(key('bar-react')).toBeVisible()
  // Compared with the height from before the pointer came. The bar must lie over the list without
  // taking up room in the row.
  expect(newest.element().getBoundingClientRect().height).toBe(height)
})
