/** Large communities: a new member can read and write immediately, while the list of members is still loading. */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addMembers, crowdOf } from '../scripts/bench/shared/crowd'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'
import { Guest } from '../tests/game_guests'
import { TcpLine } from '../tests/tcp_line'
import { category } from './model/rows'

/**
 * Size of the crowd added before the tests run. The first test expects exactly 800 + 3 = 803
 * members (the crowd, Anna, Zoe and Ben), so it depends on running before the tests that let more
 * people join this same community.
 */
const many = 800

let node: TestNode
let anna: Person
let room: Room
let open: Room
beforeAll(async () => {
  node = await TestNode.start()
  anna = await Person.create('Anna', node)
  room = await Room.create(anna)
  // Spreading the room carries over its communityId, so both channels lie in one community; the
  // fields after it override the room's own.
  const plaza = { ...room, name: 'plaza', encrypted: false, isPrivate: false, roleIds: [] }
  open = new Room(room.communityId, await anna.ask(core.createChannel, plaza))
  anna.close()
  await addMembers(await crowdOf(many, node), room.communityId, node)
  await anna.open()
})
afterAll(() => node.end())

/**
 * Makes a fresh invite through Anna's page, which therefore has to be open. It resolves once the
 * link is accepted, which doesn't mean that the newcomer has the list of members yet.
 */
const join = async (person: Person) => {
  const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })
  await person.ask(core.joinLink, { joinAddress })
}

const namesFor = async (person: Person) => {
  // A missing list counts as empty, so a poll on the names goes on instead of failing on
  // undefined.
  const { members = [] } = await person.ask(core.membersUpdate, { ...room, token: '' })
  return members.map(({ name }) => name)
}

test('a new member can read and write at once, sees who has written, and gets the whole list of members later', async () => {
  const [zoe, ben] = await Person.gather(node, 'Zoe', 'Ben')
  await join(zoe)
  await room.say(zoe, 'for those who are here')
  await open.say(zoe, 'welcome')
  await join(ben)
  await expect.poll(() => open.lines(ben)).toMatchObject([{ text: 'welcome', authorName: 'Zoe' }])
  // The count is checked once, without polling: it has to be right while the names, polled further
  // down, may still be loading.
  const shown = await ben.ask(core.communitiesUpdate, { token: '' })
  expect(shown.communities).toMatchObject([{ memberCount: many + 3 }])
  await Promise.all([room.say(ben, 'hello'), room.say(zoe, 'hello Ben'), open.say(ben, 'hello all')])
  for (const person of [ben, anna, zoe]) {
    // The two messages are sent at the same time and may land in either order, so the last two are
    // sorted before comparing.
    await expect.poll(async () => (await room.texts(person)).slice(-2).sort()).toEqual(['hello', 'hello Ben'])
  }
  await expect.poll(() => namesFor(ben)).toHaveLength(many + 3)
  expect(await namesFor(ben)).toEqual(expect.arrayContaining(['Anna', 'Ben', 'Member', 'Zoe']))
})

test('people see each other’s game tables before anybody has written since the last one joined', async () => {
  const [zoe] = await Person.gather(node, 'Zoe')
  await join(zoe)
  const lounge = { ...room, name: 'Lounge', isPrivate: false, roleIds: [] }
  const place = { ...room, channelId: await anna.ask(core.createVoiceChannel, lounge) }
  const table = await new Guest(anna, place).start('chess')
  const guest = new Guest(zoe, place)
  await expect.poll(async () => (await guest.tables()).map(({ key }) => key.id)).toEqual([table])
})

test('the list of members becomes complete although the node or the page restarts while it is loading', async () => {
  const [carl, dora] = await Person.gather(node, 'Carl', 'Dora')
  await join(dora)
  // Dora's page closes right after joining, while Carl's stays open when the node is killed: one
  // case for each kind of restart.
  dora.close()
  await join(carl)
  await node.kill()
  await node.start()
  await dora.open()
  for (const person of [carl, dora]) {
    // Carl's message is awaited before Dora writes, so the order checked at the end is certain and
    // needs no sorting.
    await room.say(person, `from ${person.name}`)
    expect((await namesFor(person)).length).toBeGreaterThan(many)
  }
  await expect.poll(async () => (await room.texts(anna)).slice(-2)).toEqual(['from Carl', 'from Dora'])
})

test('the next new member gets the present members and names, not cached ones', async () => {
  const [emil, fay, gus] = await Person.gather(node, 'Emil', 'Fay', 'Gus')
  const knowsAll = async (person: Person) => {
    // Anna's list is the measure for the next line, where it is read once before polling starts.
    // Without this wait it could lack the newcomer, and the comparison would be made with an
    // outdated list.
    await expect.poll(() => namesFor(anna)).toContain(person.name)
    await expect.poll(async () => (await namesFor(person)).sort()).toEqual((await namesFor(anna)).sort())
  }
  await join(emil)
  await knowsAll(emil)
  await join(fay)
  // Between Emil's joining and Gus's, one name changes and one member goes. A list kept from
  // before would still show Fay and the plain "Emil", and so differ from Anna's.
  await emil.ask(core.setDisplayName, { name: 'Emil the Second' })
  await anna.ask(core.removeMember, { ...room, userId: fay.id, banned: false })
  await join(gus)
  await knowsAll(gus)
  expect(await namesFor(gus)).toContain('Emil the Second')
})

test('a community with megabytes of rows becomes complete although the line is cut while it arrives', async () => {
  const line = await TcpLine.open()
  const behind = await node.startBehind(line)
  const [owner, hal] = await Person.gather(behind, 'Owner', 'Hal')
  const large = await Room.create(owner)
  const joinAddress = await owner.ask(core.createInvite, { ...large, validDays: 1 })
  await behind.alter((rows) => {
    for (let i = 0; i < 300; i++)
      rows.put(large.communityId, category, String(i), { name: 'x'.repeat(10_000), position: i })
  })
  await Room.create(hal)
  owner.close()
  // two seconds for three megabytes
  line.bytesPerSecond = 1_500_000
  // Not awaited yet, so that the line can be cut after one second, when roughly half of the three
  // megabytes can have passed. The same promise must still resolve after the cut.
  const joined = hal.ask(core.joinLink, { joinAddress })
  await wait(1000)
  line.cut()
  line.bytesPerSecond = Number.POSITIVE_INFINITY
  await joined
  // Until Hal's page knows the community this is undefined, which fails the check and makes the
  // poll try again.
  await expect.poll(async () => (await hal.community(large.communityId))?.categories).toHaveLength(300)
  await behind.end()
})
