/**
 * The packets of one stay, sealed under a key of its own. A packet's stream and number make its nonce, so none may ever
 * count twice under one key: whoever comes back goes on counting.
 */
import { type Bytes, joined, sameBytes, tagFor } from '../../model/keys'
import { type Packet, Stream } from '../../protocol/media'

/** A node can hold back what people say, and pass it on when they have long gone: now and then they have to say that they are there. */
const askedAfterMs = 20_000
const believedMs = 60_000

const { subtle } = crypto

/**
 * What packets are sealed under. All who hear somebody have the secret, and could speak with it in their name: so each packet has
 * a short tag for each of them, made with a key that only the speaker and this one have.
 */
export interface StreamKey {
  readonly secret: Bytes
  /** By their devices. Their tags stand in this order, and those who come later are added. */
  readonly hearers: ReadonlyMap<string, Bytes>
}

/** What somebody checks their own tag with. */
export interface TagCheck {
  readonly key: Bytes
  readonly place: number
}

/** Whoever guesses needs some 4000 million tries for each packet. */
const tagLength = 4

/** No tag counts in another stream, or another time. */
const tagOf = async (key: Bytes, stream: number, number: number, content: Uint8Array) => {
  const { iv } = howFor(stream, number)
  return (await tagFor(key, joined(iv, content))).subarray(0, tagLength)
}

/**
 * Versions that know of no tags play and show what has some: behind a picture they read nothing, and in an Opus packet tags lie in
 * the padding (RFC 6716, 3.2.5), which begins by saying that it holds nothing for the decoder.
 */
const roomForTags = (stream: Stream, content: Bytes, length: number) => {
  const [start = 0] = content
  const isSoundInOneFrame = (stream === Stream.voice || stream === Stream.screenSound) && (start & 3) === 0
  if (!isSoundInOneFrame) return content
  const oneFramePadded = 0x41
  return joined(new Uint8Array([start | 3, oneFramePadded, length + 1]), content.subarray(1), new Uint8Array([1]))
}

/** The last byte tells how many tags there are. */
const tagged = async (hearers: StreamKey['hearers'], stream: Stream, number: number, content: Bytes) => {
  const keys = [...hearers.values()]
  if (keys.length === 0) return content // nobody hears it
  const statement = roomForTags(stream, content, keys.length * tagLength + 1)
  const tags = await Promise.all(keys.map((key) => tagOf(key, stream, number, statement)))
  return joined(statement, ...tags, new Uint8Array([keys.length]))
}

const isTagged = async ({ key, place }: TagCheck, { stream, number }: Packet, content: Bytes) => {
  const end = content.length - 1 - (content.at(-1) ?? 0) * tagLength
  const at = end + place * tagLength
  const tag = content.subarray(at, Math.min(at + tagLength, content.length - 1))
  return end > 0 && sameBytes(tag, await tagOf(key, stream, number, content.subarray(0, end)))
}

const importKey = (secret: Bytes) => subtle.importKey('raw', secret, 'AES-GCM', false, ['encrypt', 'decrypt'])

const howFor = (stream: number, number: number) => {
  const iv = new Uint8Array(12)
  const view = new DataView(iv.buffer)
  view.setUint8(0, stream)
  view.setUint32(8, number)
  return { name: 'AES-GCM', iv }
}

/** What a person sends. */
export class SealedStream {
  #key: Promise<CryptoKey>
  #hearers: StreamKey['hearers']
  #number = 0
  /** Packets leave in their order, however long each takes to seal. */
  #last: Promise<unknown> = Promise.resolve()

  constructor(
    readonly stream: Stream,
    { secret, hearers }: StreamKey,
    private readonly send: (packet: Packet) => void,
  ) {
    this.#key = importKey(secret)
    this.#hearers = hearers
  }

  /** How far it has come. */
  get number() {
    return this.#number
  }

  /** From the next packet on. */
  takeKey({ secret, hearers }: StreamKey) {
    this.#key = importKey(secret)
    this.#hearers = hearers
  }

  pass(content: Bytes, isKey = false) {
    const { stream } = this
    const number = ++this.#number
    const sealing = this.#seal(number, content)
    this.#last = this.#last.then(async () => this.send({ stream, number, isKey, box: new Uint8Array(await sealing) }))
  }

  async #seal(number: number, content: Bytes) {
    const key = this.#key
    const whole = await tagged(this.#hearers, this.stream, number, content)
    return subtle.encrypt(howFor(this.stream, number), await key, whole)
  }
}

interface KnownKey {
  readonly key: Promise<CryptoKey>
  /** Nothing where its owner's version knows of no tags. */
  readonly check: TagCheck | undefined
}

/** What somebody else sends. */
export class OpenedStreams {
  /** The newest first. Packets under the one before it may still be on their way. */
  #keys: readonly KnownKey[] = []
  /** The number of each stream's latest packet. */
  readonly #latest = new Map<number, number>()
  #last: Promise<unknown> = Promise.resolve()
  #toldAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly receive: (stream: number, content: Bytes) => void,
    /** Something came that no known key opens, or its sender hasn't told it for long. */
    private readonly lacksKey: () => void = () => {},
  ) {}

  /** Told by the sender's page. What its streams sent before these numbers isn't played any more. */
  takeKey(secret: Bytes, from: readonly number[] = [], check?: TagCheck) {
    this.#keys = [{ key: importKey(secret), check }, ...this.#keys.slice(0, 1)]
    this.#toldAt = performance.now()
    for (const [stream, number] of from.entries()) {
      this.#latest.set(stream, Math.max(number, this.#latest.get(stream) ?? 0))
    }
  }

  /** What doesn't open, was here before or comes after a later one is dropped: it is played at once, or not at all. */
  take(packet: Packet) {
    const silentMs = performance.now() - this.#toldAt
    if (silentMs > askedAfterMs) this.lacksKey()
    if (silentMs > believedMs) return
    const opening = this.#open(packet)
    this.#last = this.#last.then(async () => {
      const content = await opening
      if (!content) this.lacksKey()
      else if (this.#isNew(packet)) this.receive(packet.stream, content)
    })
  }

  async #open(packet: Packet) {
    const { stream, number, box } = packet
    for (const { key, check } of this.#keys) {
      try {
        const content = new Uint8Array(await subtle.decrypt(howFor(stream, number), await key, new Uint8Array(box)))
        return !check || (await isTagged(check, packet, content)) ? content : undefined
      } catch {
        // sealed under the other key, or by somebody else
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
