/*
 * Draws a poll card on its own, with a fake core that records or refuses the vote. One test
 * follows a click to the indexes that are sent, the other to the error that is shown.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { PollCard } from './poll_card'

const channel = { communityId: 'c', channelId: 'd' }

/**
 * `chosen` holds indexes, not flags. The total is the sum of the votes, and `votes` can't be
 * empty, since `reduce` has no initial value.
 */
const pollOf = (multiple: boolean, votes: readonly number[], chosen: readonly number[]) => ({
  question: 'When?',
  multiple,
  options: votes.map((voteCount, index) => ({ text: `day ${index}`, voteCount, chosen: chosen.includes(index) })),
  voteCount: votes.reduce((sum, count) => sum + count),
})

// `sent` is in the order of the clicks, not sorted: 1 pressed after 0 and 2 gives 0, 2, 1.
test.each([
  { multiple: true, chosen: [0, 2], pressed: 1, sent: [0, 2, 1] },
  { multiple: true, chosen: [0, 2], pressed: 2, sent: [0] },
  { multiple: false, chosen: [1], pressed: 1, sent: [] },
  { multiple: false, chosen: [1], pressed: 2, sent: [2] },
])('a press on $pressed with $chosen chosen votes for $sent', async ({ multiple, chosen, pressed, sent }) => {
  const fake = connectFakeCore({ vote: undefined })
  const onVoted = vi.fn()
  draw(<PollCard {...channel} messageId="m" poll={pollOf(multiple, [1, 1, 6], chosen)} onVoted={onVoted} />)
  const option = page.getByRole('button', { name: `day ${pressed}` })
  // Of 8 votes, 6 are 75%, and 1 is 12.5%, which is rounded to 13%.
  await expect.element(option).toHaveTextContent(pressed === 2 ? '75%' : '13%')
  await option.click()
  // `onVoted` runs after the core has answered, so the vote has been recorded by then.
  await expect.poll(() => onVoted).toHaveBeenCalled()
  expect(fake.asked('vote')).toEqual([{ ...channel, messageId: 'm', chosenIndexes: Uint8Array.from(sent) }])
  await expect.element(option).toHaveFocus()
})

test('a vote that fails shows an error, and can be repeated', async () => {
  connectFakeCore({
    vote: () => {
      throw new CoreError('no such message')
    },
  })
  // With no votes at all, the shares must not be divided by zero.
  draw(<PollCard {...channel} messageId="m" poll={pollOf(false, [0, 0], [])} onVoted={() => {}} />)
  const option = page.getByRole('button', { name: 'day 0' })
  await option.click()
  await expect.element(page.getByText(/^Could not vote: /)).toBeVisible()
  await expect.element(option).toBeEnabled()
})
