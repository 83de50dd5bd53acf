/**
 * How values are written as bytes, for messages between the application, its core, nodes and the host. Numbers are
 * little-endian, lengths and counts take four bytes, and a record is its fields one after another. The bytes don't say what
 * type they have: both sides know that from the same declarations.
 */

export interface Codec<T> {
  /** Describes the format, so that both sides can compare their declarations. */
  readonly type: string
  write(out: Writer, value: T): void
  read(from: Reader): T
}

/**
 * A codec whose bytes older and newer versions can read too. Everything that is stored, signed or sent to a node needs one, so
 * that fields can be added later.
 */
export interface Lasting<T> extends Codec<T> {
  readonly lasting: true
}

export type Value<C> = C extends Codec<infer T> ? T : never

export type Fields = Readonly<Record<string, Codec<unknown>>>

type UnusedNames<F extends Fields> = { [K in keyof F]: F[K] extends Unused ? K : never }[keyof F]
type OptionalNames<F extends Fields> = {
  [K in Exclude<keyof F, UnusedNames<F>>]: undefined extends Value<F[K]> ? K : never
}[Exclude<keyof F, UnusedNames<F>>]

/** `keyof Omit` and `keyof Pick` let editors find a field's declaration, and rename it everywhere. */
export type FieldValues<F extends Fields> = {
  readonly [K in keyof Omit<F, OptionalNames<F> | UnusedNames<F>>]: Value<F[K]>
} & { readonly [K in keyof Pick<F, OptionalNames<F>>]?: Value<F[K]> }

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
const byteText = new TextDecoder('latin1')

/** How many characters of a text are copied one by one. The `TextEncoder` is faster for longer texts. */
const mostCopied = 64

/** Larger numbers are cut to this when they are read. No real time or size comes near it, and a `Date` can still hold it. */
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

  /** Writes what `write` adds, and before it its length in bytes. */
  sized(write: () => void) {
    const at = this.#room(4)
    write()
    this.#view.setUint32(at, this.#length - at - 4, true)
  }

  text(value: string) {
    const at = this.#room(4)
    // UTF-8 needs at most three bytes for each character code
    const start = this.#room(value.length * 3)
    this.#length = start + this.#letters(start, value)
    this.#view.setUint32(at, this.#length - start, true)
  }

  /** Most texts are short and ASCII: copying them here is faster than a call of the `TextEncoder`. */
  #letters(start: number, value: string) {
    for (let i = 0; i < value.length; i++) {
      const letter = value.charCodeAt(i)
      if (letter > 127 || i === mostCopied) return encoder.encodeInto(value, this.#bytes.subarray(start)).written
      this.#bytes[start + i] = letter
    }
    return value.length
  }

  finish() {
    return this.#bytes.subarray(0, this.#length)
  }

  /** Empties the writer, so that its buffer can be used again. */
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

  /** Reads what `Writer.sized` wrote. `read` can't get beyond its end, and bytes that it leaves over are skipped. */
  sized<T>(read: () => T): T {
    const size = this.u32()
    const start = this.#step(size)
    const end = start + size
    const outerEnd = this.#end
    this.#at = start
    this.#end = end
    const value = read()
    this.#at = end
    this.#end = outerEnd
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

  /** Limits the number, because other people's programs can send any: a view fails if it has to format an invalid time. */
  u64() {
    return Math.min(Number(this.#view.getBigUint64(this.#step(8), true)), mostU64)
  }

  f64() {
    return this.#view.getFloat64(this.#step(8), true)
  }

  /** A view of the message's bytes, not a copy. */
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

/** A text that is one of a few words. An empty text, or a word that only a newer version knows, reads as the first of them. */
export const oneOf = <W extends string>(first: W, ...others: readonly W[]): Lasting<W> => {
  const words = new Map<string, W>([first, ...others].map((word) => [word, word]))
  return { ...text, read: (from) => words.get(from.text()) ?? first }
}

/**
 * Copies the bytes, since a view of them would keep the whole message in memory. Not with their own `slice`: nodes read messages
 * from a `Buffer`, where that is a view too.
 */
export const bytes = simple<Uint8Array>(
  'bytes',
  (out, value) => out.bytes(value),
  (from) => new Uint8Array(from.slice(from.i32())),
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
    if (count < 0) throw new RangeError('a list with a negative length')
    const values: T[] = []
    // no room is reserved for `count`, which may be forged: reading then fails at the end of the message
    for (let i = 0; i < count; i++) values.push(inner.read(from))
    return values
  },
})

const zeroBytes = new Uint8Array(1024)

/** The value that a missing field has: absent, empty, false or 0. All of these are written as zero bytes. */
export const emptyOf = <T>(codec: Codec<T>): T => codec.read(new Reader(zeroBytes))

const isEmptyList = (value: unknown) => (Array.isArray(value) || value instanceof Uint8Array) && value.length === 0

/** Whether a field needn't be written, because the reader gets the same value without it. */
export const isAbsent = (value: unknown, empty: unknown) =>
  value === empty || (isEmptyList(value) && isEmptyList(empty))

/**
 * A field that this program doesn't use. It stays in the contract, because another core behind the same contract may need it.
 * Code can't read it, and copies of the record keep its value.
 */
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

/** The fields of a message one after another. Unlike `record`, equal messages are different objects. */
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

/** Writes the fields of records with their names, or without them. */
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
 * Writes every field with its name, and leaves out empty ones. For records that are stored, or sent between pages and nodes of
 * different versions: the reader skips fields that it doesn't know, and missing ones read as empty.
 */
export const named = <T>(inner: Codec<T>) => inForm(inner, true)

/** For data whose fields will never change, and of which there is so much that names or numbers would take too much room. */
export const settled = <F extends Fields>(declared: F) => inForm(fields(declared), false)

/** How many bytes of keys the young map holds before it replaces the old one. */
const mostRemembered = 1024 * 1024

/**
 * The records that were read recently, each under the bytes it was read from. When the young map is full it replaces the old
 * one, whose records are forgotten.
 */
class RecentRecords {
  #young = new Map<string, object>()
  #old = new Map<string, object>()
  #size = 0

  /** Returns the record that was read from the same bytes before, or else `fresh`. */
  find<T extends object>(key: string, fresh: T): T {
    const earlier = this.#young.get(key) ?? this.#old.get(key)
    const result = (earlier as T | undefined) ?? fresh
    if (!this.#young.has(key)) this.#size += key.length
    this.#young.set(key, result)
    if (this.#size > mostRemembered) {
      this.#old = this.#young
      this.#young = new Map()
      this.#size = 0
    }
    return result
  }
}

/** Larger records aren't remembered: a few of them would replace all others. */
const largestRemembered = 64 * 1024

/**
 * An immutable record. If the same bytes were read recently, the result is the same object: views compare records by identity,
 * and redraw only what has changed.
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
      return recent.find(byteText.decode(from.source.subarray(start, start + length)), fresh)
    },
  }
}

/** A larger buffer isn't used again, so that it doesn't stay in memory. */
const largestSpare = 1024 * 1024
/** A buffer that is used for one value after another. Each result is copied out of it. */
let spare: Writer | undefined

/** Returns the bytes that `write` writes. */
export const written = (write: (out: Writer) => void) => {
  const out = spare ?? new Writer()
  // a codec may call `written` itself while it writes: that call gets a buffer of its own
  spare = undefined
  write(out)
  const bytes = out.finish()
  if (bytes.buffer.byteLength > largestSpare) return bytes
  const copy = bytes.slice()
  out.clear()
  spare = out
  return copy
}

export const encode = <T>(codec: Codec<T>, value: T) => written((out) => codec.write(out, value))

export const decode = <T>(codec: Codec<T>, message: Uint8Array) => codec.read(new Reader(message))

/** Makes a record from some of its fields. The others are absent, empty, false or 0. */
export const make = <T extends object>(record: Codec<T>, given: Partial<T>): T => ({
  ...emptyOf(record),
  ...given,
})
