/** A home node that comes back from yesterday's backup: everybody then sees the same, and nobody loses what they know better. */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('whoever was away while a restored node counted on sees what the others see, and writes', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.bring(anna, ben)
  await room.say(anna, 'before')
  await node.backUp()
  await room.say(anna, 'lost')
  expect(await room.texts(ben)).toEqual(['before', 'lost'])
  ben.close()
  await node.restore()
  await room.bring(anna, cleo)
  const since = Array.from({ length: 10 }, (_, i) => `since ${i}`)
  for (const text of since) await room.say(cleo, text)
  await ben.open()
  expect(await room.texts(ben)).toEqual(['before', ...since])
  expect(await room.texts(anna)).toEqual(['before', ...since])
  await room.say(ben, 'here again')
  expect((await room.texts(cleo)).at(-1)).toBe('here again')
})

test('a device that was added since the backup keeps the older messages', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.bring(anna, ben)
  await room.say(ben, 'older')
  await node.backUp()
  await anna.ask(core.sync)
  const { code } = await anna.ask(core.startLink)
  const laptop = anna.withNewDevice()
  const linked = laptop.link(code)
  while (!(await anna.ask(core.waitLink)));
  await anna.ask(core.approveDevice, { withHistory: true, withFiles: false, deviceName: 'Linux' })
  await linked
  await expect.poll(() => room.texts(laptop)).toEqual(['older'])
  await node.restore()
  await room.say(ben, 'newer')
  await expect.poll(() => room.texts(laptop)).toEqual(['older', 'newer'])
})
