/** People talk to each other through a node, each on a bad connection of their own. */
import { Latency } from '../../../core/page/media/latency'
import { MediaLink } from '../../../core/page/media/media_link'
import { Stream } from '../../../core/protocol/media'

const voicePacketBytes = 136
/** How late a packet may come without an audible gap. */
const bufferMs = 60
/** The first packets don't count, since the links are still measuring the connection. */
const notCounted = 500

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Returns the share of packets that came too late to be played. People send 50 a second, as for a voice. */
const talkOn = async (port: number, lines: readonly number[], seconds: number) => {
  const sentAt: number[] = []
  const people = lines.map((line) => {
    const tookMs: number[] = []
    let latest = 0
    const link = new MediaLink(
      // the node's address at the other end of this person's line, see `line.py`
      async () => `ws://10.9.${line}.2:${port}/${line}`,
      ({ number }) => {
        if (number <= latest) return // it has come both ways, or after a later one
        latest = number
        if (number > notCounted) tookMs.push(performance.now() - (sentAt[number] ?? 0))
      },
    )
    // its questions show the link whether the connection still works, as in a call
    return { link, latency: new Latency(() => link.echo()), tookMs }
  })
  const start = performance.now()
  const count = seconds * 50
  for (let number = 1; number <= notCounted + count; number++) {
    await wait(start + number * 20 - performance.now())
    sentAt[number] = performance.now()
    for (const { link } of people) link.send({ stream: Stream.voice, number, box: new Uint8Array(voicePacketBytes) })
  }
  await wait(1000)
  let inTime = 0
  for (const { link, latency, tookMs } of people) {
    latency.stop()
    link.close()
    // a packet counts as late if it took much longer than the fastest twentieth
    const usualMs = tookMs.toSorted((one, other) => one - other)[Math.floor(tookMs.length / 20)] ?? 0
    inTime += tookMs.filter((ms) => ms <= usualMs + bufferMs).length
  }
  return 1 - inTime / (count * people.length)
}

declare global {
  var talk: typeof talkOn
}
globalThis.talk = talkOn
