/*
 * Clicks three answers while the first vote is held back, and expects the last vote to contain
 * them all.
 */
import { expect, test } from 'vitest'
import { line, startChat } from '../../../tests/chat'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

const poll = make(core.PollView, {
  question: 'When?',
  multiple: true,
  options: ['Monday', 'Tuesday', 'Friday'].map((text) => make(core.PollOptionView, { text })),
})

test('several answers that are chosen in a row are all sent, however slow the node is', async () => {
  // Every vote waits for this promise, so all the clicks happen before the node has answered.
  const counted = Promise.withResolvers<void>()
  const { fake } = startChat([line('m1', 0, { poll })], { vote: () => counted.promise })
  for (const option of [0, 1, 2]) await key(`poll-option-${option}`).click()
  // The answer already looks chosen, although no vote is through yet.
  await expect.element(key('poll-option-2')).toHaveAttribute('aria-pressed', 'true')
  counted.resolve()
  // Only the last request counts, as earlier ones may hold fewer answers.
  await expect
    .poll(() => fake.asked('vote').at(-1))
    .toMatchObject({ messageId: 'm1', chosenIndexes: Uint8Array.of(0, 1, 2) })
})
