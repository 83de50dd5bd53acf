/*
 * Checks that closing a LineToPage leaves nothing behind that keeps it in memory. A real peer
 * connection plays the page: its offer goes through VoicePort.accept, the answer goes back to it
 * with a loopback candidate, and the first packet received ends the wait. The line is then closed,
 * and garbage is collected until a weak reference to it is empty.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { PeerConnection } from 'node-datachannel'
import { expect, test } from 'vitest'
import { freeUdpPort } from '../../tests/udp_line'
import { describeEnd, endOf } from '../protocol/line_session'
import { passedBytes, Stream } from '../protocol/media'
import { type LineToPage, VoicePort } from './voice_port'

/** A page opens a data channel, sends one packet and leaves. */
const comeAndGo = async (port: VoicePort) => {
  const page = new PeerConnection('page', { iceServers: [], disableAutoNegotiation: true })
  const channel = page.createDataChannel('voice')
  page.setLocalDescription()
  const box = new Uint8Array(100)
  channel.onOpen(() => channel.sendMessageBinary(passedBytes({ from: 0, stream: Stream.voice, number: 1, box })))
  const line = await new Promise<LineToPage | undefined>((heard) => {
    // The packet arrives after accept has returned, so accepted is set when the callback reads it.
    const accepted = port.accept(endOf(page.localDescription()?.sdp), () => heard(accepted?.line))
    const candidates = [`a=candidate:1 1 udp 1 127.0.0.1 ${port.number} typ host`]
    page.setRemoteDescription(describeEnd(accepted?.answer ?? box, 'active', candidates) ?? '', 'answer')
  })
  if (!line) throw new Error('no line')
  line.close()
  // A strong reference would itself keep the line alive in the caller.
  return new WeakRef(line)
}

test('the node frees all memory of a closed data channel', async () => {
  const port = await VoicePort.open(await freeUdpPort())
  if (!port) throw new Error('no port for voice')
  setFlagsFromString('--expose-gc')
  const collectGarbage: () => void = runInNewContext('gc')
  const closedLine = await comeAndGo(port)
  const isInMemory = () => {
    collectGarbage()
    return closedLine.deref() !== undefined
  }
  await expect.poll(isInMemory).toBe(false)
  port.holder.stop()
})
