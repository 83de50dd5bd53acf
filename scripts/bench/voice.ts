/** Voice: what it costs to hear many people, and whether the sound suffers while the node stores messages. */
import { WebSocket } from 'ws'
import { enterVoice } from '../../core/features/voice/model'
import { mediaPath, packetBytes, readPassed, Stream } from '../../core/protocol/media'
import { joinByCode } from '../../core/protocol/node_operations'
import { windowSwitches } from '../../host/browser'
import * as core from '../../src/core_bridge/core'
import { Person, Room, TestNode } from '../../tests/core_people'
import { Stranger } from '../../tests/stranger'
import { processTimeOf } from './browser/process_time'
import { serve } from './browser/serve'

const { open, close } = await serve('voice_page', 'hear')

const costOf = async (count: number) => {
  const { page, close } = await open(...windowSwitches)
  const cost = await processTimeOf(page, () => page.evaluate((count) => hear(count, 8000), count))
  await close()
  return cost
}

const one = await costOf(1)
console.log(`  hearing 8 people: ${((await costOf(8)) / one).toFixed(1)} times one`)
await close()

const node = await TestNode.start()
const [anna, ben] = await Person.gather(node, 'Anna', 'Ben')
const room = await Room.create(anna)
const { communityId } = room
const channelId = await anna.ask(core.createVoiceChannel, {
  communityId,
  name: 'Lounge',
  isPrivate: false,
  roleIds: [],
})
const joinAddress = await anna.ask(core.createInvite, { communityId, validDays: 7 })
await room.bring(anna, ben)

const enter = async () => {
  const { links } = await Stranger.to(node.address)
  await links.ask(node.address, joinByCode, { code: joinAddress.split('#')[1] ?? '' })
  const { ticket } = await links.ask(node.address, enterVoice, {
    communityId,
    channelId,
    muted: false,
    deafened: false,
  })
  const socket = new WebSocket(`${node.address.replace('http', 'ws')}${mediaPath}${ticket}`)
  await new Promise((resolve) => socket.once('open', resolve))
  return socket
}

const [speaker, hearer] = [await enter(), await enter()]
const sentAt = new Map<number, number>()
let inTime = 0
hearer.on('message', (message: Buffer) => {
  for (const { number } of readPassed(message)) if (performance.now() - (sentAt.get(number) ?? 0) < 60) inTime++
})
let number = 0
/** How many of a thousand packets come too late to be heard, or never. */
const missing = async () => {
  inTime = 0
  for (let i = 0; i < 250; i++) {
    sentAt.set(++number, performance.now())
    speaker.send(packetBytes({ stream: Stream.voice, number, box: new Uint8Array(120) }))
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  return (250 - inTime) * 4
}

console.log(`  sound missing at rest: ${await missing()} of 1000 packets`)
let writing = true
const writers = [anna, ben].map(async (person) => {
  for (let i = 0; writing; i++) await room.say(person, `message ${i}`)
})
console.log(`  sound missing while the node stores messages: ${await missing()} of 1000 packets`)
writing = false
await Promise.all(writers)
await node.end()
