/**
 * Sound and pictures on their way through the node: sealed packets on sockets of their own, so that no news holds up
 * speech. A page sends one packet a message; it gets one message with those of all the others.
 */
import { Reader, Writer } from '../../src/core_bridge/wire'

/** What a person sends at the same time, each as a stream with its own numbers. */
export const Stream = {
  /** Comes back at once, to measure the way. */
  echo: 0,
  voice: 1,
  /** What a shared screen plays. */
  screenSound: 2,
  camera: 3,
  screen: 4,
  /** By this page and node agree on a data channel for voice. */
  line: 5,
  /** Comes back at once by that channel, to judge it. */
  lineTried: 6,
  /** The same, while the page wants to hear the others there. */
  lineUsed: 7,
} as const
export type Stream = (typeof Stream)[keyof typeof Stream]

interface StreamBounds {
  readonly mostBytes: number
  /** What was held up by the network arrives at once: more than is made in a second. */
  readonly mostASecond: number
  readonly mostBytesASecond: number
}

const question: StreamBounds = { mostBytes: 0, mostASecond: 10, mostBytesASecond: 0 }
const sound: StreamBounds = { mostBytes: 1300, mostASecond: 150, mostBytesASecond: 150 * 1300 }
/** Far more than the sharpest screen takes: each byte goes to everybody who watches. */
const picture: StreamBounds = { mostBytes: 2_000_000, mostASecond: 150, mostBytesASecond: 20_000_000 }
/** Everybody in the call sees it without being asked. */
const camera: StreamBounds = { mostBytes: 1_000_000, mostASecond: 75, mostBytesASecond: 5_000_000 }

const bounds: ReadonlyMap<number, StreamBounds> = new Map<Stream, StreamBounds>([
  [Stream.echo, question],
  [Stream.voice, sound],
  [Stream.screenSound, sound],
  [Stream.camera, camera],
  [Stream.screen, picture],
  [Stream.line, { mostBytes: 200, mostASecond: 1, mostBytesASecond: 200 }],
  [Stream.lineTried, question],
  [Stream.lineUsed, question],
])

/** Nothing for a stream that this version doesn't know. */
export const boundsOf = (stream: number) => bounds.get(stream)

export interface Packet {
  readonly stream: number
  /** Counts up from 1 within the stream; no two packets under one key have the same. */
  readonly number: number
  readonly box: Uint8Array
  /** A picture that needs none of those before it: whoever comes late or fell behind goes on with it. */
  readonly isKey?: boolean
}

export interface PassedPacket extends Packet {
  /** The seat of whoever sent it. */
  readonly from: number
}

const keyMark = 0x80

const markedStream = ({ stream, isKey }: Packet) => (isKey ? stream | keyMark : stream)

const readMarked = (byte: number) => ({ stream: byte & ~keyMark, isKey: (byte & keyMark) !== 0 })

export const packetBytes = (packet: Packet) => {
  const { number, box } = packet
  const out = new Writer(box.length + 5)
  out.byte(markedStream(packet))
  out.u32(number)
  out.raw(box)
  return out.finish()
}

export const readPacket = (message: Uint8Array): Packet => {
  const from = new Reader(message)
  return { ...readMarked(from.byte()), number: from.u32(), box: from.rest() }
}

/** A message to a hearer is any number of these, one after another. */
export const passedBytes = (packet: PassedPacket) => {
  const { from, number, box } = packet
  const out = new Writer(box.length + 13)
  out.u32(from)
  out.byte(markedStream(packet))
  out.u32(number)
  out.bytes(box)
  return out.finish()
}

export const readPassed = (message: Uint8Array, most = Number.POSITIVE_INFINITY) => {
  const from = new Reader(message)
  const packets: PassedPacket[] = []
  while (from.position < message.length && packets.length < most) {
    packets.push({ from: from.u32(), ...readMarked(from.byte()), number: from.u32(), box: from.slice(from.u32()) })
  }
  return packets
}

/** Lets each number of a stream count once, though some overtake others on the way. */
export class OnceEach {
  /** The latest number for each remainder: whatever isn't later than that has been here or is too late. */
  readonly #latest = new Uint32Array(64)

  take(number: number) {
    const slot = number % this.#latest.length
    if (number <= (this.#latest[slot] ?? 0)) return false
    this.#latest[slot] = number
    return true
  }
}

/** Where a node takes these sockets, with the ticket that it gave to one device for one of them. */
export const mediaPath = '/media/'

/** The same for pictures: they have a socket of their own, so that none holds up speech. */
export const picturesPath = '/pictures/'

/**
 * In the place of a sender's seat: the node itself tells somebody who shares how many watch, as the packet's number. Whoever
 * has just come, or fell behind, waits for a key picture.
 */
export const fromNode = 0
