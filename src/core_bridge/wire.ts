/**
 * The byte form of every value that passes between the application, its core, the home node and the host: little-endian
 * numbers, lengths and counts of four bytes, records as their fields one after another. Nothing on the wire says what
 * it is; both sides know the types from the same declarations.
 */

export interface Codec<T> {
  /** Tells two codecs apart when both sides compare their declarations. */
  readonly type: string
  write(out: Writer, value: T): void
  read(from: Reader): T
}

export type Value<C> = C extends Codec<infer T> ? T : never

export type Fields = Readonly<Record<string, Codec<unknown>>>

type MayBeAbsent<F extends Fields> = { [K in keyof F]: undefined extends Value<F[K]> ? K : never }[keyof F]

export type FieldValues<F extends Fields> = {
  readonly [K in Exclude<keyof F, MayBeAbsent<F>>]: Value<F[K]>
} & { readonly [K in MayBeAbsent<F>]?: Value<F[K]> }

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
const byteText = new TextDecoder('latin1')

export class Writer {
  #bytes: Uint8Array<ArrayBuffer>
  #view: DataView
  #length = 0

  constructor(capacity = 256) {
    this.#bytes = new Uint8Array(capacity)
    this.#view = new DataView(this.#bytes.buffer)
  }

  /** Makes room for `size` more bytes and returns where they start. */
  #room(size: number) {
    const start = this.#length
    this.#length += size
    if (this.#length > this.#bytes.length) {
      const grown = new Uint8Array(Math.max(this.#bytes.length * 2, this.#length))
      grown.set(this.#bytes.subarray(0, start))
      this.#bytes = grown
      this.#view = new DataView(grown.buffer)
    }
    return start
  }

  byte(value: number) {
    const at = this.#room(1)
    this.#view.setUint8(at, value)
  }

  u32(value: number) {
    const at = this.#room(4)
    this.#view.setUint32(at, value, true)
  }

  i64(value: number) {
    const at = this.#room(8)
    this.#view.setBigInt64(at, BigInt(Math.trunc(value)), true)
  }

  f64(value: number) {
    const at = this.#room(8)
    this.#view.setFloat64(at, value, true)
  }

  raw(value: Uint8Array) {
    const at = this.#room(value.length)
    this.#bytes.set(value, at)
  }

  bytes(value: Uint8Array) {
    this.u32(value.length)
    this.raw(value)
  }

  /** What `write` adds, behind its length in bytes. */
  sized(write: () => void) {
    const at = this.#room(4)
    write()
    this.#view.setUint32(at, this.#length - at - 4, true)
  }

  text(value: string) {
    this.bytes(encoder.encode(value))
  }

  finish() {
    return this.#bytes.subarray(0, this.#length)
  }
}

export class Reader {
  readonly #view: DataView
  #at: number

  constructor(
    readonly source: Uint8Array,
    start = 0,
  ) {
    this.#view = new DataView(source.buffer, source.byteOffset, source.byteLength)
    this.#at = start
  }

  get position() {
    return this.#at
  }

  #step(size: number) {
    const start = this.#at
    this.#at += size
    return start
  }

  byte() {
    return this.#view.getUint8(this.#step(1))
  }

  u32() {
    return this.#view.getUint32(this.#step(4), true)
  }

  i32() {
    return this.#view.getInt32(this.#step(4), true)
  }

  i64() {
    return Number(this.#view.getBigInt64(this.#step(8), true))
  }

  u64() {
    return Number(this.#view.getBigUint64(this.#step(8), true))
  }

  f64() {
    return this.#view.getFloat64(this.#step(8), true)
  }

  /** The bytes as they lie in the message, without a copy. */
  slice(length: number) {
    if (length < 0 || this.#at + length > this.source.length)
      throw new RangeError('the message is shorter than it says')
    const start = this.#step(length)
    return this.source.subarray(start, start + length)
  }

  rest() {
    return this.slice(this.source.length - this.#at)
  }

  text() {
    return decoder.decode(this.slice(this.i32()))
  }
}

const simple = <T>(type: string, write: (out: Writer, value: T) => void, read: (from: Reader) => T): Codec<T> => ({
  type,
  write,
  read,
})

export const bool = simple<boolean>(
  'bool',
  (out, value) => out.byte(value ? 1 : 0),
  (from) => from.byte() !== 0,
)

export const u8 = simple<number>(
  'u8',
  (out, value) => out.byte(value),
  (from) => from.byte(),
)

export const u32 = simple<number>(
  'u32',
  (out, value) => out.u32(value),
  (from) => from.u32(),
)

export const i64 = simple<number>(
  'i64',
  (out, value) => out.i64(value),
  (from) => from.i64(),
)

/** Times in milliseconds and sizes in bytes: exact up to 2^53, which none of them reaches. */
export const u64 = simple<number>(
  'u64',
  (out, value) => out.i64(value),
  (from) => from.u64(),
)

export const f64 = simple<number>(
  'f64',
  (out, value) => out.f64(value),
  (from) => from.f64(),
)

export const text = simple<string>(
  'text',
  (out, value) => out.text(value),
  (from) => from.text(),
)

/** A text that is one of a few words. Where nothing is set, or a word that a newer version added, it is the first. */
export const oneOf = <W extends string>(first: W, ...others: readonly W[]): Codec<W> => {
  const words = new Map<string, W>([first, ...others].map((word) => [word, word]))
  return { ...text, read: (from) => words.get(from.text()) ?? first }
}

/** Bytes are copied out of the message, which may be large and would otherwise be kept alive by them. */
export const bytes = simple<Uint8Array>(
  'bytes',
  (out, value) => out.bytes(value),
  (from) => from.slice(from.i32()).slice(),
)

export const nothing = simple<void>(
  'nothing',
  () => {},
  () => {},
)

export const optional = <T>(inner: Codec<T>): Codec<T | undefined> => ({
  type: `${inner.type}?`,
  write(out, value) {
    out.byte(value === undefined ? 0 : 1)
    if (value !== undefined) inner.write(out, value)
  },
  read: (from) => (from.byte() === 0 ? undefined : inner.read(from)),
})

export const list = <T>(inner: Codec<T>): Codec<readonly T[]> => ({
  type: `[${inner.type}]`,
  write(out, values) {
    out.u32(values.length)
    for (const value of values) inner.write(out, value)
  },
  read(from) {
    const count = from.i32()
    if (count < 0) throw new RangeError('a list of less than nothing')
    const values: T[] = []
    // pushed one by one: a forged count ends at the end of the message, before it costs memory
    for (let i = 0; i < count; i++) values.push(inner.read(from))
    return values
  },
})

/** The fields of a message one after another, without a record's memory. */
export const fields = <F extends Fields>(declared: F): Codec<FieldValues<F>> => {
  const entries = Object.entries(declared) as [string, Codec<unknown>][]
  return {
    type: `{${entries.map(([name, codec]) => `${name}:${codec.type}`).join(',')}}`,
    write(out, value) {
      const values = value as Readonly<Record<string, unknown>>
      for (const [name, codec] of entries) codec.write(out, values[name])
    },
    read(from) {
      const values: Record<string, unknown> = {}
      for (const [name, codec] of entries) values[name] = codec.read(from)
      return values as FieldValues<F>
    },
  }
}

/** How many bytes half a memory of records holds. */
const mostRemembered = 1024 * 1024

/** Remembers the latest records by their bytes, the older half being dropped whenever the younger is full. */
class RecentRecords {
  #young = new Map<string, object>()
  #old = new Map<string, object>()
  #size = 0

  same<T extends object>(key: string, fresh: T): T {
    const known = this.#young.get(key) ?? this.#old.get(key)
    const kept = (known as T | undefined) ?? fresh
    if (!this.#young.has(key)) this.#size += key.length
    this.#young.set(key, kept)
    if (this.#size > mostRemembered) {
      this.#old = this.#young
      this.#young = new Map()
      this.#size = 0
    }
    return kept
  }
}

const largestRemembered = 64 * 1024

/**
 * An immutable record. One whose bytes are those of an earlier one is the same object, so that views compare records by
 * identity and nothing unchanged draws again.
 */
export const record = <F extends Fields>(name: string, declared: F): Codec<FieldValues<F>> => {
  const inner = fields(declared)
  const recent = new RecentRecords()
  return {
    type: name + inner.type,
    write: inner.write,
    read(from) {
      const start = from.position
      const fresh = inner.read(from)
      Object.freeze(fresh)
      const length = from.position - start
      if (length > largestRemembered) return fresh
      return recent.same(byteText.decode(from.source.subarray(start, start + length)), fresh)
    },
  }
}

export const encode = <T>(codec: Codec<T>, value: T) => {
  const out = new Writer()
  codec.write(out, value)
  return out.finish()
}

export const decode = <T>(codec: Codec<T>, message: Uint8Array) => codec.read(new Reader(message))

const nothingSet = new Uint8Array(1024)

/** A record of which only some fields are known; the others are absent, empty, off or 0. */
export const make = <T extends object>(record: Codec<T>, known: Partial<T>): T => ({
  ...decode(record, nothingSet),
  ...known,
})
