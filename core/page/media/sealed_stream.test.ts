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
  const sealed = new SealedStream(Stream.voice, { secret, hearers: new Map() }, (packet) => packets.push(packet))
  const opened = new OpenedStreams((_stream, [word = 0]) => heard.push(word), asks)
  for (let word = 1; word <= 6; word++) sealed.pass(new Uint8Array([word]))
  await expect.poll(() => packets).toHaveLength(6)
  const pass = (...words: readonly number[]) => {
    for (const word of words) opened.take(packets[word - 1] ?? { stream: 0, number: 0, box: new Uint8Array() })
  }
  opened.takeKey(secret, [0, 2])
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

test('a hearer can’t use the key of a voice to speak in its owner’s name', async () => {
  const secret = randomBytes(32)
  const [benFromAda, eveFromAda, benFromEve] = [randomBytes(32), randomBytes(32), randomBytes(32)]
  const speak = async (name: string, ...tagKeys: readonly Bytes[]) => {
    const packets: Packet[] = []
    const hearers = new Map(tagKeys.map((key, i) => [`${i}`, key]))
    const stream = new SealedStream(Stream.camera, { secret, hearers }, (packet) => packets.push(packet))
    for (let i = 0; i < 3; i++) stream.pass(new TextEncoder().encode(name))
    await expect.poll(() => packets).toHaveLength(3)
    return packets
  }
  const forged = [await speak('Eve'), await speak('Eve', eveFromAda), await speak('Eve', eveFromAda, benFromEve)]
  const own = await speak('Ada', eveFromAda, benFromAda)
  const heard: string[] = []
  const ben = new OpenedStreams((_stream, content) => heard.push(new TextDecoder().decode(content).slice(0, 3)))
  ben.takeKey(secret, [], { key: benFromAda, place: 1 })
  for (const packet of [...forged.flat(), ...own]) ben.take(packet)
  await expect.poll(() => heard).toEqual(['Ada', 'Ada', 'Ada'])
})
