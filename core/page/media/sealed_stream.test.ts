import { expect, test, vi } from 'vitest'
import { type Bytes, randomBytes } from '../../model/keys'
import { type Packet, Stream } from '../../protocol/media'
import { OpenedStreams, SealedStream } from './sealed_stream'

test('packets from before the key was sent are dropped, and all packets once the sender has stopped confirming it', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const packets: Packet[] = []
  const heard: number[] = []
  const asks = vi.fn()
  const secret = randomBytes(32)
  const sealed = new SealedStream(Stream.camera, { secret, hearers: new Map() }, (packet) => packets.push(packet))
  const opened = new OpenedStreams((_stream, [word = 0]) => heard.push(word), asks)
  for (let word = 1; word <= 6; word++) sealed.pass(new Uint8Array([word]))
  await expect.poll(() => packets).toHaveLength(6)
  const pass = (...words: readonly number[]) => {
    for (const word of words) opened.handle(packets[word - 1] ?? { stream: 0, number: 0, box: new Uint8Array() })
  }
  opened.takeKey(secret, [0, 0, 0, 2])
  pass(1, 2, 3)
  await expect.poll(() => heard).toEqual([3])
  vi.advanceTimersByTime(30_000)
  pass(4)
  await expect.poll(() => heard).toEqual([3, 4])
  expect(asks).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(40_000)
  pass(5)
  opened.takeKey(secret)
  pass(6)
  await expect.poll(() => heard).toEqual([3, 4, 6])
  vi.useRealTimers()
})

/** What Ben and Eve hear of Ada is sealed with this key. Beside that, any two of them share a key for tags. */
const secret = randomBytes(32)
/** Not random, so that Eve guesses as many tags in each run. */
const [benFromAda, eveFromAda, benFromEve] = [
  new Uint8Array(32),
  new Uint8Array(32).fill(1),
  new Uint8Array(32).fill(2),
]

/** The first byte of an Opus packet of 20 ms. Pictures may begin with anything. */
const [byAda, byEve, sixtyMs] = [0xf8, 0x78, 0x18]

const send = async (stream: Stream, count: number, start: number, ...tagKeys: readonly Bytes[]) => {
  const packets: Packet[] = []
  const hearers = new Map(tagKeys.map((key, i) => [`${i}`, key]))
  const sealed = new SealedStream(stream, { secret, hearers }, (packet) => packets.push(packet))
  for (let i = 0; i < count; i++) sealed.pass(new Uint8Array([start, i]))
  await expect.poll(() => packets).toHaveLength(count)
  return packets
}

/** What Ben has received, by its first byte. */
const benHears = () => {
  const heard = new Set<number>()
  const asks = vi.fn()
  const opened = new OpenedStreams((_stream, [start = 0]) => heard.add(start & 0xfc), asks)
  const confirm = () => opened.takeKey(secret, [], { key: benFromAda, place: 1 })
  confirm()
  return { heard, asks, opened, confirm }
}

test.each([
  ['voice', Stream.voice],
  ['camera', Stream.camera],
])('a hearer can’t use the key of a %s to send in its owner’s name', async (_what, stream) => {
  const { heard, asks, opened, confirm } = benHears()
  const own = await send(stream, 101, byAda, eveFromAda, benFromAda)
  const forged = await Promise.all(
    [[], [eveFromAda], [eveFromAda, benFromEve]].map((tagKeys) => send(stream, 100, byEve, ...tagKeys)),
  )
  for (const packet of forged.flat()) opened.handle(packet)
  await expect.poll(() => asks.mock.calls.length).toBe(300)
  expect([...heard]).toEqual([])
  confirm()
  for (const packet of own) opened.handle(packet)
  await expect.poll(() => [...heard]).toEqual([byAda])
})

test('a packet with more than 20 ms of sound isn’t played, though its tag is right', async () => {
  const { heard, opened } = benHears()
  for (const packet of await send(Stream.voice, 1, sixtyMs, eveFromAda, benFromAda)) opened.handle(packet)
  for (const packet of await send(Stream.voice, 2, byAda, eveFromAda, benFromAda)) opened.handle(packet)
  await expect.poll(() => [...heard]).toEqual([byAda])
})

test('a hearer doesn’t find out the tags for a word, though Ada confirms her key after each attempt', async () => {
  const { heard, asks, opened, confirm } = benHears()
  for (const [i, packet] of (await send(Stream.voice, 500, byEve, eveFromAda, benFromEve)).entries()) {
    opened.handle(packet)
    await expect.poll(() => asks.mock.calls.length + heard.size, { interval: 1 }).toBe(i + 1)
    confirm()
  }
  expect([...heard]).toEqual([])
})
