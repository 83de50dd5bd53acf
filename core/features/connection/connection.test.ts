/*
 * Checks when other people see a person as online, with several people on one real node that is
 * started once for the file. Presence is read from the outside, through the `statuses` another
 * person's page gives. The first test drives one window through hiding, resting and waking; the
 * second closes a device, changes things meanwhile, and looks at what it knows after opening
 * again.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { randomId } from '../../model/ids'
import { category } from '../../model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('a hidden window disconnects if it was asked to, and connects again when something is needed', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const isBenThere = async () => (await anna.ask(core.statuses)).some(({ userId }) => userId === ben.id)
  // The order matters: `phase` only records that the window is hidden, and `reapConnections` then
  // reads this to choose between resting and checking the connections.
  const hide = async () => {
    await ben.ask(core.phase, { phase: 'background' })
    await ben.ask(core.reapConnections)
    await expect.poll(isBenThere).toBe(false)
  }
  await expect.poll(isBenThere).toBe(true)
  await hide()
  await room.say(anna, 'Are you there?')
  // long enough for several attempts to connect again
  await wait(1500)
  // Asked once after the wait, not polled: a poll would pass at its first look and miss a later
  // reconnection.
  expect(await isBenThere()).toBe(false)

  await ben.ask(core.phase, { phase: 'front' })
  await ben.ask(core.reapConnections)
  await ben.ask(core.sync)
  expect(await room.texts(ben)).toEqual(['Are you there?'])
  await expect.poll(isBenThere).toBe(true)

  await hide()
  await room.say(ben, 'Yes')
  await expect.poll(() => room.texts(anna)).toEqual(['Are you there?', 'Yes'])
})

test('a device that was away shows who is online in a community that another one has joined, though somebody left elsewhere', async () => {
  const [anna, ben, cleo, dora] = await Person.gather(node, 'Anna', 'Ben', 'Cleo', 'Dora')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, dora)
  const laptop = await ben.onAddedDevice()
  await room.lines(ben)
  ben.close()
  const joined = await Room.create(cleo)
  await joined.addMembers(cleo, laptop)
  await dora.ask(core.leaveCommunity, room)
  // fills the first answer
  await node.alter((rows) => {
    // 40 names of 3000 characters make 120,000 characters of rows for Ben's device to fetch.
    for (let i = 0; i < 40; i++)
      rows.put(room.communityId, category, randomId(), { name: 'x'.repeat(3000), position: 0 })
  })
  await cleo.ask(core.sync)
  // until the node has told everybody else that she is there again
  await wait(500)
  await ben.open()
  await ben.ask(core.sync)
  expect((await ben.ask(core.statuses)).map(({ userId }) => userId)).toContain(cleo.id)
})
