/*
 * Checks which actions a message offers, and what some of them do in a running chat. The table
 * calls messageActions directly with hand-made contexts and never runs an action. The other tests
 * start a chat, use it by pointer or keyboard, and then look at the page or at the requests that
 * `fake` has recorded.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ada, bob, line, startChat } from '../../../tests/chat'
import { key } from '../../../tests/views'
import { CoreError } from '../../core_bridge/native_core'
import { messageActions } from './message_actions'
import type { MessageContext } from './message_context'

const chat: MessageContext = {
  communityId: 'engine',
  channelId: 'general',
  me: ada,
  canReact: true,
  refresh: () => {},
  reply: () => {},
  openThread: () => {},
}
/**
 * The explicit `undefined` overrides the functions spread from `chat`. messageActions leaves out
 * an action whose function is missing, which is how a thread loses 'reply' and 'thread'.
 */
const thread = { ...chat, reply: undefined, openThread: undefined }

// The keys are joined into one string, so the order is checked along with the selection. For the
// pinned message 'unpin' must stand where the deleted one has 'pin', between the thread and the
// copy actions.
test.each([
  ['somebody else’s', line('m'), chat, 'react reply thread copy'],
  ['one’s own', line('m', 0, { canEdit: true, canDelete: true }), chat, 'react reply thread edit copy delete'],
  ['pinned', line('m', 0, { canPin: true, pinned: true }), chat, 'react reply thread unpin copy'],
  ['deleted', line('m', 0, { withdrawn: true, text: '', canPin: true }), chat, 'thread pin'],
  ['in a thread', line('m'), thread, 'react copy'],
  ['where one may not react', line('m'), { ...thread, canReact: false }, 'copy'],
  ['where one may not write', line('m'), { ...chat, reply: undefined }, 'react copy'],
  [
    'answered where one may not write',
    line('m', 0, { replyCount: 1 }),
    { ...chat, reply: undefined },
    'react thread copy',
  ],
])('what can be done with a message that is %s', (_case, message, context, keys) => {
  const actions = messageActions(message, context, () => ({ x: 0, y: 0 }))
  expect(actions.map(({ key }) => key).join(' ')).toBe(keys)
})

test('reactions are added and removed from the menu; a refusal shows an error', async () => {
  const mine = [{ emoji: '👍', count: 1, mine: true, personNames: ['Ada'], personIds: ['Ada'] }]
  // Read on each request, so setting it later makes only the third reaction fail.
  let refuse = false
  const { fake } = startChat([line('m1', 0, { reactions: mine })], {
    react: () => {
      if (refuse) throw new CoreError("you're reacting too fast")
    },
  })
  const react = async (emoji: string) => {
    await page.getByText('message m1').click({ button: 'right' })
    await key('react').click()
    // The emoji may already be on a button under the message, so the last match is taken.
    await page.getByRole('button', { name: emoji }).last().click()
  }
  // The message starts with the person's own 👍, so choosing it again takes it back, while 🎉 is new
  // and is added.
  await react('👍')
  await react('🎉')
  await expect
    .poll(() => fake.asked('react'))
    .toMatchObject([
      { messageId: 'm1', emoji: '👍', added: false },
      { messageId: 'm1', emoji: '🎉', added: true },
    ])
  refuse = true
  await react('😂')
  await expect.element(page.getByText("Couldn't react")).toBeVisible()
})

test('a reaction is shown at once; of several changes only the last one is sent after the first', async () => {
  // Stays unresolved during the clicks below, which keeps the first request unanswered while the
  // person changes their mind.
  const answered = Promise.withResolvers<undefined>()
  const others = [{ emoji: '👍', count: 1, mine: false, personNames: ['Bob'], personIds: [bob] }]
  const { fake } = startChat([line('m1', 0, { reactions: others })], { react: () => answered.promise })
  const chip = key('reaction-👍')
  await chip.click()
  await expect.element(chip).toHaveTextContent('👍2')
  await expect.element(chip).toHaveAttribute('aria-pressed', 'true')
  // The first click switched the reaction on, and these three end with it off. Each state must
  // show although the core hasn't answered yet.
  for (const pressed of ['false', 'true', 'false']) {
    await chip.click()
    await expect.element(chip).toHaveAttribute('aria-pressed', pressed)
  }
  answered.resolve(undefined)
  // Four clicks lead to two requests: the first one, and the final state once that is answered.
  // The arrays must have the same length, so a request for a state in between would fail the test.
  await expect.poll(() => fake.asked('react')).toMatchObject([{ added: true }, { added: false }])
})

test('the keyboard opens the menu of a message', async () => {
  startChat([line('m1', 0, { text: `hello <@${bob}>`, mentions: [{ userId: bob, name: 'Bob' }] })])
  await expect.element(page.getByRole('article')).toBeVisible()
  // ArrowUp moves the focus from the composer to the message. Shift+F10 is the usual key for a
  // context menu.
  await userEvent.keyboard('{ArrowUp}{Shift>}{F10}{/Shift}')
  await expect.element(page.getByRole('menuitem', { name: 'Reply', exact: true })).toBeVisible()
  // One step down must reach the reply, which follows the reaction in messageActions. A new action
  // between them would break this.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(page.getByText('Replying to Bob')).toBeVisible()
  await expect.element(key('composer')).toHaveFocus()
})
