import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { encode } from '../src/core_bridge/wire'
import { Person, Room, TestNode } from '../tests/core_people'
import { Stranger } from '../tests/stranger'
import { Content, textContent } from './model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

const saying = (text: string) => encode(Content, textContent(text))

test('whose key was spoilt sees that something was said, and reads what comes next without writing first', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.bring(anna, ben)
  const eve = await Stranger.to(node.address)
  await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
  await eve.look()
  const rubbish = new Uint8Array(60)
  eve.spoil = (key) =>
    key.publicKey.length > 0 ? key : { ...key, boxes: key.boxes.map(({ holder }) => ({ holder, box: rubbish })) }
  await eve.write(await eve.seal(room, saying('not for you')))
  await expect.poll(() => room.lines(ben)).toMatchObject([{ text: '', unreadable: true }])
  // the others' pages have mended it by themselves a moment later
  const next = async () => {
    await room.say(anna, 'for all')
    return (await room.texts(ben)).at(-1)
  }
  await expect.poll(next).toBe('for all')
})

test('whoever comes and whoever is there write at the same moment, and all read both', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  await room.bring(anna, ben)
  await room.say(anna, 'first')
  await room.bring(anna, cleo)
  await Promise.all([room.say(cleo, 'hello'), room.say(ben, 'welcome')])
  for (const person of [anna, ben, cleo]) {
    await expect.poll(async () => (await room.texts(person)).slice(-2).sort()).toEqual(['hello', 'welcome'])
  }
})
