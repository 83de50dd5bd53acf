/*
 * Opens the friends page on a fake core and checks its tabs, the answers to requests and the field
 * for addresses. The fake's `friends` answer supplies the people, and the other answers decide
 * whether an action succeeds, fails or never ends. Expectations that wait for an element come
 * before those that read the page at once, because the latter don't retry.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { startHome } from '../../../tests/home'
import { key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'

/**
 * The id equals the name, so rows can be found by keys such as 'friend-Ann' and calls are expected
 * with ids such as 'Bob'.
 */
const person = (name: string, relation: core.Relation) => make(core.FriendView, { id: name, name, relation })

test('badges show open requests, which are listed first; an address that fails stays in the field', async () => {
  const { fake } = startHome({
    answers: {
      friends: [person('Ann', 'outgoing'), person('Bob', 'incoming'), person('Cleo', 'friend')],
      addFriend: ({ address }) => {
        if (address !== 'dora::home.example') throw new Error('There is no such account on that node.')
      },
      acceptFriend: undefined,
    },
  })
  // Only Bob's incoming request counts. Ann's was sent by the person, who can do nothing but wait.
  await expect.element(key('dm-badge')).toHaveTextContent('1')
  await key('direct-home').click()
  await key('friends-entry').click()
  await expect.element(page.getByRole('button', { name: 'Pending (1)', pressed: true })).toBeVisible()
  await expect.element(key('friend-Ann')).toBeVisible()
  const names = key('friends-page').getByText(/^(Ann|Bob|Cleo)$/)
  // The core names Ann first, but requests from others go before sent ones. Cleo is a friend
  // already and doesn't belong on this tab.
  expect(names.elements().map((name) => name.textContent)).toEqual(['Bob', 'Ann'])
  await key('friend-accept').click()
  expect(fake.asked('acceptFriend')).toEqual([{ userId: 'Bob' }])

  const field = page.getByRole('textbox', { name: 'Add a friend' })
  await userEvent.type(field, 'dora{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('There is no such account')
  // Typed behind the 'dora' that the failed attempt has left in the field, which gives the one
  // address that the fake accepts. Had the field been emptied, this request would fail as well.
  await userEvent.type(field, '::home.example{Enter}')
  await expect.element(page.getByText('Friend request sent.')).toBeVisible()
  await expect.element(field).toHaveValue('')
  await key('friends-online').click()
  // Cleo is a friend but not online, so the text differs from the one for people without friends.
  await expect.element(page.getByText('None of your friends is online right now.')).toBeVisible()
})

test('while a node is slow, further requests can be answered and addresses typed', async () => {
  const { fake } = startHome({
    answers: {
      friends: [person('Bob', 'incoming'), person('Cleo', 'incoming')],
      // Never settles, so the first answer is still under way when the second button is clicked.
      acceptFriend: () => new Promise(() => {}),
      addFriend: undefined,
    },
  })
  await expect.element(key('dm-badge')).toHaveTextContent('2')
  await key('direct-home').click()
  await key('friends-entry').click()
  await key('friend-accept').first().click()
  // Belongs to Cleo. Bob's running action must not block her row, because actions are tracked for
  // each person.
  await key('friend-accept').last().click()
  expect(fake.asked('acceptFriend')).toEqual([{ userId: 'Bob' }, { userId: 'Cleo' }])
  const field = page.getByRole('textbox', { name: 'Add a friend' })
  // Enter sends the address, then Control+A selects it and 'eve' replaces it. When the request
  // succeeds, the field is only emptied if it still has the address that was sent, so 'eve' has to
  // survive.
  await userEvent.type(field, 'dora::home.example{Enter}{Control>}a{/Control}eve')
  await expect.element(page.getByText('Friend request sent.')).toBeVisible()
  await expect.element(field).toHaveValue('eve')
})

test('blocked people have their own list, where they can be unblocked', async () => {
  let people = [person('Ann', 'friend'), person('Bob', 'blocked')]
  startHome({
    answers: {
      // A function, so that the refresh after unblocking gets the shortened list.
      friends: () => people,
      setBlocked: ({ userId }) => {
        people = people.filter(({ id }) => id !== userId)
      },
    },
  })
  await key('direct-home').click()
  await key('friends-entry').click()
  await key('friends-all').click()
  await expect.element(key('friend-Ann')).toBeVisible()
  // Read at once without waiting, which is sound because Ann's row is already visible and the list
  // has therefore been rendered.
  expect(key('friend-Bob').elements()).toEqual([])
  await key('friends-blocked').click()
  await key('friend-unblock').click()
  await expect.element(page.getByText('Bob is no longer blocked.')).toBeVisible()
  // The tab for blocked people stays while it is open, even though its last entry has gone.
  await expect.element(page.getByText("You haven't blocked anybody.")).toBeVisible()
})
