/**
 * How values of the games travel as JSON, declared once for both ways. What arrives comes from other people and from
 * files: a missing member gives its default, numbers are brought into their bounds, and whatever has the wrong shape or
 * is too large fails the whole read.
 */
import { CoreError } from '../../core_bridge/native_core'

export interface Form<T> {
  read(value: unknown): T
  write(value: T): unknown
}

export type Value<F> = F extends Form<infer T> ? T : never

export const mostItems = 1000
export const longestText = 1000
/** Far beyond any count of chips or time in milliseconds, and still exact. */
const largestNumber = 1e15

const wrong = (what: string): never => {
  throw new CoreError(`missing ${what}`)
}

const isMissing = (value: unknown) => value === undefined || value === null

const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** To the nearest whole number, halves away from zero. */
export const rounded = (value: number) => Math.sign(value) * Math.round(Math.abs(value)) + 0

export const whole = (otherwise = 0, least = -largestNumber, most = largestNumber): Form<number> => ({
  read: (value) =>
    typeof value === 'number' && !Number.isNaN(value) ? Math.min(most, Math.max(least, rounded(value))) : otherwise,
  write: rounded,
})

/** Where something lies on a table. One piece far away would make the felt endless. */
export const place = whole(0, -5000, 5000)
export const extent = (otherwise = 1) => whole(otherwise, 1, 5000)

export const text = (otherwise = ''): Form<string> => ({
  read(value) {
    if (isMissing(value)) return otherwise
    if (typeof value !== 'string' || value.length > longestText) return wrong('text')
    return value
  },
  write: (value) => value,
})

/** Nothing works without it. */
export const requiredText: Form<string> = {
  read: (value) => (typeof value === 'string' ? text().read(value) : wrong('id')),
  write: (value) => value,
}

/** Where the default is on, only a clear `false` turns it off; otherwise only `true` turns it on. */
export const flag = (otherwise = false): Form<boolean> => ({
  read: (value) => (otherwise ? value !== false : value === true),
  write: (value) => value,
})

/** One of a few words; any other gives the default. */
export const word = <const W extends string>(words: readonly W[], otherwise: W): Form<W> => ({
  read: (value) => words.find((known) => known === value) ?? otherwise,
  write: (value) => value,
})

/** Absent when missing or null, and written as null. */
export const optional = <T>(inner: Form<T>): Form<T | undefined> => ({
  read: (value) => (isMissing(value) ? undefined : inner.read(value)),
  write: (value) => (value === undefined ? null : inner.write(value)),
})

/** A text that is absent when empty, and written as an empty one. */
export const filledText: Form<string | undefined> = {
  read: (value) => text().read(value) || undefined,
  write: (value) => value ?? '',
}

/** A part of a record that is absent whenever something else than an object stands in its place. */
export const ifObject = <T>(inner: Form<T>): Form<T | undefined> => ({
  read: (value) => (isObject(value) ? inner.read(value) : undefined),
  write: (value) => (value === undefined ? null : inner.write(value)),
})

/** Stays on this device: others read the same value always. */
export const notSent = <T>(value: T): Form<T> => ({ read: () => value, write: () => undefined })

export const list = <T>(inner: Form<T>, most = mostItems): Form<readonly T[]> => ({
  read(value) {
    if (isMissing(value)) return []
    if (!Array.isArray(value) || value.length > most) return wrong('list')
    return value.map(inner.read)
  },
  write: (values) => values.map(inner.write),
})

export const setOf = <T>(inner: Form<T>, most = mostItems): Form<ReadonlySet<T>> => {
  const items = list(inner, most)
  return { read: (value) => new Set(items.read(value)), write: (values) => items.write([...values]) }
}

const mapBy = <K, T>(key: (name: string) => K, inner: Form<T>): Form<ReadonlyMap<K, T>> => ({
  read(value) {
    if (isMissing(value)) return new Map()
    if (!isObject(value)) return wrong('entries')
    const entries = Object.entries(value)
    if (entries.length > mostItems) return wrong('entries')
    return new Map(entries.map(([name, item]) => [key(name), inner.read(item)]))
  },
  write: (values) => Object.fromEntries([...values].map(([name, item]) => [name, inner.write(item)])),
})

export const byName = <T>(inner: Form<T>) => mapBy((name) => name, inner)
export const byNumber = <T>(inner: Form<T>) =>
  mapBy((name) => (/^-?\d{1,9}$/.test(name) ? Number(name) : wrong('number')), inner)

type Forms = Readonly<Record<string, Form<unknown>>>
type Fields<F> = { readonly [Name in keyof F]: Value<F[Name]> }
type MayBeAbsent<T> = { [Name in keyof T]: undefined extends T[Name] ? Name : never }[keyof T]
type Shaped<T> = Omit<T, MayBeAbsent<T>> & Partial<Pick<T, MayBeAbsent<T>>>
type Shape<F> = { readonly [Name in keyof Shaped<Fields<F>>]: Shaped<Fields<F>>[Name] }

export const shape = <F extends Forms>(members: F): Form<Shape<F>> => {
  const entries = Object.entries(members) as [string, Form<unknown>][]
  return {
    read(value) {
      if (!isObject(value)) return wrong('entry')
      return Object.fromEntries(entries.map(([name, form]) => [name, form.read(value[name])])) as Shape<F>
    },
    write(value) {
      const values = value as Readonly<Record<string, unknown>>
      return Object.fromEntries(entries.map(([name, form]) => [name, form.write(values[name])]))
    },
  }
}

type Tagged<F> = { [Tag in keyof F]: { readonly t: Tag } & Value<F[Tag]> }[keyof F]

/** One of several records, told apart by its member "t". Without a default, an unknown one fails the read. */
export const tagged = <F extends Forms>(kinds: F, otherwise?: keyof F & string): Form<Tagged<F>> => {
  const formOf = (tag: unknown) =>
    (typeof tag === 'string' && Object.hasOwn(kinds, tag) ? kinds[tag] : undefined) as Form<object> | undefined
  return {
    read(value) {
      if (!isObject(value)) return wrong('entry')
      const known = formOf(value.t) ? value.t : otherwise
      const form = formOf(known) ?? wrong('entry')
      return { t: known, ...form.read(value) } as Tagged<F>
    },
    write: (value) => ({ t: value.t, ...(formOf(value.t)?.write(value as object) as object) }),
  }
}

/** The same value in another form for the program than for the wire. */
export const converted = <Sent, T>(inner: Form<Sent>, from: (sent: Sent) => T, to: (value: T) => Sent): Form<T> => ({
  read: (value) => from(inner.read(value)),
  write: (value) => inner.write(to(value)),
})

export const readText = <T>(form: Pick<Form<T>, 'read'>, json: string): T => {
  let value: unknown
  try {
    value = JSON.parse(json)
  } catch {
    return wrong('entry')
  }
  return form.read(value)
}
