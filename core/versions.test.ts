/** Every version can read the data of earlier versions, and works with nodes that are older. */
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'

let node: TestNode
afterEach(() => node.end())

/**
 * These folders were written by the first version whose data every later one can read, and must never be written again. Anna's
 * community has an encrypted and an open channel, in which Ben has written, and a role that he has.
 */
const first = join(import.meta.dirname, '../tests/first_version')

test('the folders of the first version open with everything in them', async () => {
  node = await TestNode.start()
  await node.continueFrom(join(first, 'node'))
  const anna = await Person.continueFrom('Anna', node, join(first, 'anna'))
  const [garden] = await anna.communities()
  const { communityId = '', channels = [] } = garden ?? {}
  expect(garden).toMatchObject({ name: 'Garden', channels: [{ name: 'general' }, { name: 'open' }] })
  const rooms = channels.map(({ channelId }) => new Room(communityId, channelId))
  const texts = await Promise.all(rooms.map((room) => room.texts(anna)))
  expect(texts).toEqual([['The beans are up', 'Good'], ['Everybody may read this']])
  const { roles } = await anna.ask(core.moderation, { communityId })
  expect(roles).toMatchObject([{ name: 'Gardener', color: 0x22aa44, perms: { kick: true } }, { name: 'everyone' }])
  expect(await anna.ask(core.voiceSettings)).toMatchObject({ outputVolume: 0.5, profile: 'isolation' })

  const ben = await Person.create('Ben', node)
  for (const room of rooms) {
    await room.addMembers(anna, ben)
    await room.say(anna, 'and it goes on')
    expect((await room.texts(ben)).at(-1)).toBe('and it goes on')
  }
})

test('a page works with an older node, and says so if that lacks an operation', async () => {
  node = await TestNode.startAltered((source) =>
    source
      // remove a field in the middle of a log entry, one of a stored role, and an operation
      .replace(/^ {2}number: u32, \/\/ seconds or on\/off.*$/m, '')
      .replace(/^ {2}color: field\(4.*$/m, '')
      .replace(/node\.change\(core\.setSlowMode/, 'if (false) $&'),
  )
  const anna = await Person.create('Anna', node)
  const room = await Room.create(anna)
  const { communityId } = room
  const { perms } = await anna.ask(core.moderation, { communityId })
  await anna.ask(core.saveRole, { communityId, name: 'Gardener', perms, color: 0x22aa44 })
  const { roles } = await anna.ask(core.moderation, { communityId })
  expect(roles[0]).toMatchObject({ name: 'Gardener', color: undefined })
  const { entries } = await anna.ask(core.moderationLog, { communityId, offset: 0, pageSize: 1 })
  expect(entries).toMatchObject([{ action: 'role_created', actor: 'Anna', role: 'Gardener', number: 0 }])
  expect(entries[0]?.at).toBeGreaterThan(Date.now() - 60_000)
  const slow = anna.ask(core.setSlowMode, { ...room, slowModeSeconds: 5 })
  await expect(slow).rejects.toThrow("This community's server needs an update first.")
})
