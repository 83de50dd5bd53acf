/*
 * Checks the rules for sharing and watching in a call against a running node. The people who share
 * and watch ask the node directly, while Ada goes through the page's operations, so the tests see
 * both what the node accepts and what a page shows. One node serves all tests, and `gather` makes
 * a new community for each, which keeps their streams apart. Changes reach Ada's page some time
 * after the node has answered, so the tests poll for them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { Stranger } from '../../../tests/stranger'
import { enterVoice, leaveVoice } from '../voice/model'
import { endStream, openPictures, shareStream, unwatchStream, watchStream } from './model'

let node: TestNode
beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

/** People in a voice channel who share and watch, and Ada, whose page shows what the others are told. */
const gather = async (count: number) => {
  const [ada] = await Person.gather(node, 'Ada')
  const { communityId } = await Room.create(ada)
  const make = (name: string) => ada.ask(core.createVoiceChannel, { communityId, name, isPrivate: false, roleIds: [] })
  // The awaits run one after the other, so the lounge is created before the attic.
  const [lounge, attic] = [await make('Lounge'), await make('Attic')]
  const joinAddress = await ada.ask(core.createInvite, { communityId, validDays: 7 })
  const come = async (channelId: string) => {
    const stranger = await Stranger.create(node.address)
    await stranger.join(joinAddress)
    const { id, links } = stranger
    await links.ask(node.address, enterVoice, { communityId, channelId, muted: false, deafened: false })
    return {
      id,
      share: (what: 'camera' | 'screen') =>
        links.ask(node.address, shareStream, { isCamera: what === 'camera', hasVoice: false }),
      endCamera: () => links.ask(node.address, endStream, { isCamera: true }),
      watch: (id: number) => links.ask(node.address, watchStream, { id }),
      unwatch: (id: number) => links.ask(node.address, unwatchStream, { id }),
      openPictures: () => links.ask(node.address, openPictures, {}),
      leave: () => links.ask(node.address, leaveVoice, {}),
    }
  }
  // People enter at the same time, but the array keeps the order of its indexes, not of arrival.
  const people = await Promise.all(Array.from({ length: count }, () => come(lounge)))
  // Ada has to be in the lounge herself, since a page lists the streams of the call that it is
  // connected to.
  await ada.ask(core.voiceJoin, { communityId, channelId: lounge })
  const streams = async () => (await ada.ask(core.streamStatus)).streams
  return { ada, communityId, lounge, attic, come, people, streams }
}

test('everybody in the call sees who shows what, and how many watch', async () => {
  const { ada, communityId, people, streams } = await gather(2)
  const [ben, eve] = people
  if (!ben || !eve) throw new Error('nobody came')
  const { id } = await ben.share('screen')
  await ben.share('camera')
  await eve.watch(id)
  // The match also demands exactly two entries in this order, with the screen first because it was
  // shared first.
  await expect.poll(streams).toMatchObject([
    { id, userId: ben.id, viewers: 1, camera: false, canWatch: true },
    { userId: ben.id, viewers: 0, camera: true },
  ])
  // Reads the first room of the list, so it relies on the lounge being there.
  const marks = async () => {
    const [room] = await ada.ask(core.voiceRooms, { communityId })
    return room?.people.filter(({ userId }) => userId === ben.id)
  }
  // This needs no polling, as the poll above has already seen both streams arrive at Ada's page.
  expect(await marks()).toMatchObject([{ live: true, camera: true }])
  await eve.unwatch(id)
  await expect.poll(streams).toMatchObject([{ viewers: 0 }, { viewers: 0 }])
  await ben.endCamera()
  await expect.poll(marks).toMatchObject([{ live: true, camera: false }])
  // leaving the call ends all streams
  await ben.leave()
  await expect.poll(streams).toEqual([])
  // Eve is still in the call, so it is the ended stream that is refused, not her.
  await expect(eve.watch(id)).rejects.toThrow('That stream has ended.')
})

test('a call has a limited number of streams, and only people in it can watch them', async () => {
  const { attic, come, people } = await gather(6)
  const outsider = await come(attic)
  // Five of the six people share, which leaves the last one to go over the limit.
  const shared = await Promise.all(people.slice(0, 5).map((person) => person.share('screen')))
  const [first] = people
  const last = people.at(-1)
  await expect(last?.share('screen')).rejects.toThrow('Five people are sharing here already.')
  // The limit counts people, not streams: the first person shares already, so a sixth stream is
  // accepted.
  await first?.share('camera')
  // From another channel, a running stream gives the same error as one that has ended.
  await expect(outsider.watch(shared[0]?.id ?? 0)).rejects.toThrow('That stream has ended.')
  await outsider.leave()
  await expect(outsider.openPictures()).rejects.toThrow('not in a voice channel')
})

test('a stream ends when its owner loses the right to share', async () => {
  const { ada, communityId, people, streams } = await gather(1)
  const [ben] = people
  await ben?.share('screen')
  // Waits until the stream is listed; otherwise the empty list below could be the one from before
  // it started.
  await expect.poll(async () => (await streams()).length).toBe(1)
  // Ten minutes outlast the test, so the right doesn't come back before the last check.
  await ada.ask(core.setTimeout, { communityId, userId: ben?.id ?? '', seconds: 600, reason: '' })
  await expect.poll(streams).toEqual([])
  // The timeout also blocks new streams, and the message names the camera because that is what was
  // asked for.
  await expect(ben?.share('camera')).rejects.toThrow("You can't turn on your camera in this channel.")
})
