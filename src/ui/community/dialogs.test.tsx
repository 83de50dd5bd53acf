import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { draw } from '../../../tests/views'
import { RoleView } from '../../core_bridge/core'
import { type Answers, connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { showCreateChannelDialog } from '../channel/create_channel_dialog'
import { confirmDeleteCommunity } from './delete_community_dialog'
import { showInviteDialog } from './invite_dialog'
import { showInvitesDialog } from './invites_dialog'
import { showJoinLinkDialog } from './join_link_dialog'
import { showMoveDialog } from './move_dialog'
import { showNewCommunityDialog } from './new_community_dialog'

const key = (name: string) => page.getByTestId(name)
const field = (name: string) => key(name).getByRole('textbox')

const createChannel = (answers: Answers) => {
  connectFakeCore(answers)
  draw(<main />)
  return showCreateChannelDialog({
    communityId: 'books',
    communityName: 'Books',
    serverAddress: 'https://north.velwyn.example',
    categories: [{ categoryId: 4, name: 'Reading' }],
    roles: ['Hosts', 'Readers'].map((name, i) => make(RoleView, { roleId: i + 1, name })),
  })
}

test('nobody makes a channel without deciding who can read it', async () => {
  const create = vi.fn().mockRejectedValueOnce(new CoreError('the connection is gone')).mockResolvedValueOnce('c7')
  const made = createChannel({ createChannel: (channel) => create(channel) })
  await field('channel-name').fill(' novels ')
  await expect.element(key('channel-create')).toBeDisabled()
  await key('channel-open').click()
  await expect.element(key('channel-create')).toHaveTextContent('Create open channel')
  await key('channel-private').click()
  await expect.element(key('channel-create')).toHaveTextContent('Create encrypted channel')
  await expect.element(key('channel-open').getByRole('radio')).toBeDisabled()
  await key('channel-role-2').click()
  await key('channel-public').click()
  await key('channel-kind-announcement').click()
  await key('channel-category').getByRole('combobox').click()
  await page.getByRole('option', { name: 'Reading' }).click()
  await key('channel-create').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await key('channel-create').click()
  expect(await made).toEqual({
    channelId: 'c7',
    name: 'novels',
    encrypted: false,
    isPrivate: false,
    roleIds: [],
    categoryId: 4,
    kind: 'announcement',
  })
})

test('a person is invited by their whole address, everybody else by a link', async () => {
  const links = ['first', 'second']
  const invitePerson = vi.fn().mockRejectedValueOnce(new CoreError('the invite has expired'))
  const fake = connectFakeCore({
    invitePerson: (person) => invitePerson(person),
    createInvite: () => links.shift() ?? '',
    checkNode: ({ serverAddress }) => {
      if (!serverAddress.includes('.')) throw new CoreError(`not a node address: ${serverAddress}`)
      return `https://${serverAddress}`
    },
  })
  draw(<main />)
  const invited = showInviteDialog('books', 'Books')
  await key('invite-link-create').click()
  await expect.element(key('invite-link')).toHaveTextContent('first')
  await key('invite-link-days').getByRole('combobox').click()
  await page.getByRole('option', { name: '30 days' }).click()
  await expect.element(key('invite-link')).not.toBeInTheDocument()
  await key('invite-link-create').click()
  await expect.element(key('invite-link')).toHaveTextContent('second')
  expect(fake.asked('createInvite')).toEqual([
    { communityId: 'books', validDays: 7 },
    { communityId: 'books', validDays: 30 },
  ])

  for (const [typed, answer] of [
    ['ada', "That's only an account ID."],
    [' :: home.example', 'The account ID is missing'],
    ['ada::home', 'Not a node address: home'],
  ] as const) {
    await field('invite-address').fill(typed)
    await key('invite-person').click()
    await expect.element(page.getByText(answer)).toBeVisible()
  }
  await field('invite-address').fill(' ada :: home.example ')
  await key('invite-person').click()
  await expect.element(page.getByText('The invite has expired')).toBeVisible()
  await key('invite-person').click()
  expect(await invited).toBe(true)
  const person = { communityId: 'books', userId: 'ada', serverAddress: 'https://home.example' }
  expect(invitePerson.mock.calls).toEqual([[person], [person]])
})

test('joining says why it failed and can be tried again', async () => {
  const joinLink = vi.fn().mockRejectedValueOnce(new CoreError('the invite has expired')).mockResolvedValueOnce('books')
  connectFakeCore({ joinLink: ({ joinAddress }) => joinLink(joinAddress) })
  draw(<main />)
  const joined = showJoinLinkDialog()
  await field('join-address').fill(' https://home.example/join#1 ')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('The invite has expired')
  await key('join-link').click()
  expect(await joined).toBe('books')
  expect(joinLink).toHaveBeenCalledWith('https://home.example/join#1')
})

test('a community moves only to a node that answers and is another one', async () => {
  connectFakeCore({
    nodeLatencies: [
      { address: 'https://here.example', latencyMs: 3 },
      { address: 'https://near.example', latencyMs: 12 },
      { address: 'https://gone.example' },
    ],
  })
  draw(<main />)
  const moved = showMoveDialog('Books', 'https://here.example//')
  await expect.element(page.getByLabelText('here.example')).toBeDisabled()
  await expect.element(page.getByLabelText('gone.example')).toBeDisabled()
  await expect.element(key('community-move')).toBeDisabled()
  await page.getByLabelText('near.example').click()
  await key('community-move').click()
  expect(await moved).toBe('https://near.example')
})

test('the small dialogs answer what was typed and chosen, or nothing', async () => {
  const fake = connectFakeCore({ avatar: undefined, createCommunity: 'books' })
  draw(<main />)

  const community = showNewCommunityDialog()
  await field('community-name').fill('  ')
  await userEvent.keyboard('{Enter}')
  await field('community-name').fill(' Books ')
  await userEvent.keyboard('{Enter}')
  expect(await community).toBe('books')
  expect(fake.asked('createCommunity')).toEqual([{ name: 'Books' }])

  const invitation = { id: 7, inviterId: 'ada', inviterName: 'Ada', serverAddress: 'https://north.example:80/' }
  const accepted = showInvitesDialog([
    { ...invitation, kind: 'community' },
    { ...invitation, id: 9, kind: 'direct' },
  ])
  await expect.element(page.getByText('Community on north.example')).toBeVisible()
  await key('invite-9').getByRole('button').click()
  expect(await accepted).toBe(9)

  const dismissed = showNewCommunityDialog()
  await expect.element(key('community-name')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(await dismissed).toBeUndefined()
})

test('a community is deleted only under its exact name', async () => {
  draw(<main />)
  const confirmed = confirmDeleteCommunity({ name: 'Book Club', memberCount: 3 })
  const field = page.getByLabelText('Type Book Club to confirm')
  const button = page.getByTestId('community-delete')
  await field.fill('book club')
  await expect.element(button).toBeDisabled()
  await field.fill(' Book Club ')
  await button.click()
  expect(await confirmed).toBe(true)
})
