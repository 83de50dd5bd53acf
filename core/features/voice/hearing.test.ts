/*
 * Tests voice with talkers who send a small box every 20 ms and count what arrives. The tests then
 * disturb the node, its relay or a person's right to speak, and poll until the sound stops or
 * comes back.
 */
import { spawnSync } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { servingProcess } from '../../../host/system/data_directory'
import * as core from '../../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../../tests/core_people'
import { endAfterTests } from '../../../tests/ends'
import { Stranger } from '../../../tests/stranger'
import { MediaLink } from '../../page/media/media_link'
import { mediaPath, Stream } from '../../protocol/media'
import { enterVoice } from './model'

let node: TestNode

beforeAll(async () => {
  node = await TestNode.start()
})
afterAll(() => node.end())

const gather = async () => {
  const [ada] = await Person.gather(node, 'Ada')
  const { communityId } = await Room.create(ada)
  const lounge = { communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
  const place = { communityId, channelId: await ada.ask(core.createVoiceChannel, lounge) }
  const joinAddress = await ada.ask(core.createInvite, { communityId, validDays: 7 })
  /** A person who talks all the time. */
  const addTalker = async () => {
    const stranger = await Stranger.create(node.address)
    await stranger.join(joinAddress)
    const { id, links } = stranger
    let heard = 0
    // Each call enters the voice channel and gets a new ticket, which becomes the end of the
    // address.
    const address = async () => {
      const { ticket } = await links.ask(node.address, enterVoice, { ...place, muted: false, deafened: false })
      // Replaces only the first 'http', so 'https' becomes 'wss' as well.
      return node.address.replace('http', 'ws') + mediaPath + ticket
    }
    const link = new MediaLink(address, () => heard++)
    let number = 0
    const box = new Uint8Array(100)
    const speaking = setInterval(() => link.send({ stream: Stream.voice, number: ++number, box }), 20)
    endAfterTests(() => {
      clearInterval(speaking)
      link.close()
    })
    return {
      id,
      /** Whether anything is heard from now on. */
      hears: async () => {
        // Lets boxes that are already on their way arrive before counting. In the 300 ms after
        // that, one other talker sends about 15.
        await wait(100)
        const before = heard
        await wait(300)
        return heard > before
      },
    }
  }
  return { ada, communityId, ben: await addTalker(), eve: await addTalker() }
}

test('people hear each other while the node stands still, and again after its relay has died', async () => {
  const { pid = 0 } = servingProcess(node.folder) ?? {}
  // Reads the id of the node's child process. Without a child the output is empty, and Number
  // turns that into 0.
  const relay = () => Number(spawnSync('pgrep', ['-P', String(pid)], { encoding: 'utf8' }).stdout)
  // the relay takes memory, so it is started only for the first call
  expect(relay()).toBe(0)
  const { ben, eve } = await gather()
  await expect.poll(eve.hears).toBe(true)
  // Stops the node's own process but not its child, the relay. Sound that still arrives therefore
  // doesn't depend on the node's process.
  process.kill(pid, 'SIGSTOP')
  try {
    await expect.poll(eve.hears).toBe(true)
  } finally {
    // Has to run even if the expectation fails, since a stopped node couldn't answer the later
    // tests or end.
    process.kill(pid, 'SIGCONT')
  }
  process.kill(relay(), 'SIGKILL')
  await expect.poll(eve.hears).toBe(true)
  await expect.poll(ben.hears).toBe(true)
})

test('somebody in a timeout is heard again when it is over', async () => {
  const { ada, communityId, ben, eve } = await gather()
  await expect.poll(eve.hears).toBe(true)
  await ada.ask(core.setTimeout, { communityId, userId: ben.id, seconds: 5, reason: '' })
  // Only Ben and Eve send sound, so Eve hears nothing while Ben is silenced. Ben still hears Eve,
  // because a timeout takes away speaking and not listening.
  await expect.poll(eve.hears).toBe(false)
  await expect.poll(ben.hears).toBe(true)
  await expect.poll(eve.hears).toBe(true)
})
