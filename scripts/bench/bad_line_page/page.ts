/** People talk to each other by a node, each on a line of their own. */
import { Latency } from '../../../core/page/media/latency'
import { MediaLink } from '../../../core/page/media/media_link'
import { Stream } from '../../../core/protocol/media'

/** What can be made up for without a pause that people hear. */
const bufferMs = 60
/** Packets until the line is known. */
const settling = 500

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Which share of the packets, 50 a second as a voice makes them, couldn't be played in time. */
const talkOn = async (port: number, lines: readonly number[], seconds: number) => {
  const sentAt: number[] = []
  const people = lines.map((line) => {
    const tookMs: number[] = []
    let latest = 0
    const link = new MediaLink(
      async () => `ws://10.9.${line}.2:${port}/${line}`,
      ({ number }) => {
        if (number <= latest) return
        latest = number
        if (number > settling) tookMs.push(performance.now() - (sentAt[number] ?? 0))
      },
    )
    return { link, latency: new Latency(() => link.echo()), tookMs }
  })
  const start = performance.now()
  const count = seconds * 50
  for (let number = 1; number <= settling + count; number++) {
    await wait(start + number * 20 - performance.now())
    sentAt[number] = performance.now()
    for (const { link } of people) link.send({ stream: Stream.voice, number, box: new Uint8Array(136) })
  }
  await wait(1000)
  let inTime = 0
  for (const { link, latency, tookMs } of people) {
    latency.stop()
    link.close()
    const usualMs = tookMs.toSorted((one, other) => one - other)[Math.floor(tookMs.length / 20)] ?? 0
    inTime += tookMs.filter((ms) => ms <= usualMs + bufferMs).length
  }
  return 1 - inTime / (count * people.length)
}

declare global {
  var talk: typeof talkOn
}
globalThis.talk = talkOn
