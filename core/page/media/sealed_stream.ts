/**
 * Seals and opens the packets of a call.
 *
 * Each device has a key of its own in each call. The stream and the number of a packet make its nonce, so no number may be used
 * twice with one key: a stream that stops and begins again continues its numbers.
 */
import { type Bytes, digest, joined, sameBytes, tagFor } from '../../model/keys'
import { type Packet, Stream } from '../../protocol/media'

/**
 * A node could hold packets back, and deliver them when the sender has long left. So senders have to confirm their key again and
 * again. If they haven't for `confirmAfterMs`, they are asked to. After `droppedAfterMs` their packets are dropped.
 */
const confirmAfterMs = 20_000
const droppedAfterMs = 60_000

const { subtle } = crypto

/**
 * The key of a sender's packets. Everybody who hears the sender has the secret, and could use it to speak in the sender's name.
 * So each packet also has a short tag for each hearer, made with a key that only the two of them have.
 */
export interface StreamKey {
  readonly secret: Bytes
  /** The key for each hearer's tag, by device. The tags are in this order, and new hearers are added at the end. */
  readonly hearers: ReadonlyMap<string, Bytes>
}

/** A hearer's key, and the position of their tag. */
export interface TagCheck {
  readonly key: Bytes
  readonly position: number
}

const isSound = (stream: number) => stream === Stream.voice || stream === Stream.screenSound

/**
 * In bytes. After a wrong tag nothing is played until the sender has confirmed the key again, so a forger has one guess a second.
 * One byte is enough then for the 20 ms of sound in a packet. A single picture can show everything, so its tags are longer.
 */
const tagLengthOf = (stream: number) => (isSound(stream) ? 1 : 4)

/**
 * Packet numbers also grow while nothing is sent, by one in 20 ms as in speech. Those that are more than 90 seconds ahead of the
 * last confirmation are refused. Otherwise a forger could find the tags of a silent person's next packets one by one, and send
 * them all together, as a word, once the hearer's page was reloaded.
 */
const numberMs = 20
const furthestAhead = 90_000 / numberMs

/**
 * The tags are made from this, since a picture is too large to be read once for each hearer. It includes the stream and the
 * number, so that they aren't valid for any other packet.
 */
const digestOf = (stream: number, number: number, content: Uint8Array) =>
  digest(joined(cipherFor(stream, number).iv, content))

const tagOf = async (key: Bytes, stream: number, contentDigest: Bytes) =>
  (await tagFor(key, contentDigest)).subarray(0, tagLengthOf(stream))

/**
 * The tags of sound lie in the padding of the Opus packet (RFC 6716, 3.2.5), which decoders skip. This is its second byte: one
 * frame, with padding.
 */
const oneFramePadded = 0x41

/**
 * Announces padding in an Opus packet of one frame, and begins it with a 0: it contains nothing for the decoder. The caller adds
 * the other `length` bytes.
 */
const withPaddingBegun = (content: Bytes, length: number) =>
  joined(new Uint8Array([(content[0] ?? 0) | 3, oneFramePadded, length + 1]), content.subarray(1), new Uint8Array([0]))

/** Whether an Opus packet has one frame of at most 20 ms, and padding. A longer one could contain a word. */
const isShort = ([start = 0, frames]: Bytes) =>
  // frames of more than 20 ms have a first byte below 0x60, with the bit 0x10
  (start & 3) === 3 && frames === oneFramePadded && (start >= 0x60 || (start & 0x10) === 0)

/** Adds the tags. The last byte is their number. Versions that don't know tags overlook them, in pictures too. */
const tagged = async (hearers: StreamKey['hearers'], stream: Stream, number: number, content: Bytes) => {
  const keys = [...hearers.values()]
  const tagsAndCount = keys.length * tagLengthOf(stream) + 1
  const signedPart = isSound(stream) ? withPaddingBegun(content, tagsAndCount) : content
  const signedDigest = await digestOf(stream, number, signedPart)
  const tags = await Promise.all(keys.map((key) => tagOf(key, stream, signedDigest)))
  return joined(signedPart, ...tags, new Uint8Array([keys.length]))
}

/** The tag is missing if the packet was sealed before this hearer came. */
const checkTag = async ({ key, position }: TagCheck, { stream, number }: Packet, content: Bytes) => {
  const count = content.at(-1) ?? 0
  const length = tagLengthOf(stream)
  const end = content.length - 1 - count * length
  if (position >= count || end <= 0 || (isSound(stream) && !isShort(content))) return 'missing'
  const at = end + position * length
  const right = await tagOf(key, stream, await digestOf(stream, number, content.subarray(0, end)))
  return sameBytes(content.subarray(at, at + length), right) ? 'right' : 'wrong'
}

const importKey = (secret: Bytes) => subtle.importKey('raw', secret, 'AES-GCM', false, ['encrypt', 'decrypt'])

const cipherFor = (stream: number, number: number) => {
  const iv = new Uint8Array(12)
  const view = new DataView(iv.buffer)
  view.setUint8(0, stream)
  view.setUint32(8, number)
  return { name: 'AES-GCM', iv }
}

/** One stream that this device sends. */
export class SealedStream {
  #key: Promise<CryptoKey>
  #hearers: StreamKey['hearers']
  #number = 0
  readonly #startedAt = performance.now()
  /** Packets are sent in order, however long each takes to seal. */
  #last: Promise<unknown> = Promise.resolve()

  constructor(
    readonly stream: Stream,
    { secret, hearers }: StreamKey,
    private readonly send: (packet: Packet) => void,
  ) {
    this.#key = importKey(secret)
    this.#hearers = hearers
  }

  /** The number that the stream has reached. */
  get number() {
    return Math.max(this.#number, Math.floor((performance.now() - this.#startedAt) / numberMs))
  }

  /** Uses another key from the next packet on. */
  takeKey({ secret, hearers }: StreamKey) {
    this.#key = importKey(secret)
    this.#hearers = hearers
  }

  pass(content: Bytes, isKeyPicture = false) {
    const { stream } = this
    const number = this.number + 1
    this.#number = number
    const sealing = this.#seal(number, content)
    this.#last = this.#last.then(async () =>
      this.send({ stream, number, isKey: isKeyPicture, box: new Uint8Array(await sealing) }),
    )
  }

  async #seal(number: number, content: Bytes) {
    const key = this.#key
    const whole = await tagged(this.#hearers, this.stream, number, content)
    return subtle.encrypt(cipherFor(this.stream, number), await key, whole)
  }
}

interface ReceivedKey {
  readonly secret: Bytes
  readonly key: Promise<CryptoKey>
  /** Undefined if the sender's version doesn't know tags. */
  readonly check: TagCheck | undefined
}

/** The streams that another device sends. */
export class OpenedStreams {
  /** The newest first. Packets that were sealed with the one before may still arrive. */
  #keys: readonly ReceivedKey[] = []
  /** The number of each stream's latest packet. */
  readonly #latest = new Map<number, number>()
  /** The numbers that came with the last confirmation. */
  #confirmedNumbers: readonly number[] = []
  #last: Promise<unknown> = Promise.resolve()
  #confirmedAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly receive: (stream: number, content: Bytes) => void,
    /** Called when no known key opens a packet, or when the sender has to confirm the key. */
    private readonly askForKey: () => void = () => {},
  ) {}

  /**
   * Adds or confirms the key that the sender's page has sent. `sentNumbers` has the number that each stream had reached then:
   * packets up to it are dropped because they were sent before.
   */
  takeKey(secret: Bytes, sentNumbers: readonly number[] = [], check?: TagCheck) {
    const others = this.#keys.filter((known) => !sameBytes(known.secret, secret))
    this.#keys = [{ secret, key: importKey(secret), check }, ...others.slice(0, 1)]
    this.#confirmedAt = performance.now()
    this.#confirmedNumbers = sentNumbers
    for (const [stream, number] of sentNumbers.entries()) {
      this.#latest.set(stream, Math.max(number, this.#latest.get(stream) ?? 0))
    }
  }

  /**
   * Opens a packet. It is dropped if it can't be opened, has come before, or comes after a later one: that is too late to play
   * it.
   */
  handle(packet: Packet) {
    if (this.#unconfirmedMs > confirmAfterMs) this.askForKey()
    if (this.#unconfirmedMs > droppedAfterMs) return
    const opening = this.#open(packet)
    this.#last = this.#last.then(async () => {
      const content = await opening
      if (!content) this.askForKey()
      else if (this.#unconfirmedMs <= droppedAfterMs && this.#isNew(packet)) this.receive(packet.stream, content)
    })
  }

  get #unconfirmedMs() {
    return performance.now() - this.#confirmedAt
  }

  async #open(packet: Packet) {
    const { stream, number, box } = packet
    if (number > (this.#confirmedNumbers[stream] ?? 0) + furthestAhead) return undefined
    for (const { key, check } of this.#keys) {
      try {
        const content = new Uint8Array(await subtle.decrypt(cipherFor(stream, number), await key, new Uint8Array(box)))
        const tag = check ? await checkTag(check, packet, content) : 'right'
        // another hearer has made this packet: they can't guess again until the sender has confirmed the key
        if (tag === 'wrong') this.#confirmedAt = Number.NEGATIVE_INFINITY
        return tag === 'right' ? content : undefined
      } catch {
        // sealed with the other key, or by somebody else
      }
    }
    return undefined
  }

  #isNew({ stream, number }: Packet) {
    if (number <= (this.#latest.get(stream) ?? 0)) return false
    this.#latest.set(stream, number)
    return true
  }
}
