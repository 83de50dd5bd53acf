/*
 * Changes names and pictures through core calls of several people and devices, and checks what
 * other members then read back; the last test reads a report from the node's folder. One node
 * serves all tests, from before the first until after the last, while each test makes its own
 * people and room.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../tests/core_people'
import { noisyPng } from '../../tests/noisy_png'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

test('a new name and picture reach everybody, on other nodes and own devices too', async () => {
  const elsewhere = await node.startAnother()
  const [anna, ben] = await Promise.all([Person.create('Anna', node), Person.create('Ben', elsewhere)])
  const laptop = await anna.onNewDevice()
  const room = await Room.create(ben)
  await room.addMembers(ben, anna)
  // `expect.poll` calls this again until the result matches, so every try has to sync Ben first.
  const seenByBen = async () => {
    await ben.ask(core.sync)
    const { members = [] } = await ben.ask(core.membersUpdate, { ...room, token: '' })
    const picture = await ben.ask(core.avatar, { userId: anna.id })
    return { name: members.find(({ userId }) => userId === anna.id)?.name, picture }
  }
  const [first, second] = [noisyPng(60, 60), noisyPng(80, 80)]

  await anna.ask(core.setAvatar, { picture: first })
  await expect.poll(seenByBen).toEqual({ name: 'Anna', picture: first })
  // Ben must get the name without its outer spaces, and the picture that was set on the other
  // device must survive.
  await laptop.ask(core.setDisplayName, { name: ' Annette ' })
  await expect.poll(seenByBen).toEqual({ name: 'Annette', picture: first })
  await anna.ask(core.setAvatar, { picture: second })
  await expect.poll(seenByBen).toEqual({ name: 'Annette', picture: second })
  await anna.ask(core.removeAvatar)
  await expect.poll(seenByBen).toEqual({ name: 'Annette', picture: undefined })
  expect(await anna.ask(core.avatar, { userId: anna.id })).toBeUndefined()

  // somebody who comes to another node later brings their picture there
  await ben.ask(core.setAvatar, { picture: second })
  const here = await Room.create(anna)
  await here.addMembers(anna, ben)
  // A rejected call counts as no picture yet.
  await expect.poll(() => anna.ask(core.avatar, { userId: ben.id }).catch(() => undefined)).toEqual(second)
  await expect(anna.ask(core.setAvatar, { picture: new Uint8Array(9) })).rejects.toThrow("isn't a picture")
  // `afterAll` ends only the shared node.
  await elsewhere.end()
})

test('changes of two devices at the same moment both stay', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const [phone, laptop] = await Promise.all([ben.onNewDevice(), ben.onNewDevice()])
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await room.say(anna, 'to three devices')
  for (const device of [ben, phone, laptop]) expect(await room.texts(device)).toEqual(['to three devices'])

  const picture = noisyPng(40, 40)
  // Name and picture are fields of one numbered profile, so both devices may start from the same
  // number. If one profile simply replaced the other, a change would be lost.
  await Promise.all([phone.ask(core.setDisplayName, { name: 'Benno' }), laptop.ask(core.setAvatar, { picture })])
  await room.lines(anna)
  const { members } = await anna.ask(core.membersUpdate, { ...room, token: '' })
  // The array has to match in length and order too.
  expect(members).toMatchObject([{ name: 'Anna' }, { name: 'Benno' }])
  expect(await anna.ask(core.avatar, { userId: ben.id })).toEqual(picture)
})

test('a report reaches those who run the node', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  await anna.ask(core.report, { userId: ben.id, communityId, reason: 'Spam', text: 'Buy my "seeds"' })
  // `JSON.parse` takes the whole file, so this works only while the node has a single report.
  // Nothing is polled: the line must be there once `ask` resolves.
  expect(JSON.parse(readFileSync(join(node.folder, 'reports.jsonl'), 'utf8'))).toMatchObject({
    by: { name: 'Anna' },
    about: { id: ben.id, name: 'Ben' },
    community: { name: 'Garden' },
    text: 'Buy my "seeds"',
  })
})
