/**
 * The packets of one stay, sealed under a key of its own. A packet's stream and number make its nonce, so none may ever
 * count twice under one key: whoever comes back goes on counting.
 */
import type { Bytes } from '../../model/keys'
import type { Packet, Stream } from '../../protocol/media'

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
    private readonly stream: Stream,
    secret: Bytes,
    private readonly send: (packet: Packet) => void,
  ) {
    this.#key = importKey(secret)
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

  constructor(
    private readonly receive: (stream: number, content: Bytes) => void,
    /** Something came that no known key opens. */
    private readonly lacksKey: () => void = () => {},
  ) {}

  takeKey(secret: Bytes) {
    this.#keys = [importKey(secret), ...this.#keys.slice(0, 1)]
  }

  /** What doesn't open, was here before or comes after a later one is dropped: it is played at once, or not at all. */
  take(packet: Packet) {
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
