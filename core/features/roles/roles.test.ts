/*
 * Tries roles and channel overwrites from end to end: people ask core operations of their own
 * pages, and a test node accepts or refuses the changes. All tests share that node, but each makes
 * a community of its own, so their roles and channels don't mix. Pages answer from their copies,
 * so people often ask `sync` before a test relies on what somebody else changed. Where a test
 * needs very many rows, it writes them straight into the node with `alter`, past the checks that a
 * change has to pass.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { shortestMs } from '../../../tests/shortest_ms'
import { newDevice, Stranger } from '../../../tests/stranger'
import { ChannelRight } from '../../model/community'
import { randomId } from '../../model/ids'
import { channelScope } from '../../model/kind'
import { signProfile } from '../../model/profile'
import { channel, member, newChannel, profile, role } from '../../model/rows'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/**
 * Only the beginning of the node's message: `toThrow` looks for a part of the text.
 */
const wouldLoseIt = "You can't take away what you'd lose too"
const { view, send, react } = ChannelRight

/** An owner, a manager and a plain member, with what the manager's role may do. */
const gather = async () => {
  const [anna, ben, cleo] = await Person.gather(node, 'Anna', 'Ben', 'Cleo')
  const room = await Room.create(anna)
  const { communityId } = room
  await room.addMembers(anna, ben, cleo)
  // Cleo has no role of her own, so this is the starting point to which the tests add single
  // permissions.
  const { perms } = await cleo.ask(core.moderation, room)
  const may = { ...perms, manageRoles: true, manageChannels: true }
  // The first role with a rank gets 1000. Readers, which Ben makes below, gets 999 and so fits
  // under his own.
  const managers = await anna.ask(core.saveRole, { communityId, name: 'Managers', perms: may })
  await anna.ask(core.setMemberRole, { communityId, userId: ben.id, roleId: managers, given: true })
  // Anna gave him the role, so Ben's page has to hear of it before he uses it.
  await ben.ask(core.sync)
  const readers = await ben.ask(core.saveRole, { communityId, name: 'Readers', perms })
  return { anna, ben, cleo, room, communityId, perms, may, readers }
}

test('a manager can’t lock themselves out, and sees the private channels they make for others', async () => {
  const { anna, ben, cleo, room, communityId, perms, readers } = await gather()
  // Role `0` is everyone's, so Ben is among those who'd be denied.
  const deny = (mask: number) =>
    ben.ask(core.setChannelOverwrite, { ...room, kind: 'role', targetId: '0', allow: 0, deny: mask })
  for (const mask of [view, send | react]) await expect(deny(mask)).rejects.toThrow(wouldLoseIt)
  const { otherRoles } = await ben.ask(core.channelOverwrites, room)
  // True where Ben could deny `view` to the role and still see the channel. He isn't a Reader, so
  // only that role passes.
  const offered = otherRoles.map(({ name, reliedOn }) => [name, (reliedOn & view) === 0])
  expect(offered).toEqual([
    ['everyone', false],
    ['Managers', false],
    ['Readers', true],
  ])
  // only everyone's role lets Ben invite people, once it has been taken from his own
  const { roles } = await anna.ask(core.moderation, room)
  // `expect.fail` throws, so `managers` is defined from here on.
  const managers = roles.find(({ name }) => name === 'Managers') ?? expect.fail()
  await anna.ask(core.saveRole, { communityId, ...managers, perms: { ...managers.perms, invite: false } })
  await ben.ask(core.sync)
  const lessForAll = { communityId, roleId: 0, name: 'everyone', perms: { ...perms, invite: false } }
  await expect(ben.ask(core.saveRole, lessForAll)).rejects.toThrow(wouldLoseIt)

  // Ben isn't a Reader either, but must still see the channel that he makes for them.
  const hidden = { communityId, name: 'hidden', encrypted: true, isPrivate: true, roleIds: [readers] }
  const channelId = await ben.ask(core.createChannel, hidden)
  const seenBy = async (person: Person) =>
    (await person.community(communityId))?.channels.some((channel) => channel.channelId === channelId)
  expect([await seenBy(ben), await seenBy(cleo)]).toEqual([true, false])
  const secret = new Room(communityId, channelId)
  // Said before Cleo becomes a Reader: she must see the channel afterwards, but not this line.
  await secret.say(ben, 'before')
  await ben.ask(core.setMemberRole, { communityId, userId: cleo.id, roleId: readers, given: true })
  expect(await seenBy(cleo)).toBe(true)
  await secret.say(ben, 'after')
  // Asked again until it fits, as a line may take a moment to arrive.
  await expect.poll(() => secret.texts(cleo)).toEqual(['after'])
})

test('whoever was removed and comes back by a link no longer sees the private channel that was opened for them alone', async () => {
  const { anna, cleo, room, communityId } = await gather()
  const made = { communityId, encrypted: true, isPrivate: true, roleIds: [] }
  const [secret, quiet] = [await anna.ask(core.createChannel, { ...made, name: 'secret' }), room.channelId]
  await anna.ask(core.sync)
  const own = { communityId, kind: 'member' as const, targetId: cleo.id }
  await anna.ask(core.setChannelOverwrite, { ...own, channelId: secret, allow: view, deny: 0 })
  // A denial next to the allowance above: after the removal the allowance must be gone while this
  // one stays, or leaving and coming back would lift it.
  await anna.ask(core.setChannelOverwrite, { ...own, channelId: quiet, allow: react, deny: send })
  const seen = async () => (await cleo.community(communityId))?.channels.map(({ name }) => name)
  expect(await seen()).toEqual(['general', 'secret'])
  // Not banned, so that Cleo can come back.
  await anna.ask(core.removeMember, { communityId, userId: cleo.id, banned: false })
  await room.addMembers(anna, cleo)
  expect(await seen()).toEqual(['general'])
  // what was denied to them still is
  await expect(room.say(cleo, 'Hello again')).rejects.toThrow("You can't send messages in this channel.")
})

test('only roles that moderate or manage give a rank, and nobody can raise a role above their own', async () => {
  const { anna, ben, cleo, communityId, perms } = await gather()
  const make = (name: string, more: Partial<core.PermsView> = {}) =>
    anna.ask(core.saveRole, { communityId, name, perms: { ...perms, ...more } })
  const give = (who: Person, { id }: Person, roleId: number) =>
    who.ask(core.setMemberRole, { communityId, userId: id, roleId, given: true })
  // Made one after the other, as the order decides the ranks: Gardeners get 998, Late moderators
  // 997.
  const [gardener, late] = [await make('Gardeners'), await make('Late moderators', { kick: true, manageRoles: true })]
  const dora = await Person.create('Dora', node)
  await new Room(communityId, '').addMembers(anna, dora)
  await give(anna, cleo, gardener)
  await give(anna, dora, late)
  const membersFor = async (who: Person) => {
    await who.ask(core.sync)
    const { members = [] } = await who.ask(core.membersUpdate, { communityId, token: '' })
    return (one: Person) => members.find(({ userId }) => userId === one.id)
  }
  const seen = await membersFor(dora)
  // Cleo's role ranks above Dora's by number, 998 to 997, but it neither moderates nor manages, so
  // it doesn't protect her. Ben's does, and Anna is the owner.
  expect([cleo, ben, anna].map((one) => seen(one)?.canTimeout)).toEqual([true, false, false])
  const offered = async ({ id }: Person) => {
    const { roles } = await dora.ask(core.moderation, { communityId, userId: id })
    return roles.flatMap(({ canGive, name }) => (canGive ? name : []))
  }
  // Both offered roles have higher numbers than Dora's own, yet give no rank. Managers and her own
  // role aren't offered.
  expect(await offered(anna)).toEqual(['Readers', 'Gardeners'])
  await give(dora, anna, gardener)
  await dora.ask(core.setTimeout, { communityId, userId: cleo.id, seconds: 60, reason: '' })
  await expect(give(dora, ben, late)).rejects.toThrow("You don't have the permission")

  // the older role begins to moderate, and gets a rank below hers
  const more = { communityId, roleId: gardener, name: 'Gardeners', perms: { ...perms, kick: true } }
  // With `kick` the role's 998 would count and stand above Dora's 997, so the node doesn't let it
  // keep its place: it gets one below the lowest, 996.
  await dora.ask(core.saveRole, more)
  expect((await membersFor(dora))(cleo)?.canKick).toBe(true)
  expect((await membersFor(cleo))(dora)?.canKick).toBe(false)
})

test('two people who change one role or channel at once both keep what they changed', async () => {
  const { anna, ben, communityId, room, perms, readers } = await gather()
  const save = (person: Person, changes: Partial<core.PermsView>, name = 'Readers') =>
    person.ask(core.saveRole, { communityId, roleId: readers, name, perms: { ...perms, ...changes } })
  // Ben made Readers, so Anna's page needs it first: without it her `before` would be empty.
  await anna.ask(core.sync)
  // Both forms carry the whole role, yet each differs from its `before` only in that person's own
  // changes. Ben sends the old name, which counts as untouched and doesn't undo `Guests`.
  await Promise.all([save(anna, { kick: true }, 'Guests'), save(ben, { manageChannels: true })])
  await anna.ask(core.sync)
  const { roles } = await anna.ask(core.moderation, room)
  expect(roles.find(({ roleId }) => roleId === readers)).toMatchObject({
    name: 'Guests',
    perms: { kick: true, manageChannels: true },
  })
  const allow = (person: Person, mask: number) =>
    person.ask(core.setChannelOverwrite, { ...room, kind: 'role', targetId: String(readers), allow: mask, deny: 0 })
  // Both start from an empty overwrite, so the node merges `view` and `send`. They have to go at
  // once: had Ben's page known of `view` already, sending `send` alone would mean taking `view`
  // away.
  await Promise.all([allow(anna, view), allow(ben, send)])
  await anna.ask(core.sync)
  const { overwrites } = await anna.ask(core.channelOverwrites, room)
  expect(overwrites.map((overwrite) => overwrite.allow)).toEqual([view | send])
})

test('somebody in a timeout can’t change names or topics, and slow mode has a longest time', async () => {
  const { anna, ben, communityId, room } = await gather()
  // Tried before the timeout, which could otherwise be the reason for the refusal.
  await expect(ben.ask(core.setSlowMode, { ...room, slowModeSeconds: 4_000_000_000 })).rejects.toThrow(
    'at most 6 hours',
  )
  await anna.ask(core.setTimeout, { communityId, userId: ben.id, seconds: 60, reason: '' })
  const nickname = { communityId, userId: ben.id, nickname: 'I write anyway' }
  // It's Ben's own nickname, and he is a manager: neither helps during a timeout.
  await expect(ben.ask(core.setNickname, nickname)).rejects.toThrow("You're in a timeout")
  await expect(ben.ask(core.setChannelTopic, { ...room, topic: 'so' })).rejects.toThrow("You're in a timeout")
})

test('a community can’t hold up the pages of its members by a thousand roles for each, and as many channels', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  // 30 lines with 130 mentions each, 3900 in all, of the member who is about to have a thousand
  // roles.
  for (let i = 0; i < 30; i++) await room.say(anna, `<@${ben.id}>`.repeat(130))
  // Ben is away while the rows are written, and takes them all in when he opens again.
  ben.close()
  const { communityId } = room
  const roleIds = Array.from({ length: 1000 }, (_, i) => i + 1)
  await node.alter((rows) => {
    for (const id of roleIds)
      rows.put(communityId, role, String(id), { name: 'r', rank: id, permissions: 0, color: id })
    const known = rows.read(communityId, member, ben.id)
    if (known) rows.put(communityId, member, ben.id, { ...known, roleIds })
    for (const id of roleIds.map(() => randomId())) rows.put(channelScope(communityId, id), channel, id, newChannel)
  })
  await ben.open()
  await ben.ask(core.sync)
  // The 1000 new channels and the one the room began with. Without this check a page that hadn't
  // taken them in would pass as fast.
  expect((await ben.community(communityId))?.channels.length).toBeGreaterThan(1000)
  const refresh = () => Promise.all([ben.communities(), room.lines(ben)])
  expect(await shortestMs(refresh)).toBeLessThan(300)
})

test('nor can its members, by hundreds of devices and a new nickname every second', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  const { communityId } = room
  await room.addMembers(anna, ben)
  for (let i = 0; i < 5; i++) {
    const eve = await Stranger.create(node.address)
    await eve.join(await anna.ask(core.createInvite, { ...room, validDays: 1 }))
    await eve.resync()
    const known = eve.copy.communities.get(communityId)?.get(profile, eve.id)?.profile
    if (!known) throw new Error('no Eve')
    // 200 devices for each of five members, 1000 together, all in profiles signed by their owners.
    const devices = await Promise.all(Array.from({ length: 200 }, async () => (await newDevice()).listed))
    const changed = { ...known, number: 2, devices: [...known.devices, ...devices] }
    await eve.links.syncProfile(node.address, await signProfile(eve.owner, changed))
  }
  await node.alter((rows) => {
    for (const id of Array.from({ length: 990 }, randomId))
      rows.put(channelScope(communityId, id), channel, id, newChannel)
  })
  await ben.ask(core.sync)
  // The first listing isn't timed: what counts is the work that a new nickname causes.
  await ben.communities()
  const times: number[] = []
  for (const nickname of ['A', 'B', 'C', 'D', 'E']) {
    await anna.ask(core.setNickname, { communityId, userId: anna.id, nickname })
    await ben.ask(core.sync)
    // Started after `sync`, so it times just the listing and not the way from the node.
    const start = performance.now()
    await ben.communities()
    times.push(performance.now() - start)
  }
  // The fastest of five, so that a chance pause of the machine doesn't fail the test.
  expect(Math.min(...times)).toBeLessThan(80)
})

test('a manager can’t keep a community from moving by opening a channel to thousands of single members', async () => {
  const { anna, ben, cleo, room } = await gather()
  const scope = channelScope(room.communityId, room.channelId)
  await node.alter((rows) => {
    const row = rows.read(scope, channel, room.channelId)
    const single = () => ({ kind: 'member' as const, targetId: randomId(), allow: react, deny: 0 })
    // Exactly as many as the node allows in one channel, each for a different random id.
    if (row) rows.put(scope, channel, room.channelId, { ...row, overwrites: Array.from({ length: 1000 }, single) })
  })
  await ben.ask(core.sync)
  const open = { ...room, kind: 'member' as const, targetId: cleo.id, allow: react, deny: 0 }
  // Cleo's would be the 1001st. The node compares with the larger of 1000 and the present number,
  // so a full channel can still be edited, but not grow.
  await expect(ben.ask(core.setChannelOverwrite, open)).rejects.toThrow('too large')
  const next = await node.startAnother()
  // Even with its fullest channel the community must still fit through a move, which would reject
  // here if it failed.
  await anna.ask(core.moveCommunity, { ...room, serverAddress: next.address })
  await next.end()
})
