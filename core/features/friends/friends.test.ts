/*
 * Runs friendships end to end between two nodes started once for all tests, so each test makes its
 * own people and rooms to stay apart from the others. People act through their pages, which store
 * a change at their home node and then tell the other person's node. The lists are therefore
 * polled wherever a change still has to travel, and read directly where the awaited call has
 * already settled it. Strangers skip the page and send words straight to a node, which shows what
 * the node itself accepts, refuses or limits.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { Stranger } from '../../../tests/stranger'
import { randomId } from '../../model/ids'
import { profile } from '../../model/rows'
import { friend, tellFriend } from './model'

let node: TestNode
let far: TestNode
beforeAll(async () => {
  node = await TestNode.start()
  far = await node.startAnother()
})
// `far` was started from `node`, so it ends first.
afterAll(async () => {
  await far.end()
  await node.end()
})

const addressOf = ({ account }: Person) => `${account.id}::${account.serverAddress}`
/**
 * Entries come sorted by name, because `core.friends` sorts them, so the expected arrays depend on
 * that order. People with relation "none" are left out, and blocked ones appear as "blocked".
 */
const relations = async (person: Person) =>
  (await person.ask(core.friends)).map(({ name, relation }) => `${name}: ${relation}`)
const statusOf = async (person: Person, other: Person) =>
  (await person.ask(core.statuses)).find(({ userId }) => userId === other.id)?.status
const picture = (color: number) => {
  // the smallest GIF, of one colour
  const bytes = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')
  // A GIF starts with a signature of 6 bytes and a screen descriptor of 7, so index 13 is the
  // first byte after them, where a global colour table begins if there is one.
  bytes[13] = color
  return new Uint8Array(bytes)
}

test('two people at two nodes become friends, see each other change, and part while one node is away', async () => {
  const anna = await Person.create('Anna', node)
  const ben = await Person.create('Ben', far)
  await anna.ask(core.addFriend, { address: addressOf(ben) })
  expect(await relations(anna)).toEqual(['Ben: outgoing'])
  await expect.poll(() => relations(ben)).toEqual(['Anna: incoming'])
  // Reading the news also empties it, so a second call would not return this request again.
  expect(await ben.ask(core.friendNews)).toMatchObject([{ name: 'Anna', kind: 'request' }])
  expect(await statusOf(anna, ben)).toBeUndefined()

  await ben.ask(core.acceptFriend, { userId: anna.id })
  await expect.poll(() => relations(anna)).toEqual(['Ben: friend'])
  // Anna gets "accepted" because her row has `asked` set. Ben's row hasn't, so accepting gives him
  // no news about his own answer.
  expect(await anna.ask(core.friendNews)).toMatchObject([{ name: 'Ben', kind: 'accepted' }])
  await expect.poll(() => statusOf(anna, ben)).toBe('online')
  await expect.poll(() => statusOf(ben, anna)).toBe('online')
  // Both pages enter the direct conversation by themselves and without inviting, so there is one
  // community, nobody is pending and neither has an invitation.
  expect(await anna.communities()).toMatchObject([{ kind: 'direct', name: 'Ben', pendingNames: [] }])
  expect([await anna.ask(core.checkInvites), await ben.ask(core.checkInvites)]).toEqual([[], []])

  await ben.ask(core.setStatus, { status: 'dnd' })
  await ben.ask(core.setDisplayName, { name: 'Benno' })
  await ben.ask(core.setAvatar, { picture: picture(1) })
  // `hasBanner` is false here, yet the card must show true, since a banner picture is passed
  // along. Without a picture, as further below, false stands.
  await ben.ask(core.setProfile, { about: 'I grow beans', color: 0x3ddc97, banner: picture(1), hasBanner: false })
  await expect.poll(() => statusOf(anna, ben)).toBe('dnd')
  await expect.poll(() => relations(anna)).toEqual(['Benno: friend'])
  const card = () => anna.ask(core.profile, { userId: ben.id })
  await expect.poll(card).toMatchObject({ about: 'I grow beans', color: 0x3ddc97, hasBanner: true, relation: 'friend' })
  expect(await anna.ask(core.avatar, { userId: ben.id })).toEqual(picture(1))
  expect(await anna.ask(core.bannerPicture, { userId: ben.id })).toEqual(picture(1))
  await ben.ask(core.setProfile, { about: '', banner: undefined, hasBanner: false })
  await expect.poll(card).toMatchObject({ about: '', hasBanner: false })
  expect(await anna.ask(core.avatar, { userId: ben.id })).toEqual(picture(1))

  // With Ben's node down, Anna's row turns to "none" and keeps its unsent change. Her list hides
  // such a row at once, while Ben's node knows nothing yet.
  await far.kill()
  await anna.ask(core.dropFriend, { userId: ben.id })
  expect(await relations(anna)).toEqual([])
  // Anna's page must be closed before the node returns, or it could deliver the ending before Ben
  // is seen still having her as a friend. The ending waits in her row at her home node until she
  // opens again.
  anna.close()
  await far.start()
  await ben.ask(core.sync)
  expect(await relations(ben)).toEqual(['Anna: friend'])
  await anna.open()
  await expect.poll(() => relations(ben)).toEqual([])
})

test('two who ask each other are friends at once; declined and withdrawn requests vanish', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  // The order doesn't matter. If one request has arrived, the other person's own request accepts
  // it; if both rows are already "outgoing", an arriving "ask" counts as a yes.
  await Promise.all([
    anna.ask(core.addFriend, { address: addressOf(ben) }),
    ben.ask(core.addFriend, { address: addressOf(anna) }),
  ])
  await expect.poll(() => relations(anna)).toEqual(['Ben: friend'])
  await expect.poll(() => relations(ben)).toEqual(['Anna: friend'])
  await expect(anna.ask(core.addFriend, { address: addressOf(ben) })).rejects.toThrow("You're already friends.")

  const cleo = await Person.create('Cleo', node)
  // Anna first declines, then Cleo withdraws. Both use `dropFriend`, and the second round also
  // shows that a declined person can ask again.
  for (const who of [anna, cleo]) {
    await cleo.ask(core.addFriend, { address: addressOf(anna) })
    await expect.poll(() => relations(anna)).toEqual(['Ben: friend', 'Cleo: incoming'])
    await who.ask(core.dropFriend, { userId: who === anna ? cleo.id : anna.id })
    await expect.poll(() => relations(anna)).toEqual(['Ben: friend'])
    await expect.poll(() => relations(cleo)).toEqual([])
  }
})

test('a blocked friend sees the friendship end, asks again, and hears nothing', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  await anna.ask(core.addFriend, { address: addressOf(ben) })
  await ben.ask(core.acceptFriend, { userId: anna.id })
  await expect.poll(() => relations(anna)).toEqual(['Ben: friend'])
  await anna.ask(core.blockPerson, { userId: ben.id })
  await expect.poll(() => relations(ben)).toEqual([])
  // The call succeeds although Ben is blocked: Anna's node drops the request without an error, so
  // he can't tell.
  await ben.ask(core.addFriend, { address: addressOf(anna) })
  // they have no community or conversation in common any more, but the list still has his name
  expect(await relations(anna)).toEqual(['Ben: blocked'])
  // Unblocking brings nothing back, because the request was never stored for Anna, while Ben's
  // stays "outgoing".
  await anna.ask(core.setBlocked, { userId: ben.id, blocked: false })
  expect(await relations(ben)).toEqual(['Anna: outgoing'])
  expect(await relations(anna)).toEqual([])
})

/** Sends a request or answer directly, as an altered page could. */
test('a former home node can’t ask for or end friendships in somebody’s name', async () => {
  const [[anna, cleo], ben] = await Promise.all([Person.gather(node, 'Anna', 'Cleo'), Person.create('Ben', far)])
  const room = await Room.create(anna)
  await room.addMembers(anna, ben, cleo)
  await ben.ask(core.addFriend, { address: addressOf(cleo) })
  await cleo.ask(core.sync)
  await cleo.ask(core.acceptFriend, { userId: ben.id })
  await expect.poll(() => relations(ben)).toEqual(['Cleo: friend'])
  // From here on `far` is Ben's former home, and his page must not let it decide for him.
  await ben.ask(core.moveAccount, { serverAddress: node.address })
  const profiles = await node.alter((rows) => new Map(rows.list(room.communityId, profile)))
  await far.alter((rows) => {
    const invent = ({ id }: Person, relation: 'outgoing' | 'none') => {
      const known = profiles.get(id)
      if (!known) throw new Error('unknown')
      // The rows are newer than the real ones and carry an unsent change, so their age wouldn't
      // stop them. If Ben's page took them over, it would send Anna an "ask" and Cleo an "end".
      const changed = { relation, since: Date.now(), asked: true, unsentChange: randomId(), conversationPending: false }
      rows.put(ben.id, friend, id, { person: known, ...changed })
    }
    invent(anna, 'outgoing')
    invent(cleo, 'none')
  })
  // a real request that is brought to the former home arrives after the invented ones
  const eve = await Stranger.create(far.address)
  await say('ask', ben.id, eve, far.address)
  await expect.poll(() => relations(ben)).toEqual(['Cleo: friend', 'Eve: incoming'])
  expect(await relations(cleo)).toEqual(['Ben: friend'])
  expect(await relations(anna)).toEqual([])
})

/**
 * `address` has to be a node that knows the account `to`. Its default is evaluated at each call,
 * which matters because `node` is only set in `beforeAll`.
 */
const say = async (word: 'yes' | 'ask', to: string, { id, links }: Stranger, address = node.address) => {
  await links.ask(address, tellFriend, { accountId: to, word })
  return id
}

test('an answer without a request is refused, and a flood of requests pushes out only requests of accounts that are as new', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const anybody = () => Stranger.create(node.address)
  await expect(say('yes', anna.id, await anybody())).rejects.toThrow('There is no friend request from them.')
  await ben.ask(core.startConversation, { addresses: [addressOf(anna)], name: 'Choir' })
  const first = await say('ask', anna.id, await anybody())
  // With `first` this makes 101 requests for 100 places. At the last one the surplus is 100 + 1 -
  // 100 = 1, so one row goes, and it must not be the oldest. Each comes from a new stranger, so no
  // sender's own limit is reached.
  for (let i = 0; i < 100; i++) await say('ask', anna.id, await anybody())
  await anna.ask(core.sync)
  const requests = await anna.ask(core.friends)
  expect(requests).toHaveLength(100)
  expect(requests.some(({ id }) => id === first)).toBe(true)
  // The invitation to Ben's conversation, sent before the flood, has to survive it.
  expect(await anna.ask(core.checkInvites)).toHaveLength(1)
})

test('an account can move though strangers with large profiles have asked it', async () => {
  const anna = await Person.create('Anna', node)
  for (let i = 0; i < 80; i++) {
    // A name of 30,000 characters stays below the 40 * 1024 bytes allowed for a friend's row, but
    // 80 of them make 2.4 million characters to move.
    const eve = await Stranger.create(node.address, { name: 'x'.repeat(30_000) })
    await eve.links.ask(node.address, tellFriend, { accountId: anna.id, word: 'ask' })
    eve.links.dispose()
  }
  await expect.poll(() => relations(anna)).toHaveLength(80)
  await anna.ask(core.moveAccount, { serverAddress: far.address })
  await anna.ask(core.sync)
  expect(await relations(await anna.onNewDevice())).toHaveLength(80)
})

test('a new account can ask 20 people a day', async () => {
  const paced = await node.startAnother({ VELWYN_NODE_PACE: '' })
  try {
    const eve = await Stranger.create(paced.address)
    const people = await Promise.all(Array.from({ length: 21 }, () => Stranger.create(paced.address)))
    const asked = people.map(async (person) => {
      // The node refuses requests to accounts it doesn't know, so each recipient connects before
      // being asked.
      await person.links.to(paced.address)
      await say('ask', person.id, eve, paced.address)
    })
    // The requests run at the same time, so any of the 21 may be the one beyond 20. The limit of
    // 60 a minute isn't reached.
    const refused = (await Promise.allSettled(asked)).filter(({ status }) => status === 'rejected')
    expect(refused).toMatchObject([{ reason: { message: 'too many invites and friend requests; wait a minute' } }])
  } finally {
    await paced.end()
  }
})

test('invisible characters, and those that turn text around, are removed from names', async () => {
  const [anna, eve] = await Person.gather(node, 'Anna', 'Eve')
  const room = await Room.create(anna)
  await room.addMembers(anna, eve)
  const shown = async (name: string) => {
    await eve.ask(core.setDisplayName, { name })
    await anna.ask(core.sync)
    return (await anna.ask(core.memberNames, room)).find(({ id }) => id === eve.id)?.name
  }
  // The direction mark and the line break go, but the joiner inside the emoji has to stay, or it
  // would fall apart into two.
  expect(await shown('\u202Eevil\nEve 👩‍🌾')).toBe('evilEve 👩‍🌾')
  // Nothing visible is left of these names, so the first 8 characters of the account's id are
  // shown instead.
  for (const hidden of ['\u200B\u2060', '\u3164', '\u2800 \u00AD']) {
    expect(await shown(hidden)).toBe(eve.id.slice(0, 8))
  }
})
