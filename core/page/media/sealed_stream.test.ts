/*
 * Runs `SealedStream` and `OpenedStreams` against each other with real encryption. Sealed packets
 * are collected in arrays and handed over by the tests, which so decide their order and time of
 * arrival. Sealing and opening are asynchronous, so results are polled for. Ada is the sender, Ben
 * the hearer whose results are checked, and Eve another hearer, who has Ada's secret and tries to
 * pass as her.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type Bytes, randomBytes } from '../../model/keys'
import { type Packet, Stream } from '../../protocol/media'
import { OpenedStreams, SealedStream } from './sealed_stream'

afterEach(() => {
  vi.useRealTimers()
})

test('packets from before the key was sent are dropped, and all packets once the sender has stopped confirming it', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const packets: Packet[] = []
  const heard: number[] = []
  const lacksKey = vi.fn()
  const secret = randomBytes(32)
  const sealed = new SealedStream(Stream.camera, { secret, hearers: new Map() }, (packet) => packets.push(packet))
  const opened = new OpenedStreams((_stream, [word = 0]) => heard.push(word), lacksKey)
  for (let word = 1; word <= 6; word++) sealed.pass(new Uint8Array([word]))
  await expect.poll(() => packets).toHaveLength(6)
  const pass = (...words: readonly number[]) => {
    for (const word of words) opened.handle(packets[word - 1] ?? { stream: 0, number: 0, box: new Uint8Array() })
  }
  // The list is indexed by stream, so 2 is the number that the camera had reached: packets 1 and 2
  // count as old, and 3 is the first to be heard.
  opened.takeKey(secret, [0, 0, 0, 2])
  pass(1, 2, 3)
  await expect.poll(() => heard).toEqual([3])
  vi.advanceTimersByTime(30_000)
  pass(4)
  await expect.poll(() => heard).toEqual([3, 4])
  expect(lacksKey).toHaveBeenCalledTimes(1)
  // Now 70 seconds have passed, more than the 60 allowed. `handle` drops packet 5 at once, so the
  // confirmation after it can't bring it back.
  vi.advanceTimersByTime(40_000)
  pass(5)
  opened.takeKey(secret)
  pass(6)
  await expect.poll(() => heard).toEqual([3, 4, 6])
})

/** What Ben and Eve hear of Ada is sealed with this key. Beside that, any two of them share a key for tags. */
const secret = randomBytes(32)
/** Not random, so that Eve guesses as many tags in each run. */
const [benFromAda, eveFromAda, benFromEve] = [
  new Uint8Array(32),
  new Uint8Array(32).fill(1),
  new Uint8Array(32).fill(3),
]

/** The first byte of an Opus packet of 20 ms. Pictures may begin with anything. */
const [byAda, byEve, sixtyMs] = [0xf8, 0x78, 0x18]

/**
 * Seals `count` packets as a new stream. The order of `tagKeys` sets the positions of the tags:
 * the second key makes the tag at position 1, where Ben looks.
 */
const send = async (stream: Stream, count: number, start: number, ...tagKeys: readonly Bytes[]) => {
  const packets: Packet[] = []
  const hearers = new Map(tagKeys.map((key, i) => [`${i}`, key]))
  const sealed = new SealedStream(stream, { secret, hearers }, (packet) => packets.push(packet))
  for (let i = 0; i < count; i++) sealed.pass(new Uint8Array([start, i]))
  await expect.poll(() => packets).toHaveLength(count)
  return packets
}

const benHears = () => {
  /** The first byte of each packet that Ben has received. */
  const heard: number[] = []
  const lacksKey = vi.fn()
  // Sealing sound sets the two lowest bits of the first byte, so 0xf8 arrives as 0xfb. The mask
  // restores it.
  const opened = new OpenedStreams((_stream, [start = 0]) => heard.push(start & 0xfc), lacksKey)
  const confirm = (voiceNumber = 0) => opened.takeKey(secret, [0, voiceNumber], { key: benFromAda, position: 1 })
  confirm()
  return { heard, lacksKey, opened, confirm }
}

test.each([
  ['voice', 'three', Stream.voice, 0],
  ['voice', 'fifty', Stream.voice, 47],
  ['camera', 'three', Stream.camera, 0],
  ['camera', 'fifty', Stream.camera, 47],
])(
  'a hearer can’t use the key of a %s among %s people to send in its owner’s name',
  async (_what, _who, stream, more) => {
    const { heard, lacksKey, opened, confirm } = benHears()
    const others = Array.from({ length: more }, () => randomBytes(32))
    const adas = await send(stream, 101, byAda, eveFromAda, benFromAda, ...others)
    // Eve tries no tags at all, no tag at Ben's position, and a tag there made with another key.
    // The first two count as missing, the third as wrong.
    const forged = await Promise.all(
      [[], [eveFromAda], [eveFromAda, benFromEve, ...others]].map((tagKeys) => send(stream, 100, byEve, ...tagKeys)),
    )
    for (const packet of forged.flat()) opened.handle(packet)
    await expect.poll(() => lacksKey.mock.calls.length).toBe(300)
    expect(heard).toEqual([])
    // A wrong tag has undone the confirmation, so without a new one Ada's packets would be dropped
    // too. Refused packets don't become the latest, so her low numbers are still new.
    confirm()
    for (const packet of adas) opened.handle(packet)
    await expect.poll(() => heard).toEqual(adas.map(() => byAda))
  },
)

test('a packet with more than 20 ms of sound isn’t played, though its tag is right', async () => {
  const { heard, opened } = benHears()
  // The tags are right and in place, so it is the first byte that makes this packet count as
  // untagged. That leaves the key confirmed, and Ada's next packets are heard.
  for (const packet of await send(Stream.voice, 1, sixtyMs, eveFromAda, benFromAda)) opened.handle(packet)
  for (const packet of await send(Stream.voice, 2, byAda, eveFromAda, benFromAda)) opened.handle(packet)
  await expect.poll(() => heard).toEqual([byAda, byAda])
})

test('nothing is lost while the key changes, though the new one is confirmed before it is used', async () => {
  const { heard, opened } = benHears()
  const adas = await send(Stream.voice, 1, byAda, eveFromAda, benFromAda)
  const next = randomBytes(32)
  // The second call replaces the entry for `next` instead of adding another. Only two keys are
  // kept, so a duplicate would push out the old one, which Ada's packet still needs.
  for (let i = 0; i < 2; i++) opened.takeKey(next, [], { key: benFromAda, position: 0 })
  for (const packet of adas) opened.handle(packet)
  await expect.poll(() => heard).toEqual([byAda])
})

test('a tag that a hearer has guessed is soon useless, though Ada is silent', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  const guessed: Packet[] = []
  const hearers = new Map([eveFromAda, benFromAda].map((key, i) => [`${i}`, key]))
  const byEveAsAda = new SealedStream(Stream.voice, { secret, hearers }, (packet) => guessed.push(packet))
  // the higher the numbers are, the longer they stay ahead of Ada's
  for (const laterMs of [80_000, 20_000]) {
    vi.advanceTimersByTime(laterMs)
    byEveAsAda.pass(new Uint8Array([byEve]))
  }
  await expect.poll(() => guessed).toHaveLength(2)
  const ada = new SealedStream(Stream.voice, { secret, hearers }, () => {})
  const { heard, lacksKey, opened } = benHears()
  for (const packet of guessed) opened.handle(packet)
  // After 80 and 100 seconds the numbers are 4001 and 5001. Ben's confirmation says 0, and 90
  // seconds allow 4500 more, so only the second is refused.
  await expect.poll(() => lacksKey.mock.calls.length).toBe(1)
  expect(heard).toEqual([byEve])

  vi.advanceTimersByTime(90_000)
  const anew = benHears()
  // Ada's number is 4500 by now, so 4001 is old even for a hearer who has never received it.
  anew.confirm(ada.number)
  for (const packet of guessed.slice(0, 1)) anew.opened.handle(packet)
  // Packets are judged in order, so once this one is heard, the guessed one before it has been
  // dropped.
  for (const packet of await send(Stream.screenSound, 1, byAda, eveFromAda, benFromAda)) anew.opened.handle(packet)
  await expect.poll(() => anew.heard).toEqual([byAda])
})
