/** Several people talk to each other through a node, each on a bad connection of their own. */
import { Latency } from '../../../core/page/media/latency'
import { MediaLink } from '../../../core/page/media/media_link'
import { Stream } from '../../../core/protocol/media'

const voicePacketBytes = 136
/** How late a packet may come without an audible gap. */
const bufferMs = 60
/** That many packets are sent first and don't count, since the links are still measuring the connection. */
const warmUpPackets = 500

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

declare global {
  /** Returns the share of packets that came too late to be played. Everybody sends 50 a second, as for a voice. */
  var lateShare: (port: number, lines: readonly number[], seconds: number) => Promise<number>
}

globalThis.lateShare = async (port, lines, seconds) => {
  const sentAt: number[] = []
  const people = lines.map((line) => {
    const tookMs: number[] = []
    let latest = 0
    const link = new MediaLink(
      // the node's address at the other end of this person's line, see `line.py`
      async () => `ws://10.9.${line}.2:${port}/${line}`,
      ({ number }) => {
        if (number <= latest) return // a second copy, or one that a later packet has overtaken
        latest = number
        if (number > warmUpPackets) tookMs.push(performance.now() - (sentAt[number] ?? 0))
      },
    )
    // asks the node every few seconds, as in a call: otherwise the link wouldn't notice a dead connection
    return { link, latency: new Latency(() => link.echo()), tookMs }
  })
  const start = performance.now()
  const count = seconds * 50
  for (let number = 1; number <= warmUpPackets + count; number++) {
    await wait(start + number * 20 - performance.now())
    sentAt[number] = performance.now()
    for (const { link } of people) link.send({ stream: Stream.voice, number, box: new Uint8Array(voicePacketBytes) })
  }
  await wait(1000)
  let inTime = 0
  for (const { link, latency, tookMs } of people) {
    latency.stop()
    link.close()
    // 95 % of the packets took longer than this
    const fastMs = tookMs.toSorted((a, b) => a - b)[Math.floor(tookMs.length / 20)] ?? 0
    inTime += tookMs.filter((ms) => ms <= fastMs + bufferMs).length
  }
  return 1 - inTime / (count * people.length)
}
