/**
 * Two people talk through a node that has a UDP port for voice, and two others through a node without one. Each has a bad
 * connection of their own. Prints the share of packets that came too late, for both pairs.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { Stream } from '../../../core/protocol/media'
import { Routes } from '../../../core/relay/routes'
import { SoundRelay } from '../../../core/relay/sound_relay'
import { VoicePort } from '../../../core/relay/voice_port'
import { serve } from '../browser/serve'

const seconds = 40
/** Delay, loss and speed, as `line.py` takes them. */
const lineOptions = process.env.BAD_LINE?.split(' ') ?? []

const startLine = async (number: number) => {
  const program = join(import.meta.dirname, 'line.py')
  const line = spawn('python3', [program, String(number), ...lineOptions], { stdio: ['ignore', 'pipe', 'inherit'] })
  const ready = await Promise.race([once(line.stdout, 'data'), once(line, 'exit')])
  if (line.exitCode !== null) throw new Error(`no line: ${ready}`)
  return line
}

// in a new network namespace, 127.0.0.1 doesn't work before this
spawnSync('ip', ['link', 'set', 'lo', 'up'])
const lines = await Promise.all([1, 2, 3, 4].map(startLine))
const { open, close } = await serve('bad_line_page', 'lateShare')

/**
 * Returns the share of packets that came too late. `port` has to be lower than those that browsers use, because `line.py` takes
 * the side with the lower port for the node.
 */
const talk = async (port: number, people: readonly number[], voicePort?: VoicePort) => {
  const routes = new Routes()
  const flows = people.map((from) => ({ from, stream: Stream.voice, to: people.filter((other) => other !== from) }))
  routes.update({ room: 'train', seats: people, flows })
  const relay = new SoundRelay(routes, () => {}, voicePort)
  const server = new WebSocketServer({ port })
  server.on('connection', (socket, { url }) => relay.connect(socket, Number(url?.slice(1))))
  await once(server, 'listening')
  const { page, close } = await open()
  const late = await page.evaluate(([port, people, seconds]) => lateShare(port, people, seconds), [
    port,
    people,
    seconds,
  ] as const)
  await close()
  return late
}

const late = await Promise.all([talk(9002, [1, 2], await VoicePort.open(9001)), talk(9003, [3, 4])])
console.log(JSON.stringify(late))
await close()
for (const line of lines) line.kill()
process.exit(0)
