/*
 * Drives the whole home screen in a browser, with scripted core answers and simulated games, to
 * check how a table is started, left for the chat and found again, and how an imported game is
 * added and removed. The start data has to be set before the screen is drawn, since it decides
 * which game controller is made. `start` then ends on the voice channel, which `openStartDialog`
 * relies on to join the call and open the games dialog.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { chooseFiles } from '../../../tests/choose_files'
import { connectQuietCore } from '../../../tests/quiet_core'
import { quietVoice } from '../../../tests/quiet_voice'
import { draw, field, key } from '../../../tests/views'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import { setStartData } from '../../platform/start_data'
import { HomeScreen } from '../home/home_screen'

/**
 * Only a voice channel that the person can view gets its tables watched by `GameHub`, so of the
 * two channels below just "parlour" can show any.
 */
const channel = (name: string, isVoice: boolean) =>
  make(core.ChannelView, {
    channelId: name,
    name,
    isVoice,
    canView: true,
    canConnect: isVoice,
    encrypted: true,
    hasKeys: true,
  })

const evening = make(core.CommunityView, {
  communityId: 'evening',
  name: 'Evening',
  kind: 'community',
  channels: [channel('general', false), channel('parlour', true)],
})

/** Two people who sit at the same table. */
const players = ['ada', 'bob'].map((name) => make(core.VoicePersonView, { userId: name, name, games: 1 }))

const start = async () => {
  const { voice, answers } = quietVoice()
  connectQuietCore({
    // The first request carries no token and gets the community. Later ones get only their own
    // token back, without a list.
    communitiesUpdate: ({ token }) => (token === '' ? { token: '1', communities: [evening] } : { token }),
    membersUpdate: { token: '1', members: [] },
    statuses: [],
    ...answers,
    // Stands after the spread so that it wins over an entry of the same name there. The status is
    // read again at each call, and only its people are replaced.
    voiceStatus: () => ({ ...voice.status, people: players }),
  })
  const account = make(core.AccountView, { id: 'ada', name: 'Ada', serverAddress: 'https://home.velwyn.example/' })
  draw(<HomeScreen account={account} notice={undefined} onRemoved={() => {}} onAccountDeleted={() => {}} />)
  await key('channel-parlour').click()
}

const openStartDialog = async () => {
  await key('join-voice').click()
  await key('games-button').click()
}

beforeEach(() => setStartData({ environment: { VELWYN_FAKE_GAMES: '1' } }))

test('a table is started in a voice channel, left for the chat and found again', async () => {
  await start()
  await openStartDialog()
  await expect.element(key('game-castle-siege')).toBeVisible()
  await field('picker-search').fill('blackjack')
  await expect.element(page.getByText('No games match your search.')).toBeVisible()
  await field('picker-search').fill('dice')
  // Enter in the search field selects the match but doesn't start it: the start button is still
  // there and now names the game.
  await userEvent.keyboard('{Enter}')
  await expect.element(key('picker-start')).toHaveTextContent('Start Dice tray')
  await key('picker-start').click()
  await expect.element(key('table-row-4096')).toHaveTextContent('Dice tray · 2 playing')
  await expect.element(key('channel-parlour').getByLabelText('1 game table')).toBeVisible()
  await expect.element(key('composer')).not.toBeInTheDocument()

  // Pressing the channel brings the chat back without leaving the table, so its row stays in the
  // list and can be opened again.
  await key('channel-parlour').click()
  await expect.element(key('composer')).toBeVisible()
  await key('table-open-4096').click()
  await expect.element(key('composer')).not.toBeInTheDocument()
  // pressing it again moves the focus to the table
  await key('table-open-4096').click()
  // `show` stores a copy of the table's key, so opening the same table twice still counts as a
  // change and moves the focus.
  await expect.element(page.getByRole('region', { name: 'Table' })).toHaveFocus()

  // a phone, which hides the channel list, shows the table above the messages
  await key('channel-parlour').click()
  await page.viewport(360, 640)
  // Registered before the next steps, so the wide window comes back for later tests even if one of
  // them fails.
  onTestFinished(() => page.viewport(1280, 800))
  await key('table-open-4096').click()
  await expect.element(key('composer')).not.toBeInTheDocument()
})

test('an imported game is selected, and can be removed', async () => {
  await start()
  await openStartDialog()
  chooseFiles(new File(['a game'], 'Quiz.vwgame'))
  await key('picker-make-or-import').click()
  await key('picker-import').click()
  await expect.element(key('picker-start')).toHaveTextContent('Start Quiz')
  await page.getByRole('button', { name: 'Remove Quiz' }).click()
  await key('confirm-yes').click()
  // Removing the selected game moves the selection to another one, so the start button never names
  // a game that is gone.
  await expect.element(key('picker-start')).toHaveTextContent("Start Texas Hold'em")
  // The pattern is tied to the start of the label, because a tile's label begins with its title,
  // as in "Quiz, …".
  await expect.element(page.getByRole('button', { name: /^Quiz/ })).not.toBeInTheDocument()
})
