import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import type { Answers } from '../../core_bridge/fake_core'
import { make } from '../../core_bridge/wire'

const bob = make(core.ProfileView, { id: 'bob', name: 'Bob', address: 'bob::home.example', hasBanner: true })

const openCard = async (fields: Partial<core.ProfileView>, answers: Answers = {}) => {
  startHome({
    members: [make(core.MemberView, { userId: 'bob', name: 'Bob' })],
    answers: {
      profile: { ...bob, ...fields },
      bannerPicture: () => {
        throw new Error('the node is away')
      },
      ...answers,
    },
  })
  await key('member-bob').click()
  const card = key('profile-card')
  await expect.element(card.getByTestId('profile-name')).toBeVisible()
  return card
}

test.each([
  ['none', ['Message', 'Add friend', 'Verify']],
  ['incoming', ['Message', 'Accept', 'Decline', 'Verify']],
  ['outgoing', ['Message', 'Cancel request', 'Verify']],
  ['friend', ['Message', 'Remove friend', 'Verify']],
] as const)('for the relation "%s", a profile card has the buttons that make sense', async (relation, buttons) => {
  const card = await openCard({ relation })
  expect(
    card
      .getByRole('button')
      .elements()
      .map((button) => button.textContent),
  ).toEqual(buttons)
  // a banner that can't be fetched causes no error message
  await expect.element(card.getByRole('alert')).not.toBeInTheDocument()
})

test('moderators can ban a member from the profile card too', async () => {
  startHome({
    members: [make(core.MemberView, { userId: 'bob', name: 'Bob', canBan: true })],
    answers: { profile: { ...bob, hasBanner: false } },
  })
  await key('member-bob').click()
  await key('profile-manage').click()
  await expect.element(page.getByRole('menuitem', { name: 'Ban' })).toBeVisible()
  await expect.element(key('profile-card')).not.toBeInTheDocument()
})

test('a refused action shows an error on the card, which stays usable', async () => {
  const card = await openCard(
    {},
    {
      addFriend: () => {
        throw new Error('too many friends')
      },
    },
  )
  await card.getByTestId('friend-add').click()
  await expect.element(card.getByRole('alert')).toHaveTextContent("That didn't work: Too many friends")
  await expect.element(card.getByTestId('friend-add')).toBeEnabled()
})

test('a profile that could not be loaded can not be overwritten', async () => {
  let isAway = true
  const { fake } = startHome({
    answers: {
      statusOwn: 'online',
      profile: () => {
        if (isAway) throw new Error('the node is away')
        return { ...bob, id: 'ada', about: 'I grow beans' }
      },
      bannerPicture: undefined,
      setProfile: [],
    },
  })
  await key('my-status').click()
  await key('profile').click()
  await expect.element(key('profile-save')).toBeDisabled()
  isAway = false
  await key('try-again').click()
  const about = page.getByRole('textbox', { name: 'About me' })
  await expect.element(about).toHaveValue('I grow beans')
  await about.fill('I grow peas')
  await key('profile-save').click()
  await expect.element(page.getByText('Profile saved.')).toBeVisible()
  // the banner couldn't be fetched, but it is kept
  expect(fake.asked('setProfile')).toEqual([{ about: 'I grow peas', hasBanner: true }])
})
