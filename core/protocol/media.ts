/**
 * The packets in which sound and pictures pass through the node: sealed, and on separate sockets, so that other data never
 * holds up speech. A page sends one packet per message. It receives messages with the packets of several people.
 */
import { Reader, Writer } from '../../src/core_bridge/wire'

/** The streams that a page can send at the same time. Each has its own packet numbers. */
export const Stream = {
  /** The relay returns these packets immediately, to measure the round trip. */
  echo: 0,
  voice: 1,
  /** The sound of a shared screen. */
  screenSound: 2,
  camera: 3,
  screen: 4,
  /** Page and node use it to set up a data channel for voice. */
  line: 5,
  /** The node returns these packets immediately over that channel, to measure its quality. */
  lineProbe: 6,
  /** The same, and asks the node to send the others' voices over that channel too. */
  lineProbeInUse: 7,
  /** The node returns these packets immediately on the socket for pictures, to confirm what the page has sent before them. */
  arrived: 8,
} as const
export type Stream = (typeof Stream)[keyof typeof Stream]

export interface StreamBounds {
  readonly mostBytes: number
  /** More than a page makes in a second, because packets that the network held up arrive together. */
  readonly mostASecond: number
  readonly mostBytesASecond: number
}

const probe: StreamBounds = { mostBytes: 0, mostASecond: 10, mostBytesASecond: 0 }
/**
 * A voice has 50 packets a second. Among fifty people they have 180 bytes on average, since each has a tag for every hearer,
 * which proves who speaks. Single packets may need twice as much.
 */
const sound: StreamBounds = { mostBytes: 500, mostASecond: 150, mostBytesASecond: 150 * 180 }
/** Far more than the sharpest screen needs. There is a limit because each byte is sent to everybody who watches. */
const screen: StreamBounds = { mostBytes: 2_000_000, mostASecond: 150, mostBytesASecond: 20_000_000 }
/** Less than for a screen, because everybody in the call gets it without asking. */
const camera: StreamBounds = { mostBytes: 1_000_000, mostASecond: 75, mostBytesASecond: 5_000_000 }

const bounds: ReadonlyMap<number, StreamBounds> = new Map<Stream, StreamBounds>([
  [Stream.echo, probe],
  [Stream.voice, sound],
  [Stream.screenSound, sound],
  [Stream.camera, camera],
  [Stream.screen, screen],
  [Stream.line, { mostBytes: 200, mostASecond: 1, mostBytesASecond: 200 }],
  [Stream.lineProbe, probe],
  [Stream.lineProbeInUse, probe],
  // one for each picture
  [Stream.arrived, { ...probe, mostASecond: camera.mostASecond + screen.mostASecond }],
])

/** Undefined for a stream that this version doesn't know. */
export const boundsOf = (stream: number) => bounds.get(stream)

export interface Packet {
  readonly stream: number
  /** Counts up from 1 within the stream, and is never repeated while the key is the same. */
  readonly number: number
  /** The sealed content. */
  readonly box: Uint8Array
  /** A key picture: it can be decoded without the ones before it, so that viewers can begin or continue with it. */
  readonly isKey?: boolean
}

export interface PassedPacket extends Packet {
  /** The seat of the sender. */
  readonly from: number
}

const keyPictureBit = 0x80
/** The stream and number before a packet's content. */
const headerBytes = 5

const markedStream = ({ stream, isKey }: Packet) => (isKey ? stream | keyPictureBit : stream)

const readMarked = (byte: number) => ({ stream: byte & ~keyPictureBit, isKey: (byte & keyPictureBit) !== 0 })

export const packetBytes = (packet: Packet) => {
  const { number, box } = packet
  const out = new Writer(box.length + headerBytes)
  out.byte(markedStream(packet))
  out.u32(number)
  out.raw(box)
  return out.finish()
}

/** Undefined if the message is too short for a packet. */
export const readPacket = (message: Uint8Array): Packet | undefined => {
  if (message.length < headerBytes) return undefined
  const reader = new Reader(message)
  return { ...readMarked(reader.byte()), number: reader.u32(), box: reader.rest() }
}

/** A message to a listener consists of one or more of these. */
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
  const reader = new Reader(message)
  const packets: PassedPacket[] = []
  while (reader.position < message.length && packets.length < most) {
    const from = reader.u32()
    packets.push({ from, ...readMarked(reader.byte()), number: reader.u32(), box: reader.slice(reader.u32()) })
  }
  return packets
}

/** Lets each packet of a stream pass only once, also if packets arrive in another order. */
export class DuplicateFilter {
  /**
   * The latest number for each remainder of a division by 64. A packet that isn't higher than the one with its remainder is a
   * duplicate, or much too late.
   */
  readonly #latest = new Uint32Array(64)

  accepts(number: number) {
    const slot = number % this.#latest.length
    if (number <= (this.#latest[slot] ?? 0)) return false
    this.#latest[slot] = number
    return true
  }
}

/** The path for sound sockets. It is followed by a ticket, which the node has given to one device for one socket. */
export const mediaPath = '/media/'

/** The path for picture sockets, which are separate so that pictures never hold up speech. */
export const picturesPath = '/pictures/'

/**
 * Stands in `from` if a packet comes from the node itself. For a camera or screen, `number` then tells the page how many people
 * watch that stream. If there are any, one of them needs a key picture, to begin or to continue.
 */
export const fromNode = 0
