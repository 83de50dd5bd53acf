/** Tests games in which people join late, close their window, lose their connection and leave. */
import { beforeAll, expect, test } from 'vitest'
import { TestPeople, type WindowPerson, withCoreAccess } from './people'

const people = await TestPeople.start()
let ada: WindowPerson
let bob: WindowPerson
let cleo: WindowPerson

// Both tests share these three people and the one voice channel that Ada has joined, so what the
// first test leaves behind is the starting point of the second.
beforeAll(async () => {
  ada = people.person('Ada', withCoreAccess)
  bob = people.person('Bob', withCoreAccess)
  cleo = people.person('Cleo', withCoreAccess)
  const everybody = [ada, bob, cleo]
  await Promise.all(everybody.map((person) => person.open()))
  await Promise.all(everybody.map((person) => person.createAccount()))
  const invitation = await ada.createCommunity('Evening')
  await Promise.all([bob.join(invitation), cleo.join(invitation)])
  const channelId = await ada.createVoiceChannel()
  await ada.key(`channel-${channelId}`).click()
  await ada.key('join-voice').click()
})

/**
 * The key is matched by its beginning because the test doesn't know the table's id. A click needs
 * exactly one match, so only one table may offer this way in at a time.
 */
const openTable = async ({ page }: WindowPerson, way: 'join' | 'watch' | 'open') => {
  await page.locator(`[data-key^="table-${way}-"]`).click()
  await page.locator('[data-key="table-header"]').waitFor()
}

const move = async (person: WindowPerson, from: string, to: string) => {
  await person.key(`sq-${from}`).click()
  await person.key(`sq-${to}`).click()
}

const waitForText = (person: WindowPerson, text: string) =>
  person.page.getByText(text, { exact: true }).first().waitFor()

/**
 * Runs in a page before its own code: lets the test cut the page's connections to nodes, but not the one to its host program.
 */
const allowGoingOffline = () => {
  const sockets = new Set<WebSocket>()
  let isOffline = false
  // The parent class is evaluated before the assignment, so the new class extends the browser's
  // own WebSocket and not itself.
  window.WebSocket = class extends WebSocket {
    constructor(address: string | URL) {
      // The host includes the port, so a node on the same machine but at another port counts as
      // foreign and can be cut off.
      const isOwn = new URL(address).host === location.host
      // a port without a server
      super(isOffline && !isOwn ? 'ws://127.0.0.1:9' : address)
      if (!isOwn) sockets.add(this)
    }
  }
  const setOffline = (offline: boolean) => {
    // The flag is set before the sockets close, so a reconnection that follows a close already
    // meets the dead port.
    isOffline = offline
    if (offline) for (const socket of sockets) socket.close()
  }
  Object.assign(window, { setOffline })
}

/**
 * Works only in a page that was opened with `allowGoingOffline`, which puts the function on
 * `window`.
 */
const setOffline = ({ page }: WindowPerson, offline: boolean) =>
  page.evaluate((isOffline) => Reflect.get(window, 'setOffline')(isOffline), offline)

/** Longer than it takes until other players notice that somebody is gone. */
const untilNoticed = { timeout: 90_000 }

test('a spectator can take the seat of a player who has closed the window, and the game continues', async () => {
  await ada.startGame('chess')
  await waitForText(ada, 'Waiting for a second player')
  await openTable(bob, 'join')
  await openTable(cleo, 'watch')
  await move(ada, 'e2', 'e4')
  await expect.poll(() => bob.key('board-panel').textContent()).toContain('e4')
  await bob.close()
  await cleo.key('take-seat').click(untilNoticed)
  await waitForText(cleo, 'Your turn')
  await move(cleo, 'e7', 'e5')
  await expect.poll(() => ada.key('board-panel').textContent()).toContain('e5')

  // Bob's seat was taken, so he returns as a spectator
  await bob.open({}, allowGoingOffline)
  await openTable(bob, 'watch')
  await expect.poll(() => bob.key('board-panel').textContent()).toContain("Ada's turn")
  await ada.key('table-leave').click()
  await ada.key('confirm-yes').click()
  await waitForText(cleo, 'Ada left')
  await cleo.key('table-leave').click()
  await bob.key('table-leave').click()
  // With no table left in the list, `openTable` in the next test finds just the new one.
  await expect.poll(() => ada.page.locator('[data-key^="table-row-"]').count()).toBe(0)
})

test('poker continues without a player who is offline, but waits for the host', { timeout: 300_000 }, async () => {
  await ada.startGame('hold')
  await openTable(bob, 'join')
  await openTable(cleo, 'join')
  const isOnTurn = ({ page }: WindowPerson) => page.locator('[data-my-turn="true"]').isVisible()
  /** The other players call until it is this player's turn. */
  const waitForTurnOf = (player: WindowPerson, ...others: readonly WindowPerson[]) =>
    expect
      .poll(async () => {
        // Each round lets those on turn call and then looks at the player. If it still isn't their
        // turn, the poll starts another round.
        for (const person of others) if (await isOnTurn(person)) await person.key('poker-call').click()
        return isOnTurn(player)
      }, untilNoticed)
      .toBe(true)
  await waitForTurnOf(bob, ada, cleo)
  // Bob goes offline while it is his turn, so the game can go on only if the table passes over
  // him.
  await setOffline(bob, true)
  const bobsSeat = cleo.page.locator('[data-key^="seat-"]').filter({ hasText: 'Bob' })
  await bobsSeat.getByText('Away').waitFor(untilNoticed)
  // Bob isn't among the callers here: Cleo gets her turn although nobody acts for him.
  await waitForTurnOf(cleo, ada)
  await setOffline(bob, false)
  await bobsSeat.getByText('Away').waitFor({ state: 'detached', ...untilNoticed })

  // Ada started this game and is its host, so now the table has to wait instead of playing on.
  await ada.close()
  await cleo.page.getByText('Waiting for the table…').waitFor(untilNoticed)
  await ada.open()
  await openTable(ada, 'open')
  await waitForTurnOf(bob, ada, cleo)
  // Bob's faults aren't counted, since his connections were cut during the game.
  expect([...ada.faults, ...cleo.faults]).toEqual([])
})
