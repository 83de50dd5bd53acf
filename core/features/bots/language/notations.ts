/**
 * How values are written in rules. A notation prints a value and reads the same value back. Sentences are notations too, made
 * of a pattern and the notations of the values in it (`sentence.ts`).
 */
import { inQuotes, type LineReader } from './line_reader'
import { problems } from './problems'

export interface Notation<T> {
  is(value: unknown): value is T
  print(value: T): string
  read(line: LineReader): T | undefined
  /** How the value is written in examples. */
  readonly sample: string
  /** The value if it stands in an optional part of a sentence, and that part is left out. */
  readonly valueIfOmitted?: T
  /** Why rules with this value can't run. */
  problem?(value: T): string | undefined
}

export type ValueOf<F> = F extends Notation<infer T> ? T : never

const isText = (value: unknown): value is string => typeof value === 'string'
const isWhole = (value: unknown): value is number => Number.isSafeInteger(value)

const lengthProblem = (text: string, most: number) => {
  if (text.trim() === '') return problems.empty
  return text.length > most ? problems.tooLong(most) : undefined
}

/** A text in quotes. */
export const text = (most: number): Notation<string> => ({
  is: isText,
  print: inQuotes,
  read: (line) => line.quoted(),
  sample: '"…"',
  valueIfOmitted: '',
  problem: (value) => lengthProblem(value, most),
})

const bareWord = /[^\s"“”„‟]+/y
const isBareWord = (value: string) => /^[^\s"“”„‟]+$/.test(value)

/** A single word. It needs no quotes. */
export const word = (sample: string): Notation<string> => ({
  is: isText,
  print: (value) => (isBareWord(value) ? value : inQuotes(value)),
  read: (line) => line.find(bareWord) ?? line.quoted(),
  sample,
  problem: (value) => lengthProblem(value, 32) ?? (/^[\p{L}\p{N}_-]+$/u.test(value) ? undefined : problems.noWord),
})

/** A value that may be left out. It is null then: any channel or emoji for a trigger, the usual one for an action. */
export const orNone = <T>(notation: Notation<T>): Notation<T | null> => ({
  is: (value) => value === null || notation.is(value),
  print: (value) => (value === null ? '' : notation.print(value)),
  read: (line) => notation.read(line),
  sample: notation.sample,
  valueIfOmitted: null,
  problem: (value) => (value === null ? undefined : notation.problem?.(value)),
})

export const emoji: Notation<string> = {
  is: (value): value is string => isText(value) && value !== '',
  print: (value) => (isBareWord(value) ? value : inQuotes(value)),
  read: (line) => line.find(bareWord) ?? line.quoted(),
  sample: '👍',
  problem: (value) => lengthProblem(value, 40) ?? (isBareWord(value) ? undefined : problems.noWord),
}

const wholeNumber = /-?\d{1,16}(?!\d)/y
const readWhole = (line: LineReader) => {
  const at = line.at
  const found = Number(line.find(wholeNumber) ?? Number.NaN)
  if (isWhole(found)) return found
  line.at = at
  return undefined
}

const notBetween = (value: number, least: number, most: number) =>
  value < least || value > most ? problems.notBetween(least, most) : undefined

export const whole = (least: number, most: number, { digits = 1 } = {}): Notation<number> => ({
  is: isWhole,
  print: (value) => String(value).padStart(digits, '0'),
  read: readWhole,
  sample: String(Math.max(least, 10)),
  problem: (value) => notBetween(value, least, most),
})

/** "1 minute", "5 minutes". */
const counted = <T>(count: Notation<T>, unit: string): Notation<T> => ({
  ...count,
  print: (value) => `${count.print(value)} ${unit}${String(value) === '1' ? '' : 's'}`,
  read: (line) => {
    const value = count.read(line)
    return line.skip(` ${unit}s`) || line.skip(` ${unit}`) ? value : undefined
  },
  sample: `${count.sample} ${unit}s`,
})

export const spanOf = (unit: string, least: number, most: number) => counted(whole(least, most), unit)

const placeholder = /\{[^{}\s"]+\}/y
const isPlaceholder = (value: string) => /^\{[^{}\s"]+\}$/.test(value)

/** A number or a text. A text that is only a placeholder needs no quotes. */
export const amount: Notation<number | string> = {
  is: (value) => isWhole(value) || isText(value),
  print: (value) => (typeof value === 'number' || isPlaceholder(value) ? String(value) : inQuotes(value)),
  read: (line) => readWhole(line) ?? line.find(placeholder) ?? line.quoted(),
  sample: '10',
  problem: (value) => (String(value).length > 200 ? problems.tooLong(200) : undefined),
}

const digits = /\d+/y

/** A number of minutes, or a placeholder that is filled when the rule runs. Therefore the value is a text. */
export const minutesText = counted<string>(
  {
    is: isText,
    print: (value) => (/^\d+$/.test(value) || isPlaceholder(value) ? value : inQuotes(value)),
    read: (line) => line.find(digits) ?? line.find(placeholder) ?? line.quoted(),
    sample: '30',
    problem: (value) => lengthProblem(value, 100),
  },
  'minute',
)

/** Roles and channels are written with their ids, because names can change and rules are read without their community. */
const idWithSign = (sign: '@' | '#'): Notation<string> => ({
  is: (value): value is string => isText(value) && value.length > 1 && value.startsWith(sign) && isBareWord(value),
  print: (value) => value,
  read: (line) => (line.text[line.at] === sign ? line.find(/[@#][^\s"“”„‟]+/y) : undefined),
  sample: `${sign}choose`,
  problem: (value) => (value === `${sign}choose` ? problems.unchosen : undefined),
})

export const role = idWithSign('@')
export const channel = idWithSign('#')

/** The id in a written role or channel, such as "5" in "@5". */
export const withoutSign = (written: string) => written.slice(1)

/** Several texts in quotes, with commas between them. */
export const texts = (least: number, most: number, longest: number): Notation<readonly string[]> => {
  const one = text(longest)
  return {
    is: (value) => Array.isArray(value) && value.every(isText),
    print: (values) => values.map(inQuotes).join(', '),
    read: (line) => {
      const found: string[] = []
      do {
        const next = line.quoted()
        if (next === undefined) return undefined
        found.push(next)
      } while (line.skip(', ') || line.skip(','))
      return found
    },
    sample: '"…", "…"',
    valueIfOmitted: [],
    problem: (values) =>
      values.length < least || values.length > most
        ? problems.notSoMany(least, most)
        : values.map((value) => one.problem?.(value)).find(Boolean),
  }
}

/** One of several values, each written with its own words, such as "is at least" for ">=". */
export const choice = <const T extends string | boolean>(
  choices: readonly (readonly [value: T, words: string])[],
): Notation<T> => ({
  is: (value): value is T => choices.some(([known]) => known === value),
  print: (value) => choices.find(([known]) => known === value)?.[1] ?? '',
  read: (line) => choices.find(([, words]) => line.skip(words))?.[0],
  sample: choices[0]?.[1] ?? '',
})
