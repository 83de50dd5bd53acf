/**
 * Records that are stored for years, or sent between pages and nodes of different versions. Each field is written with its
 * number, and left out if it is empty, so that every version can read what others wrote. A number must never be given to
 * another field.
 */
import { bytes, emptyOf, isAbsent, type Lasting, list, text } from '../../src/core_bridge/wire'

export interface Field<T> {
  readonly number: number
  readonly codec: Lasting<T>
  /** The value in records that were written without the field. */
  readonly absent: T
}

/** `absent` is the value in records without the field: empty, off or 0 unless it is given. */
export const field = <T>(number: number, codec: Lasting<T>, absent = emptyOf(codec)): Field<T> => ({
  number,
  codec,
  absent,
})

export type GrowingFields = Readonly<Record<string, Field<unknown>>>

type FieldValue<F> = F extends Field<infer T> ? T : never
type MayBeAbsent<D extends GrowingFields> = { [K in keyof D]: undefined extends FieldValue<D[K]> ? K : never }[keyof D]

/** `keyof Omit` and `keyof Pick` let editors find a field's declaration, and rename it everywhere. */
export type GrowingValues<D extends GrowingFields> = {
  readonly [K in keyof Omit<D, MayBeAbsent<D>>]: FieldValue<D[K]>
} & { readonly [K in keyof Pick<D, MayBeAbsent<D>>]?: FieldValue<D[K]> }

/** Nodes can't check what is sealed, so an altered page may send any amount. These codecs read no more than `most`. */
export const textUpTo = (most: number): Lasting<string> => ({ ...text, read: (from) => text.read(from).slice(0, most) })
export const listUpTo = <T>(most: number, inner: Lasting<T>): Lasting<readonly T[]> => {
  const all = list(inner)
  return { ...all, read: (from) => all.read(from).slice(0, most) }
}
const bytesUpTo = (most: number): Lasting<Uint8Array> => ({
  ...bytes,
  read: (from) => bytes.read(from).slice(0, most),
})
/**
 * Nodes store signatures and keys unchecked, some of them once for each reader. Longer ones are cut off, and aren't valid then.
 */
export const Signature = bytesUpTo(64)
export const PublicKey = bytesUpTo(32)
/** A sealed key. */
export const SealedSecret = bytesUpTo(200)

export const growing = <D extends GrowingFields>(declared: D): Lasting<GrowingValues<D>> => {
  const entries = Object.entries(declared)
  const byNumber = new Map(entries.map((entry) => [entry[1].number, entry]))
  if (byNumber.size !== entries.length || byNumber.has(0))
    throw new Error(`a field's number is taken: ${Object.keys(declared)}`)
  const absent = Object.fromEntries(entries.map(([name, { absent }]) => [name, absent]))
  return {
    lasting: true,
    type: `{${entries.map(([name, { number, codec }]) => `${number} ${name}=${codec.type}`).join(',')}}`,
    write(out, record) {
      const values: Readonly<Record<string, unknown>> = record
      for (const [name, { number, codec, absent }] of entries) {
        const value = values[name]
        if (isAbsent(value, absent)) continue
        out.byte(number)
        out.sized(() => codec.write(out, value))
      }
      out.byte(0)
    },
    read(from) {
      const values: Record<string, unknown> = { ...absent }
      for (let number = from.byte(); number !== 0; number = from.byte()) {
        const entry = byNumber.get(number)
        from.sized(() => {
          if (entry) values[entry[0]] = entry[1].codec.read(from)
        })
      }
      return values as GrowingValues<D>
    },
  }
}
