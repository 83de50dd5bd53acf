/*
 * Checks that deleting an account reaches each node that has it, and what happens when one of them
 * is away, refuses or loses its connection midway. Two nodes are shared by the tests, so that a
 * person from one can have joined a community on the other. A failed deletion is simply asked for
 * again, and must then finish what is left.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { Connections } from '../../page/connections'
import { eraseAccount } from '../../protocol/deletion_operations'

let home: TestNode
let away: TestNode
beforeAll(async () => {
  home = await TestNode.start()
  away = await home.startAnother()
})
afterAll(async () => {
  await away.end()
  await home.end()
})

const usual = { dataDirectory: '' }

test('an account is deleted on all its nodes, even if that was interrupted, and its recovery words no longer work', async () => {
  const [anna, ben] = await Promise.all([Person.create('Anna', home), Person.create('Ben', away)])
  const laptop = await anna.onNewDevice()
  const words = (await anna.ask(core.recoveryWords)).join(' ')
  const [theirs, hers] = [await Room.create(ben), await Room.create(anna, { name: 'Orchard' })]
  await theirs.addMembers(ben, anna)
  await theirs.say(anna, 'Remember me')
  await hers.addMembers(anna, ben)
  await anna.ask(core.sync)
  // Only Orchard stands in the way: Anna owns it and Ben is in it. The other community is Ben's,
  // so she can just disappear from it.
  expect(await anna.ask(core.deleteAccountBlockers)).toEqual([{ reason: 'Orchard' }])
  await expect(anna.ask(core.deleteAccount, usual)).rejects.toThrow('You own communities other people are in: Orchard')
  await anna.ask(core.deleteCommunity, hers)

  // nothing is deleted while a node is away
  await away.kill()
  // The deletion must fail before it changes anything, as the unchanged member count shows once
  // the node is back.
  await expect(anna.ask(core.deleteAccount, usual)).rejects.toThrow()
  await away.start()
  expect(await theirs.texts(ben)).toEqual(['Remember me'])
  const members = async () => (await ben.community(theirs.communityId))?.memberCount
  expect(await members()).toBe(2)

  const ask = Connections.prototype.ask
  // Breaks only the erasing on Anna's home node; other requests go through. So the account is
  // erased on the other node while the deletion as a whole fails, which is the half-done state
  // that the next attempt has to complete. A `function` is needed here, because the real method
  // must run with the right `this`.
  const breaking = vi.spyOn(Connections.prototype, 'ask').mockImplementation(function (this: Connections, ...asked) {
    const [address, { number }] = asked
    if (address === home.address && number === eraseAccount.number) throw new ConnectionLost('the connection is gone')
    return ask.apply(this, asked)
  })
  await expect(anna.ask(core.deleteAccount, usual)).rejects.toThrow('the connection is gone')
  breaking.mockRestore()
  await expect.poll(members).toBe(1)
  // her home screen learns of the deletion and asks for it too, before the dialog has its answer
  await Promise.all([anna.ask(core.deleteAccount, usual), anna.ask(core.deleteAccount, usual)])

  await expect(anna.ask(core.accountInfo)).rejects.toThrow('not signed in')
  // for a new account, the nodes that this device knows are still offered
  const nodes = await anna.ask(core.nodeLatencies)
  expect(new Set(nodes.map(({ address }) => address))).toEqual(new Set([home.address, away.address]))
  expect(await theirs.texts(ben)).toEqual(['Remember me'])
  await expect(laptop.ask(core.sync)).rejects.toThrow('this account was deleted')
  // The laptop can still ask for the deletion after the account is gone, and this must succeed.
  await laptop.ask(core.deleteAccount, usual)
  await expect(anna.onEmptyDevice().open(words)).rejects.toThrow('No account with these words')
})

test('a person whose account was deleted is no longer shown as online', async () => {
  const [anna, ben] = await Promise.all([Person.create('Anna', home), Person.create('Ben', home)])
  const room = await Room.create(ben)
  await room.addMembers(ben, anna)
  const status = async () => (await ben.ask(core.statuses)).find(({ userId }) => userId === anna.id)?.status
  await expect.poll(status).toBe('online')
  await anna.ask(core.deleteAccount, usual)
  await expect.poll(status).toBeUndefined()
})

test('a node that refuses or has been away for a month doesn’t prevent the deletion, and is named', async () => {
  // Starts a node whose source is altered: erasing closes the account's pages and refuses. The
  // real handler stays behind as an unused value, which keeps the source valid. This depends on
  // the searched text standing in the source exactly like this.
  const refuses = await TestNode.startAltered((source) =>
    source.replace(
      'node.remove(eraseAccount, anybody, (',
      `node.remove(eraseAccount, anybody, (_args, who) => {
        for (const page of node.signedIn) if (page.signedIn?.accountId === who.accountId) page.close()
        refuse('unknown account')
      }); const _ = ((`,
    ),
  )
  const [anna, ben, cleo] = await Promise.all([
    Person.create('Anna', home),
    Person.create('Ben', refuses),
    Person.create('Cleo', away),
  ])
  await (await Room.create(ben)).addMembers(ben, anna)
  const room = await Room.create(cleo)
  await room.addMembers(cleo, anna)
  // Anna has left Cleo's community, yet that node still counts for the deletion, as the errors and
  // the final list show.
  await anna.ask(core.leaveCommunity, room)
  await anna.ask(core.sync)
  anna.close()
  const { address } = away
  await away.kill()
  await anna.open()
  await expect(anna.ask(core.deleteAccount, usual)).rejects.toThrow("couldn't reach that node")
  // Only `Date` is faked, so timers and connections keep running normally. 31 days of 86,400,000
  // ms put the node's absence beyond a month, and the deletion that just failed now goes through.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31 * 86_400_000 })
  expect((await anna.ask(core.deleteAccount, usual)).toSorted()).toEqual([refuses.address, address].sort())
  vi.useRealTimers()
  await away.start()
  await refuses.end()
})
