/**
 * Records that are kept for years. Each field is written with its number, unless it is empty: later versions add fields at
 * the end, and every version reads what the others wrote.
 */
import { type Codec, encode, Reader } from '../../src/core_bridge/wire'

export interface Field<T> {
  readonly codec: Codec<T>
  /** What a record without the field reads as. */
  readonly absent: T
}

export const field = <T>(codec: Codec<T>, absent: T): Field<T> => ({ codec, absent })

type Declared = Readonly<Record<string, Field<unknown>>>
type Values<D extends Declared> = { readonly [K in keyof D]: D[K] extends Field<infer T> ? T : never }

const isEmpty = (value: unknown) => (Array.isArray(value) || value instanceof Uint8Array) && value.length === 0

export const growing = <D extends Declared>(declared: D): Codec<Values<D>> => {
  const entries = Object.entries(declared)
  const absent = Object.fromEntries(entries.map(([name, { absent }]) => [name, absent]))
  return {
    type: `{${entries.map(([name, { codec }]) => `${name}=${codec.type}`).join(',')}}`,
    write(out, record) {
      const values: Readonly<Record<string, unknown>> = record
      entries.forEach(([name, { codec, absent }], i) => {
        const value = values[name]
        if (value === absent || isEmpty(value)) return
        out.byte(i + 1)
        out.bytes(encode(codec, value))
      })
      out.byte(0)
    },
    read(from) {
      const values: Record<string, unknown> = { ...absent }
      for (let number = from.byte(); number !== 0; number = from.byte()) {
        const content = from.slice(from.u32())
        const known = entries[number - 1]
        if (known) values[known[0]] = known[1].codec.read(new Reader(content))
      }
      return values as Values<D>
    },
  }
}
