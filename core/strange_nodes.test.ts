/** At which nodes a page signs in, and what the others learn all the same. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'
import { enteredAt } from './model/rows'
import { Connections } from './page/connections'

let home: TestNode
let strange: TestNode
beforeAll(async () => {
  home = await TestNode.start()
  strange = await home.other()
})
afterAll(async () => {
  await strange.end()
  await home.end()
})

/** Collects the addresses at which pages of this process sign in. */
const watchSignIns = () => {
  const to = vi.spyOn(Connections.prototype, 'to')
  return () => to.mock.calls.map(([address]) => address)
}

test('a page signs in only where the person has something, but a removed device and a deleted account end everywhere', async () => {
  const [anna, dora] = await Promise.all([Person.create('Anna', home), Person.create('Dora', strange)])
  const room = await Room.create(dora)
  const joinAddress = await dora.ask(core.createInvite, { ...room, validDays: 1 })
  await dora.ask(core.deleteCommunity, room)
  await expect(anna.ask(core.joinLink, { joinAddress })).rejects.toThrow("doesn't exist or has expired")
  const signedIn = watchSignIns()
  const reopen = async () => {
    anna.close()
    vi.mocked(Connections.prototype.to).mockClear()
    await anna.open()
    await anna.ask(core.sync)
    return new Set(signedIn())
  }
  expect(await reopen()).toEqual(new Set([home.address]))

  const garden = await Room.create(dora)
  await garden.addMembers(dora, anna)
  expect(await reopen()).toEqual(new Set([home.address, strange.address]))
  const laptop = await anna.onNewDevice()
  await expect.poll(() => laptop.communities()).toHaveLength(1)
  await anna.ask(core.leaveCommunity, garden)
  laptop.close()
  expect(await reopen()).toEqual(new Set([home.address]))

  const profileThere = () => String(strange.select('SELECT profile FROM accounts WHERE id = ?', anna.id))
  const before = profileThere()
  expect(before).not.toBe('')
  const [, lost] = await anna.ask(core.devices)
  await anna.ask(core.removeDevice, { deviceId: lost?.id ?? '' })
  await expect.poll(profileThere).not.toBe(before)
  await anna.ask(core.deleteAccount, { dataDirectory: '' })
  expect(profileThere()).toBe('')
  vi.restoreAllMocks()
})

test('whoever was removed from the last community at a node no longer signs in there', async () => {
  const [anna, dora] = await Promise.all([Person.create('Anna', home), Person.create('Dora', strange)])
  const room = await Room.create(dora)
  await room.addMembers(dora, anna)
  await dora.ask(core.sync)
  await dora.ask(core.removeMember, { ...room, userId: anna.id, banned: true })
  const ofAnna = 'SELECT value FROM rows JOIN scopes ON number = scope WHERE kind = ? AND scopes.id = ?'
  await expect.poll(() => home.select(ofAnna, enteredAt.number, anna.id).join()).not.toContain(strange.address)
  anna.close()
  const signedIn = watchSignIns()
  await anna.open()
  await anna.ask(core.sync)
  expect(signedIn()).not.toContain(strange.address)
  vi.restoreAllMocks()
})
