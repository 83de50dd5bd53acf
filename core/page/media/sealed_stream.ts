/**
 * The packets of one stay, sealed under a key of its own. A packet's stream and number make its nonce, so none may ever
 * count twice under one key: whoever comes back goes on counting.
 */
import type { Bytes } from '../../model/keys'
import type { Packet, Stream } from '../../protocol/media'

/** A node can hold back what people say, and pass it on when they have long gone: now and then they have to say that they are there. */
const askedAfterMs = 20_000
const believedMs = 60_000

const { subtle } = crypto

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
  #number = 0
  /** Packets leave in their order, however long each takes to seal. */
  #last: Promise<unknown> = Promise.resolve()

  constructor(
    readonly stream: Stream,
    secret: Bytes,
    private readonly send: (packet: Packet) => void,
  ) {
    this.#key = importKey(secret)
  }

  /** How far it has come. */
  get number() {
    return this.#number
  }

  /** From the next packet on. */
  takeKey(secret: Bytes) {
    this.#key = importKey(secret)
  }

  pass(content: Bytes, isKey = false) {
    const key = this.#key
    const { stream } = this
    const number = ++this.#number
    const sealing = key.then((key) => subtle.encrypt(howFor(stream, number), key, content))
    this.#last = this.#last.then(async () => this.send({ stream, number, isKey, box: new Uint8Array(await sealing) }))
  }
}

/** What somebody else sends. */
export class OpenedStreams {
  /** The newest first. Packets under the one before it may still be on their way. */
  #keys: readonly Promise<CryptoKey>[] = []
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
  takeKey(secret: Bytes, from: readonly number[] = []) {
    this.#keys = [importKey(secret), ...this.#keys.slice(0, 1)]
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

  async #open({ stream, number, box }: Packet) {
    for (const key of this.#keys) {
      try {
        return new Uint8Array(await subtle.decrypt(howFor(stream, number), await key, new Uint8Array(box)))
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
