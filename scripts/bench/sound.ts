/**
 * Voice while the node has other work: the longest gap in a person's sound, and the node's longest pause, both compared with a
 * time without other work.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { enterVoice } from '../../core/features/voice/model'
import { randomId } from '../../core/model/ids'
import { channelScope } from '../../core/model/kind'
import { Content, channel, message, newChannel, textContent } from '../../core/model/rows'
import { MediaLink } from '../../core/page/media/media_link'
import { mediaPath, Stream } from '../../core/protocol/media'
import { flush, news, write } from '../../core/protocol/node_operations'
import { servingProcess } from '../../host/system/data_directory'
import * as core from '../../src/core_bridge/core'
import { emptyOf, encode } from '../../src/core_bridge/wire'
import { Person, Room, TestNode } from '../../tests/core_people'
import { Stranger } from '../../tests/stranger'
import { atMost, measure, median, printStep, timed } from './shared/measure'

const members = 200
const messages = 100_000

const node = await TestNode.start()
const anna = await Person.create('Anna', node)
const room = await Room.create(anna, { encrypted: false })
const longRoom = await Room.create(anna, { encrypted: false })
anna.close()
const channels = Array.from({ length: 100 }, randomId)
await node.alter((rows) => {
  for (const [position, id] of channels.entries()) {
    rows.put(channelScope(room.communityId, id), channel, id, { ...newChannel, name: `${position}`, position })
  }
  const row = { ...emptyOf(message.codec), authorId: anna.id, box: new Uint8Array(200) }
  for (let i = 0; i < messages; i++)
    rows.put(channelScope(longRoom.communityId, longRoom.channelId), message, randomId(), row)
})
await anna.open()
const loungeSettings = { communityId: room.communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
const lounge = {
  communityId: room.communityId,
  channelId: await anna.ask(core.createVoiceChannel, loungeSettings),
}
const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })

const newGuest = async () => {
  const guest = await Stranger.create(node.address)
  await guest.join(joinAddress)
  return guest
}

/** Lets somebody enter the lounge. Returns the address for the socket of their voice. */
const enterLounge = async ({ links }: Stranger) => {
  const { ticket } = await links.ask(node.address, enterVoice, { ...lounge, muted: false, deafened: false })
  return node.address.replace('http', 'ws') + mediaPath + ticket
}

/** For somebody who speaks, and for somebody who listens. */
const voiceAddresses = [await enterLounge(await newGuest()), await enterLounge(await newGuest())]
const listener = new Worker(join(import.meta.dirname, 'sound/hear.mjs'), { workerData: voiceAddresses })
await once(listener, 'message')
const pid = servingProcess(node.folder)?.pid ?? 0
const watcher = new Worker(join(import.meta.dirname, 'floods/watch.mjs'), {
  workerData: { address: node.address, pid },
})

/** Asks a thread what it has noticed since it was last asked: `listener` for the longest gap, `watcher` for the longest pause. */
const noticedBy = async (worker: Worker) => {
  worker.postMessage('')
  const [answer] = await once(worker, 'message')
  return answer
}

const longestIn = async (work: () => Promise<unknown>) => {
  await wait(500)
  await noticedBy(listener)
  await noticedBy(watcher)
  await work()
  await wait(500)
  const gap: number = await noticedBy(listener)
  const { pause }: { pause: number } = await noticedBy(watcher)
  return { gap, pause }
}

printStep('listening while nothing else happens')
/** The figures to which all others are compared. */
const atRest = await longestIn(() => wait(3000))

/** At rest a node pauses for one or two milliseconds; people notice a tenth of a second. */
const mostPause = atMost(40)

/** Prints the longest gap and pause during some work as multiples of those at rest. */
const compare = async (what: string, work: () => Promise<unknown>) => {
  let longest = atRest
  await measure(`the longest gap in somebody's sound while ${what}`, atMost(3), async () => {
    longest = await longestIn(work)
    return [longest.gap / atRest.gap, `${longest.gap.toFixed(0)} ms`]
  })
  await measure(`the node's longest pause while ${what}`, mostPause, () => [
    longest.pause / atRest.pause,
    `${longest.pause.toFixed(0)} ms`,
  ])
}

/** Members who are online: the node sends each of them all news. */
const online = await Promise.all(Array.from({ length: members }, newGuest))
let following = true
for (const { links } of online) {
  const follow = async () => {
    await links.call(node.address, news, {
      start: { after: 0, copies: [], past: undefined, needsAll: true, skipped: [] },
    })
    while (following) await links.call(node.address, news, { start: undefined })
  }
  follow().catch(() => {})
}
await wait(3000) // until all of them have the community

const writers = await Promise.all(Array.from({ length: 20 }, newGuest))
await compare(`twenty people connect and write to ${members}`, async () => {
  const content = encode(Content, textContent('A message of usual length, as people write them.'))
  await Promise.all(writers.map((writer) => writer.resync()))
  for (let i = 0; i < 10; i++) {
    const writings = await Promise.all(writers.map((writer) => writer.seal(room, content)))
    await Promise.all(writings.map((writing, j) => writers[j]?.links.call(node.address, write, writing)))
  }
})
await compare(`${members} see a channel move`, async () => {
  for (let i = 0; i < 5; i++) {
    await anna.ask(core.moveChannel, { ...room, channelId: channels.at(-1) ?? '', position: i })
  }
})
await compare(`a new device copies ${messages.toLocaleString('en')} messages`, async () => {
  const device = await Stranger.create(node.address)
  await device.join(await anna.ask(core.createInvite, { ...longRoom, validDays: 1 }))
  const scope = channelScope(longRoom.communityId, longRoom.channelId)
  await device.resync()
  const copiedAtOnce = 2000
  for (let copied = 0; copied < messages; copied += copiedAtOnce) {
    await device.links.call(node.address, flush, { wanted: [{ scope, older: copiedAtOnce, births: [] }] })
    await device.links.call(node.address, news, { start: undefined })
  }
})
await compare(`a community with ${messages.toLocaleString('en')} messages ends`, () =>
  anna.ask(core.deleteCommunity, { communityId: longRoom.communityId }),
)
following = false
// its speaker is in the lounge too, and would be heard in the next measurement
await listener.terminate()

// the relay answers an echo immediately, but may hold back a voice: the difference is how long
await measure('how long the relay holds back a voice that comes right after another one', atMost(1, 'ms'), async () => {
  let sentAt = 0
  const voiceMs: number[] = []
  const echoMs: number[] = []
  // the first person measures the voice of the second, who always speaks right after them
  const receivers = [() => voiceMs.push(performance.now() - sentAt), () => {}]
  const links = receivers.map((receive, i) => {
    const person = online[i]
    if (!person) throw new Error('nobody is there')
    return new MediaLink(() => enterLounge(person), receive)
  })
  while (!links.every(({ isConnected }) => isConnected)) await wait(10)
  for (let number = 1; number <= 300; number++) {
    for (const link of links) {
      sentAt = performance.now()
      link.send({ stream: Stream.voice, number, box: new Uint8Array(136) })
      await wait(1)
    }
    await wait(17) // people send a packet every 20 ms
    if (number % 10 === 0) echoMs.push(await timed(async () => links[0]?.echo()))
  }
  for (const link of links) link.close()
  return [median(voiceMs) - median(echoMs), `${median(voiceMs).toFixed(1)} ms in all`]
})

await measure(
  'until people hear each other again after the relay died, against starting a program',
  atMost(4),
  async () => {
    const [speaker, hearer] = online
    if (!speaker || !hearer) throw new Error('nobody is there')
    let heardAt = 0
    const links = [
      new MediaLink(
        () => enterLounge(speaker),
        () => {},
      ),
      new MediaLink(
        () => enterLounge(hearer),
        () => {
          heardAt = performance.now()
        },
      ),
    ]
    let number = 0
    const speaking = setInterval(
      () => links[0]?.send({ stream: Stream.voice, number: ++number, box: new Uint8Array(100) }),
      20,
    )
    while (heardAt === 0) await wait(10)
    const relayPid = Number(execFileSync('pgrep', ['-P', String(pid)]))
    const killedAt = performance.now()
    process.kill(relayPid, 'SIGKILL')
    await wait(50) // sound that was already on its way still arrives
    const silentAt = performance.now()
    while (heardAt < silentAt) await wait(5)
    clearInterval(speaking)
    for (const link of links) link.close()
    const outage = heardAt - killedAt
    const start = await timed(async () => spawnSync(process.execPath, ['-e', '0']))
    return [outage / start, `${outage.toFixed(0)} ms`]
  },
)
await watcher.terminate()
await node.end()
