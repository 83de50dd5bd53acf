/** The bot editor, with the real parser of rules in place of the core. */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import * as core from '../../../src/core_bridge/core'
import { connectFakeCore } from '../../../src/core_bridge/fake_core'
import { make } from '../../../src/core_bridge/wire'
import { showBotEditor } from '../../../src/ui/bots/bot_editor'
import { draw } from '../../../tests/views'
import { checkRules, rulesFromBlocks, summaryOf } from './language/editing'
import { Rehearsal } from './language/rehearsal'

const key = (name: string) => page.getByTestId(name)
const field = (name: string) => key(name).getByRole('textbox')
const rows = () => page.getByRole('listitem')
/**
 * Counts from zero over the list items of the whole page, so row 0 is the first trigger. The first
 * button in an item is the one that takes clicks and focus.
 */
const row = (index: number) => rows().nth(index).getByRole('button').first()

const general = make(core.ChannelView, { channelId: 'g'.repeat(26), name: 'general' })
const lounge = make(core.ChannelView, { channelId: 'l'.repeat(26), name: 'lounge', isVoice: true })
const secret = make(core.ChannelView, { channelId: 's'.repeat(26), name: 'secret', encrypted: true })

const heading = 'name "Bot"\nabout ""\n'

/**
 * Opens the editor on a bot with these rules. Checking, writing, summarising and rehearsing run
 * the real rules code, so the expected texts depend on it too; only the roles and the answer to
 * saving are made up. `bot` overrides single fields of a bot that is otherwise running and without
 * an error.
 */
const edit = (rules: string, bot: Partial<core.BotView> = {}) => {
  const rehearsal = new Rehearsal()
  const stage = { memberId: 'me', name: 'Anna', roleIds: [], joinedAt: 0, channelId: 'g', channelName: 'general' }
  const fake = connectFakeCore({
    flowCheck: ({ rules }) => checkRules(rules),
    flowText: ({ blocks }) => rulesFromBlocks(blocks),
    blockSummary: ({ block }) => summaryOf(block),
    botTest: (attempt) => rehearsal.try(attempt.rules, attempt, stage),
    moderation: make(core.ModerationView, {
      roles: [make(core.RoleView, { roleId: 5, name: 'Readers' }), make(core.RoleView, { name: 'everyone' })],
    }),
    saveBot: undefined,
  })
  draw(<main />)
  const community = make(core.CommunityView, { communityId: 'c', channels: [general, lounge, secret] })
  // Not awaited here, because it settles only when the editor closes, and the test has to use the
  // editor before that.
  const closed = showBotEditor({
    community,
    bot: make(core.BotView, { id: 'b', name: 'Bot', running: true, ...bot }),
    rules: heading + rules,
  })
  // The heading is cut off by its length, so a test may change the text below it but must leave
  // the heading itself as it is.
  return {
    /** Saves, and returns what was saved. */
    saved: async () => {
      await key('bot-save').click()
      await closed
      const [saved] = fake.asked('saveBot') as { rules: string; running: boolean }[]
      return { rules: saved?.rules.slice(heading.length), running: saved?.running }
    },
  }
}

test('blocks are moved, indented and removed by keys, and the text follows', async () => {
  const { saved } = edit('when someone joins\n  send "1"\n  send "2"\n  stop')
  await row(1).click()
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}')
  await expect.element(row(2)).toHaveFocus()
  await userEvent.keyboard('{Control>}]{/Control}')
  await expect.element(key('bot-problems')).toHaveTextContent('Line 5')
  await expect.element(key('bot-save')).toBeDisabled()
  await userEvent.keyboard('{Control>}[BracketLeft]{/Control}{ArrowDown}{Delete}')
  await expect.element(row(2)).toHaveFocus()
  expect(await saved()).toEqual({ rules: 'when someone joins\n  send "2"\n  send "1"', running: true })
})

// With the first trigger selected, the new block must land inside it and before the second
// trigger, and the `send` must then land inside the `if`.
test('a new block is put in the right place, and its dialog opens', async () => {
  const { saved } = edit('when a message is posted\nwhen someone leaves')
  await row(0).click()
  await key('bot-add-block').click()
  await key('bot-palette-if').click()
  await key('bot-condition').getByRole('combobox').click()
  await page.getByRole('option', { name: 'The member joined recently' }).click()
  await field('bot-field-days').fill(' 14 ')
  await key('bot-condition-add').click()
  // Each added condition has the same test id, so the last one is the new, still empty one.
  await key('bot-condition').last().getByRole('combobox').click()
  await page.getByRole('option', { name: 'The member has a role' }).click()
  await key('bot-field-role').getByRole('combobox').click()
  // This has to be checked while the list of roles is open, since the options exist only then.
  await expect.element(page.getByRole('option', { name: 'everyone' })).not.toBeInTheDocument()
  await page.getByRole('option', { name: 'Readers' }).click()
  await key('bot-block-ok').click()
  await expect.element(row(1)).toHaveTextContent('the role @Readers')

  await key('bot-add-block').click()
  await key('bot-palette-send').click()
  await field('bot-field-text').fill('Look:\n"here"')
  await field('bot-field-buttons').fill('Yes\n\n No ')
  await key('bot-field-channel').getByRole('combobox').click()
  // The whole list is compared, which also proves that the voice channel `lounge` is not offered
  // and that the encrypted one is marked with a lock.
  expect(
    page
      .getByRole('option')
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['Any channel (or where it happened)', 'Choose…', '#general', '#secret 🔒'])
  await page.getByRole('option', { name: '#general' }).click()
  await key('bot-block-ok').click()
  // The saved rules name the role and the channel by id, although the rows show names. Line breaks
  // and quotes in the text are escaped, so that a block stays on one line; the spaces around 14
  // and the empty line between the buttons are gone.
  expect((await saved()).rules).toBe(
    `when a message is posted
  if the member joined within 14 days and the member has the role @5
    send "Look:\\n\\"here\\"" in #${general.channelId} with buttons "Yes", "No"
when someone leaves`,
  )
})

// The first dialog is confirmed with `12a`, and 10 minutes remain. The second holds a valid 9 but
// is cancelled, so 5 seconds remain.
test('typing something else than a number keeps the former one; cancelling the dialog changes nothing', async () => {
  const { saved } = edit('when a message is posted\n  timeout for 10 minutes\n  wait 5 seconds')
  await row(1).dblClick()
  await field('bot-field-minutes').fill('12a')
  await key('bot-block-ok').click()
  await row(2).dblClick()
  await field('bot-field-seconds').fill('9')
  await key('dialog-cancel').last().click()
  expect((await saved()).rules).toBe('when a message is posted\n  timeout for 10 minutes\n  wait 5 seconds')
})

test('text that can’t be read as rules is kept and reported, and can be saved only while the bot is off', async () => {
  const { saved } = edit('when someone joins', { error: 'no such channel' })
  await expect.element(key('bot-enabled').getByRole('switch')).not.toBeChecked()
  await key('bot-tab-text').click()
  await field('bot-text').fill(`${heading}when someone joins\n  say hello`)
  await expect.element(key('bot-problems')).toHaveTextContent('Line 4')
  await key('bot-tab-blocks').click()
  await expect.element(page.getByText("The text can't be read as blocks yet", { exact: false })).toBeVisible()
  await expect.element(key('bot-save')).toBeEnabled()
  await key('bot-enabled').click()
  await expect.element(key('bot-save')).toBeDisabled()
  await key('bot-enabled').click()
  expect(await saved()).toEqual({ rules: 'when someone joins\n  say hello', running: false })
})

// `{user}` is filled in from the stage that `edit` sets up, where the member is called Anna.
test('a test shows which rules match and what the bot would do', async () => {
  edit('when a message is posted\n  if the text contains "cat"\n    reply "{user} likes cats"')
  await field('bot-test-text').fill('dogs')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Nothing would happen.')).toBeVisible()
  await field('bot-test-text').fill('my cat')
  await userEvent.keyboard('{Enter}')
  await expect.element(key('bot-test-action')).toHaveTextContent('reply "@Anna likes cats"')
})

test('a block is dragged to another place', async () => {
  const { saved } = edit('when someone joins\n  send "1"\n  send "2"\n  send "3"')
  await expect.element(row(3)).toBeVisible()
  // The block dropped on the last row ends up after it, and the two others move up.
  await userEvent.dragAndDrop(row(1), row(3), { steps: 10 })
  await expect.element(row(3)).toHaveTextContent('send "1"')
  expect((await saved()).rules).toBe('when someone joins\n  send "2"\n  send "3"\n  send "1"')
})
