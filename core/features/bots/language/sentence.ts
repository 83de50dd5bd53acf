/** Sentences with values in them, and tables of sentences. Printing, parsing and checking of rules are all based on these. */
import type { Notation, ValueOf } from './notations'

type Values = Readonly<Record<string, unknown>>
type ValuesOf<F> = { readonly [K in keyof F]: ValueOf<F[K]> }

export const isRecord = (value: unknown): value is Values => typeof value === 'object' && value !== null

/** Some words of a sentence and the value after them. An optional step is left out if its value is empty. */
interface Step {
  readonly words: string
  readonly field: string
  readonly optional: boolean
}

/**
 * "send {text}[ in {channel}]" has two steps: "send " with the field `text`, and the optional " in " with `channel`. A step may
 * have a value without words, as in "{not}{test}", or words without a value.
 */
const stepsOf = (pattern: string): readonly Step[] =>
  Array.from(pattern.matchAll(/(\[?)([^[\]{}]*)(?:\{(\w+)\})?\]?/g), ([, bracket, words = '', field = '']) => ({
    words,
    field,
    optional: bracket === '[',
  })).filter(({ words, field }) => words !== '' || field !== '') // the last match is always empty

const isEmpty = (value: unknown) => value === null || value === '' || (Array.isArray(value) && value.length === 0)

/**
 * Makes a notation of a pattern such as "send {text}[ in {channel}]". The fields of its values are in the order of `notations`.
 */
export const sentence = <const F extends Readonly<Record<string, Notation<unknown>>>>(
  pattern: string,
  notations: F,
): Notation<ValuesOf<F>> => {
  const steps = stepsOf(pattern)

  /** The steps that are written for these values: all but optional ones with an empty value. */
  const writtenSteps = (values: Values) =>
    steps
      .filter(({ field, optional }) => !optional || !isEmpty(values[field]))
      .map(({ words, field }) => ({ words, notation: notations[field], value: values[field] }))

  const is = (value: unknown): value is ValuesOf<F> =>
    isRecord(value) && Object.entries(notations).every(([name, notation]) => notation.is(value[name]))

  return {
    is,
    print: (values) =>
      writtenSteps(values)
        .map(({ words, notation, value }) => words + (notation?.print(value) ?? ''))
        .join(''),
    read: (line) => {
      const found: Record<string, unknown> = {}
      for (const { words, field, optional } of steps) {
        const { at } = line
        const notation = notations[field]
        const hasWords = line.skip(words)
        if (hasWords && !notation) continue // words without a value
        const value = hasWords ? notation?.read(line) : undefined
        if (value !== undefined) found[field] = value
        else if (optional) {
          line.at = at
          found[field] = notation?.valueIfOmitted
        } else return undefined
      }
      const values: unknown = Object.fromEntries(Object.keys(notations).map((name) => [name, found[name]]))
      return is(values) ? values : undefined
    },
    sample: steps
      .map(({ words, field, optional }) => (optional ? '' : words + (notations[field]?.sample ?? '')))
      .join(''),
    problem: (values) =>
      writtenSteps(values)
        .map(({ notation, value }) => notation?.problem?.(value))
        .find(Boolean),
  }
}

type Tagged<Tag extends string, Table> = {
  [K in keyof Table]: { readonly [T in Tag]: K } & ValueOf<Table[K]>
}[keyof Table]

/** Makes one notation of a table of sentences. The field `tag` of a value names its sentence. */
export const oneOf = <const Tag extends string, const Table extends Readonly<Record<string, Notation<object>>>>(
  tag: Tag,
  table: Table,
): Notation<Tagged<Tag, Table>> => {
  const notationOf = (value: unknown) => {
    const name = isRecord(value) ? value[tag] : undefined
    return typeof name === 'string' && Object.hasOwn(table, name) ? table[name] : undefined
  }
  const is = (value: unknown): value is Tagged<Tag, Table> => notationOf(value)?.is(value) ?? false
  return {
    is,
    print: (value) => notationOf(value)?.print(value) ?? '',
    read: (line) => {
      const { at } = line
      for (const [name, notation] of Object.entries(table)) {
        line.at = at
        const values = notation.read(line)
        const found: unknown = values && { [tag]: name, ...values }
        if (is(found)) return found
      }
      line.at = at
      return undefined
    },
    sample: Object.values(table)[0]?.sample ?? '',
    problem: (value) => notationOf(value)?.problem?.(value),
  }
}
