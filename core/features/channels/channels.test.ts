/*
 * Checks the order of channels and categories, the cleaning of names and the ranking of roles,
 * with several people on one test node. Changes are made through the same operations that screens
 * use, and the results are read back as a certain person sees them. That matters because the same
 * community looks different to each: private channels are left out, and the rights shown depend on
 * who asks.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** Channels as the panel shows them, with the names of their categories. */
const shown = async (person: Person, communityId: string) => {
  const { channels = [], categories = [] } = (await person.community(communityId)) ?? {}
  const names = new Map(categories.map(({ categoryId, name }) => [categoryId, name]))
  return channels.map(({ name, categoryId }) => (categoryId === undefined ? name : `${names.get(categoryId)}/${name}`))
}

test('channels and categories stand where they are put, for everybody alike', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const { communityId } = await Room.create(anna)
  const create = (name: string, isPrivate = false) =>
    anna.ask(core.createChannel, { communityId, name, encrypted: true, isPrivate, roleIds: [] })
  const ids = { a: await create('a'), hidden: await create('hidden', true), b: await create('b'), c: await create('c') }
  const move = (person: Person, channelId: string, position: number, categoryId?: number) =>
    person.ask(core.moveChannel, { communityId, channelId, position, categoryId })
  await new Room(communityId, ids.a).addMembers(anna, ben)

  const garden = await anna.ask(core.createCategory, { communityId, name: 'Garden' })
  const house = await anna.ask(core.createCategory, { communityId, name: 'House' })
  // any position beyond the last means the end
  await move(anna, ids.a, 0x40000000, garden)
  // Channel a was put into the empty category at position 0. With c going before it, a neighbour
  // at -2 is assumed, so c gets -1 and a keeps its row.
  await move(anna, ids.c, 0, garden)
  await anna.ask(core.moveCategory, { communityId, categoryId: house, position: 0 })
  await move(anna, ids.b, 0, house)
  expect(await shown(anna, communityId)).toEqual(['general', 'hidden', 'House/b', 'Garden/c', 'Garden/a'])
  // The private channel was created with no roles, so only its creator got the right to see it.
  expect(await shown(ben, communityId)).toEqual(['general', 'House/b', 'Garden/c', 'Garden/a'])

  // positions count only the channels that the person can see
  const { perms } = await anna.ask(core.moderation, { communityId })
  const roleId = await anna.ask(core.saveRole, {
    communityId,
    name: 'Gardener',
    perms: { ...perms, manageBots: false },
  })
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId, given: true })
  // Without a category, b leaves House. Ben sees only "general" among the channels outside
  // categories, so position 1 is beyond his list and b goes to the end, behind the hidden channel.
  await move(ben, ids.b, 1)
  expect(await shown(ben, communityId)).toEqual(['general', 'b', 'Garden/c', 'Garden/a'])

  await anna.ask(core.deleteCategory, { communityId, categoryId: garden })
  // The channels outlive their category: they move behind the others without one and keep their
  // order.
  expect((await shown(ben, communityId)).slice(-2)).toEqual(['c', 'a'])
  const { entries } = await ben.ask(core.moderationLog, { communityId, offset: 0, pageSize: 3 })
  // The newest entry comes first: Anna deleted the category, Ben moved a channel, and before that
  // Anna gave him the role.
  expect(entries.map(({ action, actor }) => `${actor} ${action}`)).toEqual([
    'Anna layout',
    'Ben layout',
    'Anna role_given',
  ])
})

test('signs that change the direction of writing are removed from names', async () => {
  const anna = await Person.create('Anna', node)
  // U+202E makes the text after it run from right to left. The next line does the same with
  // U+2067, and adds a line break that must go too.
  const room = await Room.create(anna, { name: 'Gar\u202eden' })
  await anna.ask(core.renameChannel, { ...room, name: '\u2067news\n' })
  expect(await anna.community(room.communityId)).toMatchObject({ name: 'Garden', channels: [{ name: 'news' }] })
})

test('older roles rank higher, and nobody gives permissions that they don’t have', async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  const { communityId } = room
  await room.addMembers(anna, ben, cleo)
  // What Ben may do before he has a role. It has to be read here, since the roles below are built
  // by adding to it.
  const none = (await ben.ask(core.moderation, room)).perms
  const save = (person: Person, name: string, perms: core.PermsView, roleId?: number) =>
    person.ask(core.saveRole, { communityId, roleId, name, perms })
  const steward = await save(anna, 'Steward', { ...none, manageRoles: true, kick: true })
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId: steward, given: true })
  // Ben can pass on `kick` because Steward has it. `ban` in the next step is refused because
  // Steward lacks it.
  const helper = await save(ben, 'Helper', { ...none, kick: true })
  await expect(save(ben, 'Boss', { ...none, ban: true })).rejects.toThrow("You don't have the permission")
  // Ben can't change the role that he holds himself, not even to take permissions away from it.
  await expect(save(ben, 'Steward', none, steward)).rejects.toThrow("You don't have the permission")
  await ben.ask(core.setMemberRole, { communityId, userId: cleo.id, roleId: helper, given: true })
  const { roles } = await ben.ask(core.moderation, { communityId, userId: cleo.id })
  // These are Ben's rights over the roles: his own is out of reach, Helper is below it, and
  // "everyone" can be edited but not given to anybody.
  expect(roles.map(({ name, editable, canGive }) => [name, editable, canGive])).toEqual([
    ['Steward', false, false],
    ['Helper', true, true],
    ['everyone', true, false],
  ])
  const ranks = async () => {
    // Cleo asks, so `canKick` is about her. Her role has `kick`, yet Anna and Ben rank above her,
    // and she can't remove herself.
    const { members } = await cleo.ask(core.membersUpdate, { communityId, token: '' })
    return members?.map(({ name, rankLabel, canKick }) => [name, rankLabel, canKick])
  }
  await expect.poll(ranks).toEqual([
    ['Anna', 'Owner', false],
    ['Ben', 'Steward', false],
    ['Cleo', 'Helper', false],
  ])
  // Ben's role is older than Cleo's, so this must not be refused. The test fails if it throws.
  await ben.ask(core.removeMember, { communityId, userId: cleo.id, banned: false })
})
