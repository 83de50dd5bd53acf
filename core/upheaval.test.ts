/**
 * Short random rounds: nodes are killed, restored and left by their community, while people write, talk, connect and
 * disconnect. Afterwards everybody has to see the same, be able to write, and be in a call if their page says so. VELWYN_SEED=…
 * plays another round, VELWYN_ROUNDS=… several; a round that fails names its seed.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../src/core_bridge/core'
import { Person, Room, TestNode } from '../tests/core_people'

const firstSeed = Number(process.env.VELWYN_SEED ?? 93000)
/**
 * A seed without a number of rounds plays one round. With neither variable set, the seeds are
 * 93000, 93001 and 93002.
 */
const rounds = Number(process.env.VELWYN_ROUNDS ?? (process.env.VELWYN_SEED ? 1 : 3))
const mostEvents = 12
const longestMs = 150_000
const settled = { timeout: 40_000, interval: 200 }

let nodes: readonly TestNode[]
beforeAll(async () => {
  const first = await TestNode.start()
  nodes = [first, await first.startAnother()]
})
afterAll(async () => {
  for (const node of [...nodes].reverse()) await node.end()
})

/** Random numbers from 0 up to `sides`, which isn't included. They are always the same for a seed. */
const dice = (seed: number) => {
  let state = seed
  return (sides: number) => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the number unsigned, since a negative remainder couldn't index an array in
    // `pick`.
    return ((mixed ^ (mixed >>> 14)) >>> 0) % sides
  }
}

/**
 * Fills the caller's `happened` instead of returning a list, so that the events are still known
 * when it throws. A seed repeats the same rolls in the same order, though timing may still change
 * what they lead to.
 */
const play = async (seed: number, happened: string[]) => {
  const roll = dice(seed)
  const pick = <T>(all: readonly T[]) => all[roll(all.length)] as T
  const [here, there] = nodes as [TestNode, TestNode]
  const people = await Promise.all([
    Person.create('Anna', here),
    Person.create('Ben', here),
    Person.create('Cleo', there),
  ])
  const [anna] = people
  const room = await Room.create(anna)
  await room.addMembers(anna, ...people.slice(1))
  const cleo = people[2]
  const { communityId } = room
  const channel = { communityId, name: 'news', encrypted: false, isPrivate: false, roleIds: [] }
  const news = new Room(communityId, await anna.ask(core.createChannel, channel))
  await anna.ask(core.setChannelKind, { ...news, kind: 'announcement' })
  const voice = { communityId, name: 'lounge', isPrivate: false, roleIds: [] }
  const lounge = { communityId, channelId: await anna.ask(core.createVoiceChannel, voice) }
  const echo = await Room.create(cleo, { name: 'Echo' })
  await cleo.ask(core.sync)
  const into = { targetCommunityId: echo.communityId, targetChannelId: echo.channelId }
  await cleo.ask(core.followChannel, { ...news, ...into })
  const open = new Set<Person>(people)
  const written: string[] = []
  /**
   * Nodes with a backup, and whether that was made while the community was there. If not, it is useless once the community has
   * moved there.
   */
  const backedUp = new Map<TestNode, boolean>()
  let keeper = here
  /** The keeper was restored, so messages may be lost. */
  let isLossy = false

  // Four of the ten entries write, so about two in five events do. Each returns its line for the
  // log, or '' if it can't happen now, which still uses up one of the twelve turns.
  const events: readonly (() => Promise<string>)[] = [
    ...Array.from({ length: 4 }, () => async () => {
      const person = pick(people)
      if (!open.has(person)) return ''
      const text = `${person.name} ${written.length}`
      // Only a text that was queued is expected at the end. The flush below isn't awaited, so the
      // next event may interrupt the sending.
      await room.queue(person, text)
      written.push(text)
      // fails if the page is closed before it has answered
      person.ask(core.flushOutbox).catch(() => {})
      return `${text} is written`
    }),
    async () => {
      const node = pick(nodes)
      await node.kill()
      await wait(roll(300))
      await node.start()
      return `${nodes.indexOf(node)} is killed`
    },
    async () => {
      const person = pick(people)
      if (open.delete(person)) person.close()
      else {
        await person.open()
        open.add(person)
      }
      return `${person.name} ${open.has(person) ? 'comes' : 'goes'}`
    },
    async () => {
      const person = pick(people)
      if (!open.has(person)) return ''
      return `${person.name} talks ${await person.ask(core.voiceJoin, lounge).then(() => '', String)}`
    },
    async () => {
      const node = pick(nodes)
      await node.backUp()
      backedUp.set(node, node === keeper)
      return `${nodes.indexOf(node)} is backed up`
    },
    async () => {
      const node = pick(nodes)
      if (!backedUp.has(node)) return ''
      // Only a restore of the keeper counts, and it counts for the rest of the round, even if the
      // community moves on.
      isLossy ||= node === keeper
      await node.restore()
      return `${nodes.indexOf(node)} is restored`
    },
    async () => {
      if (!open.has(anna)) return ''
      const to = keeper === here ? there : here
      const asked = { communityId: room.communityId, serverAddress: to.address }
      // Not awaited yet, so that a kill can fall into the middle of the move. A refusal becomes
      // text at once, which keeps it from being an unhandled rejection in the meantime and from
      // ending the round.
      const moving = anna.ask(core.moveCommunity, asked).then(() => '', String)
      if (roll(2) === 0) {
        // interrupt the move somewhere
        await wait(roll(200))
        const node = pick(nodes)
        await node.kill()
        await node.start()
      }
      const failed = await moving
      let address: string | undefined
      // An interrupted move may have failed or gone through, whatever its answer says, so Anna's
      // page is asked until it gives an address. An error counts as no address yet.
      const findKeeper = async () => {
        address = (await anna.community(room.communityId).catch(() => undefined))?.serverAddress
        return address
      }
      await expect.poll(findKeeper, settled).toBeDefined()
      keeper = address === here.address ? here : there
      // Example: node 1 is backed up while the community is at node 0, which stores false. When
      // the community comes to node 1, the entry goes, and a restore of node 1 does nothing until
      // its next backup. An entry with true stays.
      if (!backedUp.get(keeper)) backedUp.delete(keeper)
      return `it moves to ${nodes.indexOf(to)} ${failed}, and is at ${nodes.indexOf(keeper)}`
    },
  ]
  for (let i = 0; i < mostEvents; i++) happened.push(await pick(events)())

  for (const person of people) if (!open.has(person)) await person.open()
  for (const person of people) {
    happened.push(`${person.name} writes at last`)
    await expect.poll(() => room.say(person, `${person.name} is there`).then(() => true, String), settled).toBe(true)
  }
  // A failed read becomes a list with its error, so it counts as a difference and the poll tries
  // again.
  const seen = () => Promise.all(people.map((person) => room.texts(person).catch((error) => [String(error)])))
  /** What somebody wrote at a restored node gets another key at the new one, so its author is asked first. */
  const sendAgain = async (person: Person) => {
    for (const { localId, error } of await person.ask(core.outbox))
      if (error) await person.ask(core.sendQueued, { localId }).catch(() => {})
  }
  // After a lossy round only the last texts are required, since they were written after every
  // restore. The three lists must be equal either way.
  const wanted = [...(isLossy ? [] : written), ...people.map(({ name }) => `${name} is there`)]
  await expect
    .poll(async () => {
      await Promise.all(people.map(sendAgain))
      const [hers = [], ...others] = await seen()
      const missing = wanted.filter((text) => !hers.includes(text))
      const compared = others.map((texts) => (texts.join() === hers.join() ? 'the same' : [hers, texts]))
      return { missing, compared }
    }, settled)
    .toEqual({ missing: [], compared: ['the same', 'the same'] })
  // The names come in the order of `people`, which is alphabetical, so they can be compared with
  // the sorted names from `seenTalking`.
  const talking = async () => {
    const statuses = await Promise.all(people.map((person) => person.ask(core.voiceStatus)))
    return people.flatMap(({ name }, i) => (statuses[i]?.inVoice && statuses[i].endReason === '' ? name : []))
  }
  const seenTalking = async (person: Person) => {
    const rooms = await person.ask(core.voiceRooms, { communityId })
    return rooms.flatMap((room) => room.people.map(({ name }) => name)).sort()
  }
  await expect
    .poll(async () => ({ talking: await talking(), seen: await Promise.all(people.map(seenTalking)) }), settled)
    .toSatisfy(({ talking, seen }) => seen.every((names: string[]) => names.join() === talking.join()))
  // The announcement has to reach Cleo's community through the follow that was set up before the
  // events.
  await news.say(anna, 'announced')
  await expect.poll(() => echo.texts(cleo), settled).toContain('announced')
  for (const person of people) person.close()
}

test.each(Array.from({ length: rounds }, (_, i) => firstSeed + i))(
  'everybody sees the same after round %i',
  async (seed) => {
    const happened: string[] = []
    try {
      // The timer doesn't keep the process alive, and the race handles its late rejection if the
      // round ends first. A round that hangs isn't stopped, only no longer waited for.
      const hung = wait(longestMs, undefined, { ref: false }).then(() => Promise.reject(new Error('it hangs')))
      await Promise.race([play(seed, happened), hung])
    } catch (error) {
      throw new Error(`VELWYN_SEED=${seed}\n${happened.filter(Boolean).join('\n')}`, { cause: error })
    }
  },
)
