/*
 * Opens a direct conversation against a faked core and checks that its verified mark is missing at
 * first, then appears once a profile event makes the header ask again.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { channel, startHome } from '../../../tests/home'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

test('a conversation shows that its person is verified, as soon as any device has marked them', async () => {
  let verification: core.Verification = 'no'
  const withBen = make(core.CommunityView, {
    communityId: 'ben',
    name: 'Ben',
    kind: 'direct',
    userIds: ['ben'],
    channels: [channel('general')],
  })
  const { fake } = startHome({
    communities: [withBen],
    answers: { verifyInfo: () => make(core.VerifyView, { verification }) },
  })
  const mark = page.getByRole('img', { name: 'Verified' })
  // Without this wait, the absence check could pass before the header has asked anything.
  await expect.poll(() => fake.asked('verifyInfo')).toEqual([{ userId: 'ben' }])
  await expect.element(mark).not.toBeInTheDocument()
  // The faked answer reads this variable at each request, so the new value shows only after
  // another one.
  verification = 'verified'
  fake.post('eventStream', 'profile')
  await expect.element(mark).toBeVisible()
})
