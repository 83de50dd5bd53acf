import { expect, test } from 'vitest'
import { TestPeople } from './people'

const people = await TestPeople.start()

test('two people talk in a forum, and one is interested in the event that the other plans', async () => {
  const ada = people.person('Ada')
  const bob = people.person('Bob')
  await Promise.all([ada.open(), bob.open({ width: 390, height: 800, theme: 'light' })])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  await bob.join(await ada.createCommunity('Gardeners'))

  await ada.key('new-channel').click()
  await ada.field('channel-name').fill('ideas')
  await ada.key('channel-kind-forum').click()
  await ada.key('channel-encrypted').click()
  await ada.key('channel-create').click()
  await ada.key('forum-new-post').click()
  await ada.field('post-title').fill('Which roses climb?')
  await ada.field('post-text').fill('@Bob knows')
  await ada.key('post-create').click()

  await bob.key('fold-channels').click()
  await bob.channel('ideas').click()
  await bob.key('forum').getByText('Which roses climb?').click()
  await bob.field('thread-reply').or(bob.key('thread-reply')).first().fill('All of them')
  await bob.page.keyboard.press('Enter')
  await ada.key('forum').getByText('1 reply').click()
  await ada.key('thread-panel').getByText('All of them').waitFor()
  await ada.key('thread-panel').getByRole('heading', { name: 'Which roses climb?' }).waitFor()

  await ada.key('community-menu').click()
  await ada.key('events').click()
  await ada.key('event-new').click()
  await ada.field('event-title').fill('Digging')
  await ada.field('event-place').fill('Garden')
  await ada.key('event-save').click()
  await bob.key('thread-close').click()
  await bob.key('fold-channels').click()
  // it starts within an hour, so the channel list shows it
  await bob.page.getByText('Digging').click()
  await bob.page.getByRole('button', { name: 'Interested' }).click()
  await ada.page.getByText('1 interested').waitFor()
  expect([...ada.faults, ...bob.faults]).toEqual([])
})
