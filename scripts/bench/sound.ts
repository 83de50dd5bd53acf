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
import { atMost, doing, measure, median, timed } from './shared/measure'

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
const lounge = { communityId: room.communityId, name: 'Lounge', isPrivate: false, roleIds: [] }
const place = { communityId: room.communityId, channelId: await anna.ask(core.createVoiceChannel, lounge) }
const joinAddress = await anna.ask(core.createInvite, { ...room, validDays: 1 })

const newGuest = async () => {
  const guest = await Stranger.create(node.address)
  await guest.join(joinAddress)
  return guest
}

const addressFor = async ({ links }: Stranger) => {
  const { ticket } = await links.ask(node.address, enterVoice, { ...place, muted: false, deafened: false })
  return node.address.replace('http', 'ws') + mediaPath + ticket
}

/** Voice connections of somebody who speaks, and of somebody who listens. */
const voices = [await addressFor(await newGuest()), await addressFor(await newGuest())]
const listener = new Worker(join(import.meta.dirname, 'sound/hear.mjs'), { workerData: voices })
await once(listener, 'message')
const pid = servingProcess(node.folder)?.pid ?? 0
const watcher = new Worker(join(import.meta.dirname, 'floods/watch.mjs'), {
  workerData: { address: node.address, pid },
})

/** Asks a thread for the longest gap or pause that it has noticed since it was last asked. */
const longestNoticedBy = async (worker: Worker) => {
  worker.postMessage('')
  const [answer] = await once(worker, 'message')
  return answer
}

const longestIn = async (work: () => Promise<unknown>) => {
  await wait(500)
  await longestNoticedBy(listener)
  await longestNoticedBy(watcher)
  await work()
  await wait(500)
  const gap: number = await longestNoticedBy(listener)
  const { pause }: { pause: number } = await longestNoticedBy(watcher)
  return { gap, pause }
}

doing('sound while nothing else happens')
const atRest = await longestIn(() => wait(3000))

const during = async (what: string, work: () => Promise<unknown>) => {
  let longest = atRest
  await measure(`the longest gap in somebody's sound while ${what}`, atMost(3), async () => {
    longest = await longestIn(work)
    return [longest.gap / atRest.gap, `${longest.gap.toFixed(0)} ms`]
  })
  await measure(`the node's longest pause while ${what}`, atMost(10), () => [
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
await during(`twenty people connect and write to ${members}`, async () => {
  const content = encode(Content, textContent('A message of usual length, as people write them.'))
  await Promise.all(writers.map((writer) => writer.resync()))
  for (let i = 0; i < 10; i++) {
    const writings = await Promise.all(writers.map((writer) => writer.seal(room, content)))
    await Promise.all(writings.map((writing, j) => writers[j]?.links.call(node.address, write, writing)))
  }
})
await during(`${members} see a channel move`, async () => {
  for (let i = 0; i < 5; i++) {
    await anna.ask(core.moveChannel, { ...place, channelId: channels.at(-1) ?? '', position: i })
  }
})
await during(`a new device copies ${messages.toLocaleString('en')} messages`, async () => {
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
await during(`a community with ${messages.toLocaleString('en')} messages ends`, () =>
  anna.ask(core.deleteCommunity, { communityId: longRoom.communityId }),
)
following = false
// otherwise the next person would hear its speaker too
await listener.terminate()

/** The relay returns questions immediately, so the difference is how long it keeps a voice. */
await measure('how long the relay keeps a voice that comes right after another one', atMost(1, 'ms'), async () => {
  let sentAt = 0
  const [voiceTimes, questionTimes]: [number[], number[]] = [[], []]
  // the first person hears the second, who always speaks right after them
  const receive = [() => voiceTimes.push(performance.now() - sentAt), () => {}]
  const links = receive.map((act, i) => {
    const person = online[i]
    if (!person) throw new Error('nobody is there')
    return new MediaLink(() => addressFor(person), act)
  })
  while (!links.every(({ isConnected }) => isConnected)) await wait(10)
  for (let number = 1; number <= 300; number++) {
    for (const link of links) {
      sentAt = performance.now()
      link.send({ stream: Stream.voice, number, box: new Uint8Array(136) })
      await wait(1)
    }
    await wait(17) // people send a packet every 20 ms
    if (number % 10 === 0) questionTimes.push(await timed(async () => links[0]?.echo()))
  }
  for (const link of links) link.close()
  return [median(voiceTimes) - median(questionTimes), `${median(voiceTimes).toFixed(1)} ms in all`]
})

await measure(
  'until people hear each other again after the relay died, against starting a program',
  atMost(4),
  async () => {
    const [speaker, hearer] = online
    if (!speaker || !hearer) throw new Error('nobody is there')
    let heardAt = 0
    const lines = [
      new MediaLink(
        () => addressFor(speaker),
        () => {},
      ),
      new MediaLink(
        () => addressFor(hearer),
        () => {
          heardAt = performance.now()
        },
      ),
    ]
    let number = 0
    const speaking = setInterval(
      () => lines[0]?.send({ stream: Stream.voice, number: ++number, box: new Uint8Array(100) }),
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
    for (const line of lines) line.close()
    const outage = heardAt - killedAt
    const start = await timed(async () => spawnSync(process.execPath, ['-e', '0']))
    return [outage / start, `${outage.toFixed(0)} ms`]
  },
)
await watcher.terminate()
await node.end()
