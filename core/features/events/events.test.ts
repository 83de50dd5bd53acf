/*
 * Runs planned events end to end: people save and read them through the page's operations, against
 * a real node. One node serves the whole file, and each test gathers its own people and room, so
 * events of one test don't show up in another. Tests that kill the shared node must start it
 * again, since later ones depend on it; the test with a wrong clock uses a separate node. Times
 * are taken from the real clock, so some tests wait for an event to begin.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import type { Refusal } from '../../../src/core_bridge/native_core'
import { Person, Room, TestNode } from '../../../tests/core_people'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

const hour = 3600_000
const day = 24 * hour

interface Planned {
  readonly eventId?: string
  readonly title?: string
  readonly description?: string
  readonly place?: string
  readonly channelId?: string
  readonly start?: number
  readonly end?: number
  readonly known?: core.EventItemView
}

/**
 * Saves an event that is valid by default: an hour ahead, without an end, in the garden or in the
 * given channel. `planned` is spread last, so a test names only what matters to it. With an
 * `eventId` it changes that event, and the defaults then count as values the person entered,
 * unless `known` shows they are unchanged.
 */
const save = (person: Person, communityId: string, planned: Planned) =>
  person.ask(core.saveEvent, {
    communityId,
    eventId: undefined,
    title: 'Digging',
    description: '',
    place: planned.channelId ? '' : 'Garden',
    channelId: undefined,
    start: Date.now() + hour,
    end: undefined,
    cover: undefined,
    coverRemoved: false,
    known: undefined,
    ...planned,
  })

/**
 * Syncs first, so that the answer includes what another person has just saved.
 */
const events = async (person: Person, communityId: string) => {
  await person.ask(core.sync)
  return person.ask(core.scheduledEvents, { communityId, fresh: true })
}

test('an event starts when its author said, even if the clock of its node is wrong', async () => {
  // Node imports this small module before the program itself. It replaces `Date.now` with one that
  // adds 3,600,000 ms, so the node's clock is an hour ahead of the test's.
  const clockAhead = `data:text/javascript,const%20now=Date.now;Date.now=()=>now()+${hour}`
  const ahead = await node.startAnother({ NODE_OPTIONS: `--import=${clockAhead}` })
  const [anna, ben] = await Person.gather(ahead, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await anna.ask(core.sync)
  // A whole minute, 10 to 11 minutes from now: at 12:00:30 this gives 12:11, and the end below is
  // 12:31. The node's clock then reads 13:00:30, so it would refuse the event as over if the times
  // weren't converted for it.
  const start = Math.ceil(Date.now() / 60_000 + 10) * 60_000
  const times = { start, end: start + hour / 3 }
  const eventId = await save(anna, room.communityId, times)
  expect(await events(ben, room.communityId)).toMatchObject([{ ...times, live: false }])
  const [known] = await events(anna, room.communityId)
  await save(anna, room.communityId, { ...times, eventId, known, title: 'Planting' })
  await ahead.kill()
  ben.close()
  await ben.open()
  // The node is down and Ben's page has been reopened, so this answer has to come from what his
  // device stored, including the new title.
  const shown = await ben.ask(core.scheduledEvents, { communityId: room.communityId, fresh: false })
  expect(shown).toMatchObject([{ ...times, title: 'Planting' }])
  await ahead.end()
})

test('people who are interested in an event are reminded once on each device when it starts, also while the node is off', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  await save(anna, communityId, { title: 'Later' })
  // Three seconds leave room to check below that the event isn't live yet, and to kill the node
  // before it begins.
  const eventId = await save(anna, communityId, { start: Date.now() + 3000 })
  // The order is by start, not by when the events were saved: `Later` was saved first.
  expect((await events(ben, communityId)).map(({ title, live }) => [title, live])).toEqual([
    ['Digging', false],
    ['Later', false],
  ])
  await ben.ask(core.setEventInterest, { communityId, eventId, meInterested: true })
  expect(await events(anna, communityId)).toMatchObject([{ interested: 1, meInterested: false }, { interested: 0 }])
  await node.kill()
  // Drops what was announced so far. With the node dead, the event awaited next can only come from
  // the page's own timer.
  ben.events.length = 0
  await expect.poll(() => ben.events).toContain(`events:${communityId}`)
  // Asks twice at once: the two answers together must hold one reminder, not one each.
  const asked = await Promise.all([ben.ask(core.dueReminders), ben.ask(core.dueReminders)])
  expect(asked.flat()).toMatchObject([{ communityName: 'Garden', event: { title: 'Digging', live: true } }])
  expect(await anna.ask(core.dueReminders)).toEqual([])
  ben.close()
  await ben.open()
  // The reminder was stored on the device, so reopening the page while the event is still live
  // doesn't bring it back.
  expect(await ben.ask(core.dueReminders)).toEqual([])
  await node.start()
})

test('two people change one event and both changes stay; an event in a private channel is hidden from everybody else', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  const { communityId } = room
  const eventId = await save(anna, communityId, {})
  const [known] = await events(anna, communityId)
  if (!known) throw new Error('the event is gone')
  const { title, place, start } = known
  await save(anna, communityId, { eventId, title, place, start, description: 'Bring a spade', known })
  // This save still carries the old `known`, as if its dialog had been open during the save before
  // it. Its description equals the one in `known`, so it counts as untouched and `Bring a spade`
  // stays; the title differs, so it wins.
  await save(anna, communityId, { eventId, title: 'Planting', place, start, known })
  expect(await events(ben, communityId)).toMatchObject([{ title: 'Planting', description: 'Bring a spade' }])

  await ben.ask(core.setEventInterest, { communityId, eventId, meInterested: true })
  const hidden = { communityId, name: 'board', isPrivate: true, roleIds: [] }
  const channelId = await anna.ask(core.createVoiceChannel, hidden)
  // Moving the event to the private channel hides it from Ben and also drops his interest, which
  // is why Anna sees a count of 0 below.
  await save(anna, communityId, { eventId, channelId })
  expect(await events(ben, communityId)).toEqual([])
  expect(await events(anna, communityId)).toMatchObject([{ channelName: 'board', interested: 0 }])
  const interest = ben.ask(core.setEventInterest, { communityId, eventId, meInterested: true })
  // A hidden event gives the same refusal as one that doesn't exist.
  await expect(interest).rejects.toThrow('no such event')
  await anna.ask(core.deleteEvent, { communityId, eventId })
  expect(await events(anna, communityId)).toEqual([])
})

test('events without permission or with impossible values are refused', async () => {
  const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
  const room = await Room.create(anna)
  await room.addMembers(anna, ben)
  await expect(save(ben, room.communityId, {})).rejects.toThrow("You can't manage this community's events.")
  const now = Date.now()
  // Each entry changes the valid defaults of `save` just enough to break one rule. The default
  // start is an hour ahead, so an end 40 days from now exceeds the 31 days. The last one started
  // two hours ago without an end; it counts as an hour long, so it ended an hour ago.
  const refused: readonly (readonly [Planned, Refusal])[] = [
    [{ title: ' ' }, "An event's title is 1 to 100 characters."],
    [{ description: 'x'.repeat(1001) }, "An event's description and place are at most 1000 characters."],
    [{ place: ' ' }, 'Say where the event is: a voice channel, or a place or link.'],
    [{ channelId: room.channelId }, "an event's channel must be a voice channel of the community"],
    [{ start: now + day, end: now + hour }, 'An event ends after it starts.'],
    [{ end: now + 40 * day }, 'an event ends after its start, within 31 days'],
    [{ start: now + 400 * day }, 'an event can be at most a year ahead'],
    [{ start: now - 2 * hour }, 'that event is over already'],
  ]
  for (const [planned, refusal] of refused) {
    await expect(save(anna, room.communityId, planned)).rejects.toThrow(refusal)
  }
  expect(await events(anna, room.communityId)).toEqual([])
})

test('a bot hears when an event starts, also when that was while the node was off', async () => {
  const [anna] = await Person.gather(node, 'Anna')
  const room = await Room.create(anna, { encrypted: false })
  const { communityId, channelId } = room
  const rules = `name "Herald"\nabout ""\nwhen an event starts\n  send "It begins" in #${channelId}`
  const botId = await anna.ask(core.createNodeBot, { communityId, rules })
  await anna.ask(core.saveBot, { communityId, botId, rules, running: true })
  await save(anna, communityId, { start: Date.now() + 1000 })
  await expect.poll(() => room.texts(anna)).toEqual(['It begins'])

  await save(anna, communityId, { start: Date.now() + 1000 })
  await node.kill()
  // The start was set to a second ahead before the node was killed, so after this wait it has
  // passed while the node was off.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  await node.start()
  // Exactly two texts: the second start is reported late, and the first isn't repeated after the
  // restart.
  await expect.poll(() => room.texts(anna)).toEqual(['It begins', 'It begins'])
})
