import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'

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
