/*
 * Drives the chat in a browser, mostly by keyboard, and checks what the composer shows and what it
 * asks of a fake core. Each test starts its own chat with `startChat`, whose second argument
 * replaces the answers of single core functions. Where timing matters, an answer is a promise that
 * the test resolves later, so that it can act in between. Sent messages are read from the recorded
 * `queueMessage` requests, and stored drafts from `settings`. Checks that depend on drawing or on
 * answers are awaited and retried, while a plain `expect` looks once.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ada, bob, line, lines, startChat } from '../../../tests/chat'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { messagePerson } from '../people/start_conversation'

const composer = () => key('composer')

/** Answers of a core that queues all messages and sends them. */
const sending = () => {
  // Starts anew with each call of `sending`, so a test gets the ids "q1", "q2" and so on, without
  // repeats.
  let count = 0
  return { queueMessage: () => `q${++count}`, sendQueued: undefined }
}

test('each channel keeps its own text, reply and mentions; Enter sends to the channel that is open', async () => {
  const { home, fake } = startChat(lines(3), sending())
  await composer().fill('for general @b')
  await userEvent.keyboard('{Enter}see')
  home.composer.reply(line('m1'))
  await home.place.openChannel('cards')
  // The text and the reply belong to general, so neither may show up in cards.
  await expect.element(composer()).toHaveValue('')
  await expect.element(page.getByText('Replying to Bob')).not.toBeInTheDocument()
  await userEvent.keyboard('for cards{Enter}')
  await home.place.openChannel('general')
  await expect.element(composer()).toHaveValue('for general @Bob see')
  // Completes "see" to "seeds". No suggestions are open now, so this Enter sends.
  await userEvent.keyboard('ds{Enter}')
  await expect.poll(() => fake.asked('queueMessage')).toHaveLength(2)
  // Cards comes first because it was sent first. The mention still has Bob's id, although the
  // channel was changed between choosing him and sending.
  expect(fake.asked('queueMessage')).toMatchObject([
    { channelId: 'cards', text: 'for cards' },
    { channelId: 'general', text: `for general <@${bob}> seeds`, replyMessageId: 'm1' },
  ])
})

test('text that is typed while a conversation is being opened is not sent to the channel that is still open', async () => {
  // Stays unresolved while the test types, which keeps the conversation in the state of being
  // opened.
  const conversation = Promise.withResolvers<core.ConversationView>()
  const { home, fake } = startChat(lines(1), { messagePeer: () => conversation.promise })
  await expect.element(composer()).toHaveFocus()
  // Awaited only after the typing: awaiting it here would wait for an answer that comes further
  // down.
  const opened = messagePerson(home, bob)
  await userEvent.keyboard('secret{Enter}')
  conversation.resolve(make(core.ConversationView, { conversationId: 'bob' }))
  await opened
  // Checked after the opening has finished, so that a message sent late would be noticed too.
  expect(fake.asked('queueMessage')).toEqual([])
})

test('Escape cancels the reply, then closes the thread; the text stays', async () => {
  const { home } = startChat([line('m1')], { threadLines: { token: '1', lines: [line('m1')] } })
  await composer().fill('hello')
  home.place.openThread('m1')
  await expect.element(key('thread-reply')).toHaveFocus()
  // The reply is set in the main composer while the focus is in the thread. The first Escape must
  // still cancel the reply and leave the thread open.
  home.composer.reply(line('m1'))
  await expect.element(page.getByText('Replying to Bob')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByText('Replying to Bob')).not.toBeInTheDocument()
  await expect.element(key('thread-panel')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(key('thread-panel')).not.toBeInTheDocument()
  await expect.element(composer()).toHaveValue('hello')
})

test('a stored draft is put before text that is typed already, and deleted once the core has the message', async () => {
  const queued = Promise.withResolvers<string>()
  const loaded = Promise.withResolvers<string>()
  const { home, settings } = startChat(lines(3), {
    // Cards waits for `loaded`, each other draft is "from before", and other settings are empty.
    // The draft of a thread therefore gets "from before" as well.
    getSetting: ({ key }) =>
      key === 'draft:engine:cards' ? loaded.promise : key.startsWith('draft') ? 'from before' : '',
    queueMessage: () => queued.promise,
    sendQueued: undefined,
  })
  await expect.element(composer()).toHaveValue('from before')
  await userEvent.keyboard('!')
  await expect.poll(() => settings.get('draft:engine:general')).toBe('from before!')
  await userEvent.keyboard('{Enter}')
  // The core hasn't confirmed the message yet. If the draft were deleted now, the text would be
  // lost should the application end before the answer.
  expect(settings.get('draft:engine:general')).toBe('from before!')
  queued.resolve('q1')
  await expect.poll(() => settings.get('draft:engine:general')).toBe('')
  await home.place.openChannel('cards')
  // The typing has to wait until cards is open, or it would go into the text of general.
  await expect.element(page.getByText('Message #cards (encrypted)')).toBeVisible()
  await userEvent.keyboard('typed')
  // The stored draft arrives after "typed" is in the field. It is put before that text on a line
  // of its own and replaces nothing.
  loaded.resolve('late')
  await new Promise((done) => setTimeout(done, 50))
  await expect.element(composer()).toHaveValue('late\ntyped')
  const reply = home.composer.threadDraft({ communityId: 'engine', channelId: 'general' }, 'm1')
  await expect.poll(() => reply.text).toBe('from before')
})

test('a message is formatted while it is being sent; one that fails says why and can be sent again', async () => {
  let online = false
  // Plays the core's outbox: `queueMessage` adds to it, `sendQueued` empties it and `outbox`
  // returns it.
  const queued: core.QueuedView[] = []
  const { arrive, fake } = startChat([line('m1', 0, { authorId: ada })], {
    queueMessage: ({ text }) => {
      // Thrown before the push, so a refused message never gets into the outbox. Its failure is
      // known only to the interface.
      if (text === 'much too long') throw new CoreError('message too long (at most 4000 characters)')
      queued.push(
        make(core.QueuedView, { localId: 'q1', communityId: 'engine', channelId: 'general', text, error: '' }),
      )
      return 'q1'
    },
    sendQueued: async () => {
      // Leaves the queue as it is, which is why the message can be sent again later.
      if (!online) throw new CoreError('the connection is gone')
      // Emptied before the line arrives, so that the core doesn't report the message as sent and
      // unsent at once.
      queued.length = 0
      await arrive(line('q1', 1, { authorId: ada, text: 'hello **there**' }))
    },
    outbox: () => queued,
    discardQueued: undefined,
  })
  await expect.element(composer()).toBeVisible()
  await userEvent.keyboard('hello **there**{Enter}')
  await expect.element(page.getByText('there', { exact: true })).toHaveStyle({ fontWeight: '700' })
  await expect.element(page.getByText('Not sent yet')).toBeVisible()
  await userEvent.keyboard('much too long{Enter}')
  await expect.element(page.getByText('Not sent: Message too long')).toBeVisible()
  // Takes the refused message out of the chat and puts its text back into the field.
  await key('mend').click()
  await expect.element(page.getByText('Not sent: Message too long')).not.toBeInTheDocument()
  await expect.element(composer()).toHaveValue('much too long')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Not sent: Message too long')).toBeVisible()
  // Both messages are unsent at this point, and the refused one is the last.
  await key('discard').last().click()
  await expect.element(page.getByText('much too long')).not.toBeInTheDocument()
  online = true
  await key('resend').click()
  await expect.element(key('not-sent')).not.toBeInTheDocument()
  // The line that arrived takes the place of the unsent message and isn't shown beside it.
  await expect.element(page.getByText('there', { exact: true })).toHaveLength(1)
  // One request for "hello" and two for the long text. Sending "hello" again uses the queued
  // message and doesn't queue another.
  expect(fake.asked('queueMessage')).toHaveLength(3)
})

test('new messages are fetched while a large file is still being sent', async () => {
  let messages = lines(1)
  const { fake } = startChat(messages, {
    // Never settles, like a file whose sending takes very long. Anything that waited for it would
    // hang.
    flushOutbox: () => new Promise(() => {}),
    // The token is the number of messages, so it changes from "1" to "2" when the second one is
    // added.
    linesUpdate: () => ({ token: String(messages.length), lines: messages }),
  })
  await expect.element(page.getByText('message m0')).toBeVisible()
  messages = lines(2)
  fake.post('eventStream', 'engine')
  await expect.element(key('chat-list').getByText('message m1')).toBeVisible()
})

test('messages that were unsent before a restart are shown in their channel until they are sent', async () => {
  // `queuedAt` is in local time and months count from 0, so the 3 is April, and 17:05 is shown as
  // 5:05.
  const waiting = make(core.QueuedView, {
    localId: 'q9',
    communityId: 'engine',
    channelId: 'general',
    text: `for <@${bob}>`,
    replyAuthorName: 'Bob',
    error: '',
    queuedAt: new Date(2026, 3, 30, 17, 5).getTime(),
  })
  let queued = [waiting]
  // A function, so that each request sees the current value of `queued`, also after it is replaced
  // below.
  const { home } = startChat(lines(3), { outbox: () => queued })
  await expect.element(page.getByText('for @Bob')).toBeVisible()
  await expect.element(page.getByText('Not sent yet')).toBeVisible()
  await expect.element(page.getByText('April 30, 2026 at 5:05')).toBeInTheDocument()
  queued = []
  await home.outbox.refresh()
  await expect.element(page.getByText('for @Bob')).not.toBeInTheDocument()
})

test('@everyone asks for confirmation; opening another channel instead sends nothing', async () => {
  const { home, fake } = startChat(lines(3), sending())
  await composer().fill('@everyone hello')
  await userEvent.keyboard('{Enter}')
  await key('dialog-cancel').click()
  await expect.element(composer()).toHaveValue('@everyone hello')
  // Not awaited yet, because `send` waits for the confirmation, and the channel has to change
  // during that time.
  const sent = home.composer.send()
  await home.place.openChannel('cards')
  // Leaving the channel must settle the question as well, otherwise this would never continue.
  await sent
  await home.place.openChannel('general')
  expect(fake.asked('queueMessage')).toEqual([])
  // Sends without typing again: general has kept its text through the cancelled attempts.
  home.composer.send()
  await key('confirm-yes').click()
  await expect.poll(() => fake.asked('queueMessage')).toHaveLength(1)
  expect(fake.asked('queueMessage')).toMatchObject([{ channelId: 'general', text: '<@everyone> hello' }])
})

test('text typed while nothing has the focus goes to the composer; a full name in it becomes a mention', async () => {
  const { fake } = startChat(lines(3), sending())
  await expect.element(composer()).toHaveFocus()
  // The composer has the focus from the start. Without it, the keys reach the page and have to be
  // led to the field.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  // Bob isn't picked from the suggestions here, so the mention comes from `namedMembers`, which
  // finds names written in full.
  await userEvent.keyboard('hello @Bob how are you{Enter}')
  await expect.poll(() => fake.asked('queueMessage')).toMatchObject([{ text: `hello <@${bob}> how are you` }])
})

test("a bot's commands are suggested only in its channels; a complete command is sent as typed", async () => {
  const commands = ['remind', 'rank', 'roll'].map((name) => make(core.CommandView, { name, botName: 'Helper' }))
  // Held back until "/R" is typed, to show that the suggestions appear when the commands are
  // loaded later.
  const answer = Promise.withResolvers<typeof commands>()
  const { home, fake } = startChat(lines(3), {
    ...sending(),
    botCommands: ({ channelId }) => (channelId === 'general' ? answer.promise : []),
  })
  await composer().fill('/R')
  answer.resolve(commands)
  await expect.element(page.getByRole('option')).toHaveLength(3)
  // No command is selected at first (-1), so the arrow up goes to the last of the three, index 2,
  // which is "roll". Enter then inserts it.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  await expect.element(composer()).toHaveValue('/roll ')
  await composer().fill('/rank')
  // Nothing is selected after typing, so Enter sends the command although "rank" is among the
  // suggestions.
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => fake.asked('queueMessage')).toMatchObject([{ text: '/rank' }])
  await home.place.openChannel('cards')
  await composer().fill('/r')
  await expect.element(page.getByRole('option')).not.toBeInTheDocument()
})

test('a text that is too long is neither cut nor sent', async () => {
  const { fake } = startChat(lines(3), { ...sending(), maxMessageLength: 40 })
  // Nine times "word " is 45 characters, and 44 without the last space. With a limit of 40 that is
  // 4 too many.
  const long = 'word '.repeat(9).trim()
  await composer().fill(long)
  await userEvent.keyboard('{Enter}')
  await expect.element(key('too-long')).toHaveTextContent('The text is 4 characters too long')
  await expect.element(composer()).toHaveValue(long)
  // Removes the last "word", which leaves 40 characters including a space at the end. That is
  // within the limit, so Enter sends, and the sent text is trimmed to 39.
  await userEvent.keyboard('{Backspace}{Backspace}{Backspace}{Backspace}{Enter}')
  await expect.poll(() => fake.asked('queueMessage')).toMatchObject([{ text: long.slice(0, -4).trim() }])
})

test('a message that gets no answer soon says that it is not sent yet', async () => {
  const queued: core.QueuedView[] = []
  startChat(lines(3), {
    queueMessage: ({ communityId, channelId, text }) => {
      queued.push(make(core.QueuedView, { localId: 'q1', communityId, channelId, text, error: '' }))
      return 'q1'
    },
    // Neither succeeds nor fails, so the notice can't depend on an error from the core.
    sendQueued: () => new Promise(() => {}),
    outbox: () => queued,
  })
  await composer().fill('anybody?')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Not sent yet')).toBeVisible()
})

test('the field says who can read what is written there, a bot at the node too', async () => {
  // "bots" is encrypted and still readable by the server. It has to be described like "open",
  // since `serverCanRead` outweighs `encrypted`.
  const readers = { sealed: { encrypted: true }, bots: { encrypted: true, serverCanRead: true }, open: {} }
  const channels = Object.entries(readers).map(([name, fields]) =>
    make(core.ChannelView, { channelId: name, name, canView: true, canSend: true, hasKeys: true, ...fields }),
  )
  const community = make(core.CommunityView, { communityId: 'engine', kind: 'community', channels })
  const { home } = startChat([], { communitiesUpdate: { token: '1', communities: [community] } })
  await expect.element(page.getByText('Message #sealed (encrypted)')).toBeVisible()
  for (const name of ['bots', 'open']) {
    await home.place.openChannel(name)
    await expect.element(page.getByText(`Message #${name} (open, the node can read it)`)).toBeVisible()
  }
  // The loop ended in "open", so the channel whose details are checked has to be opened again.
  await home.place.openChannel('bots')
  await key('channel-info').click()
  const info = key('channel-info-panel')
  await expect.element(info).toHaveTextContent('The server can read this channel')
  await expect.element(info).not.toHaveTextContent('End-to-end encrypted')
})

test('opening another channel asks before it discards a half-written poll', async () => {
  const { home } = startChat(lines(3))
  await key('composer-attach').click()
  await key('attach-poll').click()
  const question = page.getByLabelText('Question')
  await question.fill('When?')
  // Waits for the answer in the dialog, so it can be awaited only after Cancel is clicked.
  const leaving = home.place.openChannel('cards')
  await page.getByRole('dialog', { name: 'Leave without saving?' }).getByText('Cancel').click()
  await leaving
  await expect.element(question).toHaveValue('When?')
  // Cancel has to keep both the poll and the channel: the question is still filled in, and general
  // is still open.
  expect(home.place.channel).toMatchObject({ channelId: 'general' })
  home.place.openChannel('cards')
  await key('confirm-yes').click()
  await expect.element(question).not.toBeInTheDocument()
  await expect.poll(() => home.place.channel).toMatchObject({ channelId: 'cards' })
})

test.each([
  ['one’s own', true, () => page.getByRole('dialog')],
  ['somebody else’s', false, () => page.getByRole('article').last()],
])('the arrow up in an empty field leads to the newest message; if it is %s: %s', async (_whose, mine, goal) => {
  // `mine` also decides `canEdit`. One's own message opens in a dialog, while somebody else's only
  // gets the focus in the list.
  startChat([line('m1', 0, { mine, canEdit: mine })], { maxMessageLength: 4000 })
  await expect.element(page.getByRole('article')).toBeVisible()
  // The key would miss the field if it was pressed before the composer has the focus.
  await expect.element(composer()).toHaveFocus()
  await userEvent.keyboard('{ArrowUp}')
  // `contains` is also true for the element itself, so the focus may be on the goal or on
  // something inside it. The poll repeats until the goal exists.
  await expect.poll(() => goal().element().contains(document.activeElement)).toBe(true)
})
