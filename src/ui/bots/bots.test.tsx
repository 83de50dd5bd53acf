import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { draw, field, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { type Answers, connectFakeCore } from '../../core_bridge/fake_core'
import { CoreError } from '../../core_bridge/native_core'
import { make } from '../../core_bridge/wire'
import { BotButtons } from './bot_buttons'
import { BotTag } from './bot_tag'
import { showBotsDialog } from './bots_dialog'
import { isEventsAddress } from './events_address_dialog'

const channels = [
  make(core.ChannelView, { channelId: 'open', name: 'general', canSend: true }),
  make(core.ChannelView, { channelId: 'sealed', name: 'secret', encrypted: true }),
  make(core.ChannelView, { channelId: 'voice', name: 'lounge', isVoice: true }),
]

const open = (bots: readonly Partial<core.BotView>[], answers: Answers = {}, isOwner = true) => {
  const fake = connectFakeCore({ bots: bots.map((bot) => make(core.BotView, bot)), apiBotsAvailable: true, ...answers })
  draw(<main />)
  showBotsDialog(make(core.CommunityView, { communityId: 'c', name: 'Books', isOwner, channels }))
  return fake
}

const entriesOf = async (botId: string) => {
  await key(`bot-${botId}`).getByTestId('bot-menu').click()
  const menu = page.getByRole('menu').element()
  return Array.from(menu.querySelectorAll('[data-key]'), (entry) => entry.getAttribute('data-key'))
}

test('the list shows the state of every kind of bot', async () => {
  open([
    { id: 'on', kind: 'node', running: true, connected: true, readableChannels: ['secret'] },
    { id: 'off', kind: 'node' },
    { id: 'paused', kind: 'node', running: true, error: 'That channel no longer exists.' },
    { id: 'hook', kind: 'webhook', webhookChannel: 'general' },
    { id: 'over', kind: 'webhook', webhookChannel: 'general', error: 'That channel no longer exists.' },
    { id: 'api', kind: 'api', connected: true, apiEvents: 'https://example.org', dmsAllowed: true },
    { id: 'broken', kind: 'api', connected: true, apiError: 'unknown channel' },
  ])
  const says = {
    on: 'On the server · running · reads secret',
    off: 'On the server · off',
    paused: 'Paused: That channel no longer exists.',
    hook: 'Webhook into #general',
    over: 'Paused: That channel no longer exists.',
    api: 'API bot · events go to https://example.org · takes direct messages',
    broken: 'API bot · delivery failed: Unknown channel',
  }
  for (const [id, status] of Object.entries(says)) {
    await expect.element(key(`bot-${id}`)).toHaveTextContent(status)
  }
})

test.each([
  ['sees the hint about encrypted channels while a bot can read none', [], 1],
  ['doesn’t see it once the bot can read one', ['secret'], 0],
] as const)('the owner %s', async (_what, readableChannels, times) => {
  open([{ id: 'on', kind: 'node', readableChannels }])
  await expect.element(key('bot-on')).toBeVisible()
  expect(page.getByText('Bots on the server read open channels.').elements()).toHaveLength(times)
})

test.each([
  ['external', true, ['remove']],
  ['webhook', true, ['reset', 'remove']],
  ['node', true, ['edit', 'access', 'remove']],
  ['node', false, ['edit', 'remove']],
  ['api', false, ['api-events-b', 'api-token-b', 'api-dms-b', 'remove']],
] as const)('the menu of a bot has the actions for its kind: %s, owner: %s', async (kind, isOwner, entries) => {
  open([{ id: 'b', kind }], {}, isOwner)
  expect(await entriesOf('b')).toEqual(entries)
})

test('a webhook can only be added to an open text channel, and its address is shown once', async () => {
  const fake = open([], {
    createWebhook: make(core.WebhookView, { url: 'https://books.example/hooks/1/2' }),
  })
  await expect.element(page.getByText('No bots yet.')).toBeVisible()
  await key('bot-add').click()
  await key('bot-add-webhook').click()
  await field('webhook-name').fill('  ')
  await key('webhook-channel').getByRole('combobox').click()
  expect(
    page
      .getByRole('option')
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['#general'])
  await page.getByRole('option').click()
  await expect.element(key('webhook-add')).toBeDisabled()
  await field('webhook-name').fill(' Builds ')
  await key('webhook-add').click()
  await expect.element(key('webhook-url')).toHaveTextContent('https://books.example/hooks/1/2')
  expect(fake.asked('createWebhook')).toEqual([{ communityId: 'c', channelId: 'open', name: 'Builds' }])
})

test('letting a bot read an encrypted channel shows a warning first; forbidding it does not', async () => {
  const allowed = new Set(['board'])
  const fake = open([{ id: 'b', kind: 'node', name: 'Filter' }], {
    botChannels: () =>
      ['secret', 'board'].map((channelId) => ({ channelId, name: channelId, allowed: allowed.has(channelId) })),
    setBotChannelAccess: ({ channelId, allowed: reads }) => {
      if (reads) allowed.add(channelId)
      else allowed.delete(channelId)
    },
  })
  await key('bot-menu').click()
  await key('access').click()
  const reads = (channelId: string) => key(`bot-access-${channelId}`).getByRole('switch')
  await reads('secret').click()
  await expect.element(key('bot-access-warning')).toBeVisible()
  await key('dialog-cancel').last().click()
  await reads('board').click()
  await expect.element(reads('board')).not.toBeChecked()
  await reads('secret').click()
  await key('bot-access-confirm').click()
  await expect.element(reads('secret')).toBeChecked()
  expect(fake.asked('setBotChannelAccess')).toMatchObject([
    { channelId: 'board', allowed: false },
    { channelId: 'secret', allowed: true },
  ])
})

test('a new token needs a confirmation, and the dialog says that the old one no longer works', async () => {
  open([{ id: 'b', kind: 'api', connected: true }], {
    resetApiBotToken: make(core.ApiBotSecretsView, { token: 'T', signingSecret: 'S', address: 'A' }),
  })
  await key('bot-menu').click()
  await key('api-token-b').click()
  await key('confirm-yes').click()
  await expect.element(key('api-signing-secret')).toHaveTextContent('S')
  await expect.element(page.getByText('The old token and signing secret no longer work.')).toBeVisible()
})

test('if an action fails, the dialog shows the error and keeps the list', async () => {
  open([{ id: 'b', kind: 'external', name: 'Helper' }], {
    removeBot: () => Promise.reject(new CoreError('the connection is gone')),
  })
  await key('bot-menu').click()
  await key('remove').click()
  await key('confirm-yes').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(key('bot-b')).toBeVisible()
})

test.each([
  ['', true],
  ['https://example.org/events?for=bot', true],
  [`https://example.org/${'a'.repeat(480)}`, true],
  [`https://example.org/${'a'.repeat(481)}`, false],
  ['http://example.org', false],
  ['https://localhost/', false],
  ['https://me:word@example.org', false],
  ['https://example.org/a b', false],
  ['example.org', false],
])('events may go to "%s": %s', (address, allowed) => {
  expect(isEventsAddress(address)).toBe(allowed)
})

test('the buttons of a message are disabled while a press is sent', async () => {
  let answer = () => {}
  const fake = connectFakeCore({
    pressButton: () =>
      new Promise<void>((resolve) => {
        answer = resolve
      }),
  })
  const message = { communityId: 'c', channelId: 'd', messageId: 'm' }
  draw(
    <main>
      Anna
      <BotTag kind="" />
      Builds
      <BotTag kind="webhook" />
      <BotButtons {...message} buttons={['Yes', 'No'].map((id) => ({ id, label: id }))} />
    </main>,
  )
  await expect.element(page.getByRole('main')).toHaveTextContent('AnnaBuildsWEBHOOKYesNo')
  await key('bot-button-m-Yes').click()
  await expect.element(key('bot-button-m-No')).toBeDisabled()
  answer()
  await expect.element(key('bot-button-m-No')).toBeEnabled()
  expect(fake.asked('pressButton')).toEqual([{ ...message, buttonId: 'Yes' }])
})
