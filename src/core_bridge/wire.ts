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

/**
 * A codec whose bytes other versions read too, older and newer ones. Whatever is kept, signed or told to a node has one, so
 * that a field can be added anywhere without a thought for what lies there already.
 */
export interface Lasting<T> extends Codec<T> {
  readonly lasting: true
}

export type Value<C> = C extends Codec<infer T> ? T : never

export type Fields = Readonly<Record<string, Codec<unknown>>>

type NobodyNeeds<F extends Fields> = { [K in keyof F]: F[K] extends Unused ? K : never }[keyof F]
type MayBeAbsent<F extends Fields> = {
  [K in Exclude<keyof F, NobodyNeeds<F>>]: undefined extends Value<F[K]> ? K : never
}[Exclude<keyof F, NobodyNeeds<F>>]

/** `keyof Omit` and `keyof Pick` let editors find a field's declaration, and rename it everywhere. */
export type FieldValues<F extends Fields> = {
  readonly [K in keyof Omit<F, MayBeAbsent<F> | NobodyNeeds<F>>]: Value<F[K]>
} & { readonly [K in keyof Pick<F, MayBeAbsent<F>>]?: Value<F[K]> }

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
const byteText = new TextDecoder('latin1')

const mostPlain = 64

/** No time, size or number comes near it, also by a clock that is far off: it is still a moment that a `Date` knows. */
const mostU64 = 8e15

export class Writer {
  #bytes: Uint8Array<ArrayBuffer>
  #view: DataView
  #length = 0
  /** Whether fields are written with their names. */
  named = false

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
    const at = this.#room(4)
    // no letter takes more than three bytes
    const start = this.#room(value.length * 3)
    this.#length = start + this.#letters(start, value)
    this.#view.setUint32(at, this.#length - start, true)
  }

  /** Most texts are short and plain: for these a call out of JavaScript takes longer than the letters. */
  #letters(start: number, value: string) {
    for (let i = 0; i < value.length; i++) {
      const letter = value.charCodeAt(i)
      if (letter > 127 || i === mostPlain) return encoder.encodeInto(value, this.#bytes.subarray(start)).written
      this.#bytes[start + i] = letter
    }
    return value.length
  }

  finish() {
    return this.#bytes.subarray(0, this.#length)
  }

  /** Forgets what was written, for the next use of its room. */
  clear() {
    this.#length = 0
    this.named = false
  }
}

export class Reader {
  readonly #view: DataView
  #at: number
  #end: number
  /** Whether fields were written with their names. */
  named = false

  constructor(
    readonly source: Uint8Array,
    start = 0,
  ) {
    this.#view = new DataView(source.buffer, source.byteOffset, source.byteLength)
    this.#at = start
    this.#end = source.length
  }

  get position() {
    return this.#at
  }

  #step(size: number) {
    const start = this.#at
    if (size < 0 || start + size > this.#end) throw new RangeError('the message is shorter than it says')
    this.#at += size
    return start
  }

  /** What `Writer.sized` wrote: `read` gets no further than its end, and what it leaves is skipped. */
  sized<T>(read: () => T): T {
    const size = this.u32()
    const outer = this.#end
    const end = this.#step(size) + size
    this.#at = end - size
    this.#end = end
    const value = read()
    this.#at = end
    this.#end = outer
    return value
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

  /** Others write what they like: a time that is none would keep all that stands around it from being drawn. */
  u64() {
    return Math.min(Number(this.#view.getBigUint64(this.#step(8), true)), mostU64)
  }

  f64() {
    return this.#view.getFloat64(this.#step(8), true)
  }

  /** The bytes as they lie in the message, without a copy. */
  slice(length: number) {
    const start = this.#step(length)
    return this.source.subarray(start, start + length)
  }

  rest() {
    return this.slice(this.#end - this.#at)
  }

  text() {
    return decoder.decode(this.slice(this.i32()))
  }
}

const simple = <T>(type: string, write: (out: Writer, value: T) => void, read: (from: Reader) => T): Lasting<T> => ({
  type,
  write,
  read,
  lasting: true,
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
export const oneOf = <W extends string>(first: W, ...others: readonly W[]): Lasting<W> => {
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

interface MakeOptional {
  <T>(inner: Lasting<T>): Lasting<T | undefined>
  <T>(inner: Codec<T>): Codec<T | undefined>
}

export const optional: MakeOptional = <T>(inner: Codec<T>): Lasting<T | undefined> => ({
  lasting: true,
  type: `${inner.type}?`,
  write(out, value) {
    out.byte(value === undefined ? 0 : 1)
    if (value !== undefined) inner.write(out, value)
  },
  read: (from) => (from.byte() === 0 ? undefined : inner.read(from)),
})

interface MakeList {
  <T>(inner: Lasting<T>): Lasting<readonly T[]>
  <T>(inner: Codec<T>): Codec<readonly T[]>
}

export const list: MakeList = <T>(inner: Codec<T>): Lasting<readonly T[]> => ({
  lasting: true,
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

const nothingSet = new Uint8Array(1024)

/** What a codec reads where nothing was written: absent, empty, off or 0. */
export const emptyOf = <T>(codec: Codec<T>): T => codec.read(new Reader(nothingSet))

const hasNothing = (value: unknown) => (Array.isArray(value) || value instanceof Uint8Array) && value.length === 0

/** Whether a field needn't be written, since it reads as the same without. */
export const isAbsent = (value: unknown, absent: unknown) =>
  value === absent || (hasNothing(value) && hasNothing(absent))

/** A field that the contract has and nobody needs: it can't be named in the code, and a copy of its record keeps it as it came. */
export interface Unused extends Codec<unknown> {
  readonly unused: true
}

export const unused = <T>(inner: Codec<T>): Unused => ({
  unused: true,
  type: inner.type,
  write: (out, value) => inner.write(out, value === undefined ? emptyOf(inner) : (value as T)),
  read(from) {
    const value = inner.read(from)
    return isAbsent(value, emptyOf(inner)) ? undefined : value
  },
})

/** The fields of a message one after another, without a record's memory. */
export const fields = <F extends Fields>(declared: F): Codec<FieldValues<F>> => {
  const entries = Object.entries(declared) as [string, Codec<unknown>][]
  const codecs = new Map(entries)
  let empty: Readonly<Record<string, unknown>> | undefined
  const emptyFields = () => {
    empty ??= Object.fromEntries(entries.map(([name, codec]) => [name, emptyOf(codec)]))
    return empty
  }
  const writeNamed = (out: Writer, values: Readonly<Record<string, unknown>>) => {
    for (const [name, codec] of entries) {
      const value = values[name]
      if (isAbsent(value, emptyFields()[name])) continue
      out.text(name)
      out.sized(() => codec.write(out, value))
    }
    out.text('')
  }
  const readNamed = (from: Reader) => {
    const values = { ...emptyFields() }
    for (let name = from.text(); name !== ''; name = from.text()) {
      const codec = codecs.get(name)
      from.sized(() => {
        if (codec) values[name] = codec.read(from)
      })
    }
    return values
  }
  return {
    type: `{${entries.map(([name, codec]) => `${name}:${codec.type}`).join(',')}}`,
    write(out, value) {
      const values = value as Readonly<Record<string, unknown>>
      if (out.named) writeNamed(out, values)
      else for (const [name, codec] of entries) codec.write(out, values[name])
    },
    read(from) {
      if (from.named) return readNamed(from) as FieldValues<F>
      const values: Record<string, unknown> = {}
      for (const [name, codec] of entries) values[name] = codec.read(from)
      return values as FieldValues<F>
    },
  }
}

const inForm = <T>(inner: Codec<T>, isNamed: boolean): Lasting<T> => ({
  lasting: true,
  type: `${isNamed ? 'named' : 'settled'} ${inner.type}`,
  write(out, value) {
    const outer = out.named
    out.named = isNamed
    inner.write(out, value)
    out.named = outer
  },
  read(from) {
    const outer = from.named
    from.named = isNamed
    const value = inner.read(from)
    from.named = outer
    return value
  },
})

/**
 * Records of the contract where they are kept, or where pages and nodes of different versions tell them to each other: every
 * field with its name, unless it is empty. One that a version doesn't know is skipped, one that it misses reads as empty.
 */
export const named = <T>(inner: Codec<T>) => inForm(inner, true)

/** Fields that will never change, for what there is too much of to write a number or name with each. */
export const settled = <F extends Fields>(declared: F) => inForm(fields(declared), false)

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
      if (from.named || length > largestRemembered) return fresh
      return recent.same(byteText.decode(from.source.subarray(start, start + length)), fresh)
    },
  }
}

const mostRoom = 1024 * 1024
/** Values are written into the same room one after another, and leave it in their own size. */
let spare: Writer | undefined

export const written = (write: (out: Writer) => void) => {
  const out = spare ?? new Writer()
  // whatever a codec encodes meanwhile takes another one
  spare = undefined
  write(out)
  const bytes = out.finish()
  if (bytes.buffer.byteLength > mostRoom) return bytes
  const own = bytes.slice()
  out.clear()
  spare = out
  return own
}

export const encode = <T>(codec: Codec<T>, value: T) => written((out) => codec.write(out, value))

export const decode = <T>(codec: Codec<T>, message: Uint8Array) => codec.read(new Reader(message))

/** A record of which only some fields are known; the others are absent, empty, off or 0. */
export const make = <T extends object>(record: Codec<T>, known: Partial<T>): T => ({
  ...emptyOf(record),
  ...known,
})
