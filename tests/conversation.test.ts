/*
 * Lets two people hold one conversation and checks each change in the window of the other person.
 * The messages are reused from step to step: one is answered, another edited, reacted to,
 * continued in a thread and found by search. Bob's window is narrow, so some of his actions take
 * another path than Ada's.
 */
import { expect, test } from 'vitest'
import { TestPeople, type WindowPerson } from './people'

const people = await TestPeople.start()

/**
 * Types into whatever has the focus, so a caller first puts the cursor into the composer or the
 * thread's reply field.
 */
const say = async ({ page }: WindowPerson, text: string) => {
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

/** Opens the menu of a message and chooses an action. */
const act = async (person: WindowPerson, text: string, action: string) => {
  await person.message(text).click({ button: 'right' })
  await person.key(action).click()
}

test('replies, edits, reactions, threads and deletions appear for both people at once', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open({ width: 390, height: 800 })])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Engine'))

  await ada.key('composer').click()
  await say(ada, 'Does the third wheel turn?')
  await bob.message('third wheel').waitFor()
  await bob.key('composer').click()
  // There is no Enter here, so the message stays a draft while Ada sees that Bob is typing. The
  // later `oes` completes it to "It does".
  await bob.page.keyboard.type('It d')
  await ada.page.getByText('Bob is typing').waitFor()
  await say(bob, 'oes')

  await ada.message('It does').waitFor()
  await ada.page.keyboard.press('ArrowUp')
  // the first Tab leads to the author's name
  await ada.page.keyboard.press('Tab')
  await ada.page.keyboard.press('Tab')
  // Polled, because the focus may reach the button a moment after the key press.
  await expect.poll(() => ada.key('bar-react').evaluate((button) => button === document.activeElement)).toBe(true)

  await act(ada, 'It does', 'reply')
  await ada.page.keyboard.type('Thank you @b')
  await ada.key('mention-list').waitFor()
  await ada.page.keyboard.press('Enter')
  await ada.page.keyboard.press('Enter')
  await bob.message('Thank you @Bob').getByText('It does').waitFor()

  await act(ada, 'Does the third', 'edit')
  await ada.page.getByRole('dialog').getByRole('textbox').first().fill('Does the fourth wheel turn?')
  await ada.key('edit-save').click()
  // From here on the message is found by "fourth wheel", as its old text is gone.
  await bob.message('fourth wheel').getByText('(edited)').waitFor()

  // in a narrow window, the reactions are in the message's menu
  await bob.message('fourth wheel').click({ button: 'right' })
  await bob.page.getByRole('button', { name: '🎉' }).click()
  await ada.key('reaction-🎉').waitFor()

  await act(ada, 'fourth wheel', 'thread')
  await ada.key('thread-reply').click()
  await say(ada, 'More about it here')
  await bob.key('replies').click()
  await bob.key('thread-panel').getByText('More about it here').waitFor()
  await say(bob, 'I see')
  await ada.key('thread-panel').getByText('I see').waitFor()
  await bob.key('thread-close').click()

  await act(ada, 'Thank you', 'delete')
  await ada.key('confirm-yes').click()
  await bob.page.getByText('Message deleted').waitFor()

  await bob.key('search').click()
  await bob.field('search-query').fill('fourth')
  await bob.key('search-hit').click()
  // Opening the hit closes the search, which may take a moment.
  await expect.poll(() => bob.key('search-query').count()).toBe(0)
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
