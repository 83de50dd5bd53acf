import { beforeAll, expect, test } from 'vitest'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'

const people = await TestPeople.start()
let ada: WindowPerson
let bob: WindowPerson
let channelId: string
let invitation: string

beforeAll(async () => {
  ada = people.person('Ada', withCoreAccess)
  bob = people.person('Bob', withCoreAccess)
  await Promise.all([ada.open(), bob.open()])
  await Promise.all([ada.createAccount(), bob.createAccount()])
  invitation = await ada.createCommunity('Evening')
  await bob.join(invitation)
  channelId = await ada.createVoiceChannel()
})

/** Starts a game in the voice channel, as Ada. */
const start = async (game: string) => {
  await ada.key(`channel-${channelId}`).click()
  await ada.key('join-voice').click()
  await ada.startGame(game)
}

test('Bob sits down at the table that Ada started, and they play chess', async () => {
  await start('chess')
  await bob.page.locator('[data-key^="table-join-"]').click()
  await bob.key('board-panel').waitFor()
  await ada.key('sq-e2').click()
  await ada.key('sq-e4').click()
  // a move only counts if the player has seen the one before it
  await expect.poll(() => bob.key('board-panel').textContent()).toContain('e4')
  await bob.key('sq-e7').click()
  await bob.key('sq-e5').click()
  await expect.poll(() => ada.key('board-panel').textContent()).toContain('e5')
  expect([...ada.faults, ...bob.faults]).toEqual([])
})

test('a poker hand continues after the host has reloaded the page', async () => {
  await ada.key('table-header').getByText('Leave table').click()
  await ada.key('confirm-yes').click()
  await ada.startGame('hold')
  await bob.page.locator('[data-key^="table-join-"]').click()
  const hand = () => bob.page.locator('[data-key^="my-card-"]').allTextContents()
  await bob.key('my-card-1').waitFor()
  const dealt = await hand()
  await ada.page.reload()
  await ada.page.locator('[data-key^="table-open-"]').click()
  await ada.page.getByRole('button', { name: /^Call/ }).click()
  await expect.poll(() => bob.key('poker-turn').textContent()).toContain('Your turn')
  expect(await hand()).toEqual(dealt)
})

/** Reloads a person's page. From then on, records what it gets from the node, and everything that it decrypts. */
const eavesdrop = async ({ page }: WindowPerson) => {
  const received: string[] = []
  page.on('websocket', (socket) => {
    // the other socket connects the page with its own host program
    if (new URL(socket.url()).host !== new URL(page.url()).host)
      socket.on('framereceived', ({ payload }) => received.push(Buffer.from(payload).toString('latin1')))
  })
  await page.addInitScript(() => {
    const { decrypt } = SubtleCrypto.prototype
    const decrypted: string[] = []
    SubtleCrypto.prototype.decrypt = async function (...args) {
      const content = await decrypt.apply(this, args)
      decrypted.push(new TextDecoder().decode(content))
      return content
    }
    Object.assign(window, { decrypted })
  })
  await page.reload()
  const decrypted = () => page.evaluate((): string[] => Reflect.get(window, 'decrypted'))
  return { received, decrypted }
}

/** What a person's page knows of the poker table: the number of the hand, the betting round, and the person's own cards. */
const tableOf = ({ page }: WindowPerson) =>
  page.evaluate(async (channelId) => {
    const { communities = [] } = await velwyn.core.communitiesUpdate({ token: '' })
    const room = { communityId: communities[0]?.communityId ?? '', channelId }
    const { tables } = JSON.parse(velwyn.core.gameRoom(room))
    const { id } = tables.find(({ kind }: { kind: string }) => kind === 'holdem')
    const table = JSON.parse(velwyn.core.gameTable({ ...room, tableId: id }) ?? '{}')
    const seat = table.seats?.findIndex((player?: { slot: number }) => player?.slot === table.you)
    const { hand = 0, street = '', players = {} } = table.poker ?? {}
    return { hand, street, hole: players[seat]?.hole ?? [] } as { hand: number; street: string; hole: string[] }
  }, channelId)

test('neither the node nor the pages of other players get a player’s cards', async () => {
  const cleo = people.person('Cleo', withCoreAccess)
  await cleo.open()
  await cleo.createAccount()
  await cleo.join(invitation)
  await bob.key('table-leave').click()
  // as long as he sits there, Ada is asked whether she really wants to leave
  await ada.page.locator('[data-key^="seat-"]').filter({ hasText: 'Bob' }).waitFor({ state: 'detached' })
  await ada.key('table-leave').click()
  await bob.page.getByText(/^Texas Hold'em · /).waitFor({ state: 'detached' })
  const poker = ({ page }: WindowPerson) => page.getByRole('treeitem', { name: /^Join, Texas/ })
  const everybody = [ada, bob, cleo]
  const recorded = await Promise.all(everybody.map(eavesdrop))
  await start('hold')
  for (const guest of [bob, cleo]) {
    await poker(guest).click()
    await guest.key('table-header').waitFor()
  }
  /** Presses a button in the window of the player whose turn it is. */
  const act = async (move: string) => {
    // doesn't wait for the button: it would wait for ever if the turn has just passed
    for (const { page } of everybody)
      await page.evaluate(
        (button) => document.querySelector<HTMLElement>(button)?.click(),
        `[data-my-turn="true"] [data-key="${move}"]`,
      )
  }
  // Cleo gets cards from the second hand on. People who fold don't show theirs.
  await expect
    .poll(async () => {
      await act('poker-fold')
      return (await tableOf(ada)).hand
    })
    .toBe(2)
  // the other pages get the new hand a moment later
  await expect.poll(async () => (await Promise.all(everybody.map(tableOf))).map(({ hand }) => hand)).toEqual([2, 2, 2])
  const holes = await Promise.all(everybody.map(async (one) => (await tableOf(one)).hole))
  expect(holes.flat()).toHaveLength(6)
  await expect
    .poll(async () => {
      const { hand, street } = await tableOf(ada)
      if (hand === 2) await act(street === 'river' ? 'poker-fold' : 'poker-call')
      return hand
    })
    .toBe(3)

  /** The cards as they stand in messages, between quotation marks. */
  const quoted = (cards: readonly string[] | undefined) => cards?.map((card) => JSON.stringify(card)) ?? []
  const cardsIn = (text: string, cards: readonly string[]) => cards.filter((card) => text.includes(card))
  for (const [at, { received, decrypted }] of recorded.entries()) {
    const all = received.join()
    expect(all).toContain(channelId)
    expect(cardsIn(all, quoted(holes.flat()))).toEqual([])
    // Ada's page hosts the table, so it knows all cards
    if (at === 0) continue
    const secondHand = (await decrypted()).filter((text) => text.includes('"hand":2')).join()
    expect(cardsIn(secondHand, quoted(holes[at]))).toHaveLength(2)
    expect(cardsIn(secondHand, quoted(holes.filter((_, other) => other !== at).flat()))).toEqual([])
  }
})
