/**
 * Forms that read and write values of games as JSON. The JSON comes from other people and from files, so it may be wrong: a
 * missing member gets its default, numbers are brought into their bounds, and a value of the wrong shape or size makes the
 * whole read fail.
 */
import { CoreError } from '../../core_bridge/native_core'

export interface Form<T> {
  read(value: unknown): T
  write(value: T): unknown
}

export type Value<F> = F extends Form<infer T> ? T : never

export const mostItems = 1000
export const longestText = 1000
/** More than any number of chips or milliseconds, and still exact. */
const largestNumber = 1e15

/** Values of the wrong type or size are reported as missing too. */
const wrong = (what: string): never => {
  throw new CoreError(`missing ${what}`)
}

const isMissing = (value: unknown) => value === undefined || value === null

const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** To the nearest whole number, halves away from zero. `+ 0` makes -0 an ordinary 0. */
export const rounded = (value: number) => Math.sign(value) * Math.round(Math.abs(value)) + 0

export const whole = (otherwise = 0, least = -largestNumber, most = largestNumber): Form<number> => ({
  read: (value) =>
    typeof value === 'number' && !Number.isNaN(value) ? Math.min(most, Math.max(least, rounded(value))) : otherwise,
  write: rounded,
})

/** A coordinate on a table. It has bounds because a single piece far away would make the table endless. */
export const coordinate = whole(0, -5000, 5000)
/** A width, height or other size on a table. */
export const extent = (otherwise = 1) => whole(otherwise, 1, 5000)

export const text = (otherwise = ''): Form<string> => ({
  read(value) {
    if (isMissing(value)) return otherwise
    if (typeof value !== 'string' || value.length > longestText) return wrong('text')
    return value
  },
  write: (value) => value,
})

/** An id. If it is missing, the whole read fails. */
export const requiredText: Form<string> = {
  read: (value) => (typeof value === 'string' ? text().read(value) : wrong('id')),
  write: (value) => value,
}

/** If the default is on, only `false` turns it off. If it is off, only `true` turns it on. */
export const flag = (otherwise = false): Form<boolean> => ({
  read: (value) => (otherwise ? value !== false : value === true),
  write: (value) => value,
})

/** One of a few words; any other gives the default. */
export const word = <const W extends string>(words: readonly W[], otherwise: W): Form<W> => ({
  read: (value) => words.find((one) => one === value) ?? otherwise,
  write: (value) => value,
})

/** Undefined if missing or null; written as null. */
export const optional = <T>(inner: Form<T>): Form<T | undefined> => ({
  read: (value) => (isMissing(value) ? undefined : inner.read(value)),
  write: (value) => (value === undefined ? null : inner.write(value)),
})

/** Undefined if the text is empty; written as an empty text. */
export const filledText: Form<string | undefined> = {
  read: (value) => text().read(value) || undefined,
  write: (value) => value ?? '',
}

/** Undefined if the value isn't an object. */
export const ifObject = <T>(inner: Form<T>): Form<T | undefined> => ({
  read: (value) => (isObject(value) ? inner.read(value) : undefined),
  write: (value) => (value === undefined ? null : inner.write(value)),
})

/** A member that is never sent. Reading gives this value. */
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
/** The names of the members that can be undefined. `Shaped` lets objects leave them out. */
type MayBeAbsent<T> = { [Name in keyof T]: undefined extends T[Name] ? Name : never }[keyof T]
type Shaped<T> = Omit<T, MayBeAbsent<T>> & Partial<Pick<T, MayBeAbsent<T>>>
type Shape<F> = { readonly [Name in keyof Shaped<Fields<F>>]: Shaped<Fields<F>>[Name] }

interface ShapeForm<T> extends Form<T> {
  write(value: T): Readonly<Record<string, unknown>>
}

export const shape = <F extends Forms>(members: F): ShapeForm<Shape<F>> => {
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

/**
 * One of several records; its member "t" says which. If that is unknown, the default is read, or the read fails if there is
 * none.
 */
export const tagged = <F extends Forms>(kinds: F, otherwise?: keyof F & string): Form<Tagged<F>> => {
  const formOf = (tag: unknown) =>
    (typeof tag === 'string' && Object.hasOwn(kinds, tag) ? kinds[tag] : undefined) as Form<object> | undefined
  return {
    read(value) {
      if (!isObject(value)) return wrong('entry')
      const tag = formOf(value.t) ? value.t : otherwise
      const form = formOf(tag) ?? wrong('entry')
      return { t: tag, ...form.read(value) } as Tagged<F>
    },
    write: (value) => ({ t: value.t, ...(formOf(value.t)?.write(value as object) as object) }),
  }
}

/** A value that the program holds in another form than the one that is sent. */
export const converted = <Sent, T>(inner: Form<Sent>, from: (sent: Sent) => T, to: (value: T) => Sent): Form<T> => ({
  read: (value) => from(inner.read(value)),
  write: (value) => inner.write(to(value)),
})

export const fromJson = <T>(form: Pick<Form<T>, 'read'>, json: string): T => {
  let value: unknown
  try {
    value = JSON.parse(json)
  } catch {
    return wrong('entry')
  }
  return form.read(value)
}
