/**
 * A bot's rules, as a text and as the document that the editor shows as blocks. The text has two lines about the bot, then
 * one block a line, two blanks deeper for each level.
 */
import { type Block, block, examples } from './blocks'
import { type Form, text } from './forms'
import { LineReader } from './line_reader'
import { problems } from './problems'
import { isRecord, sentence } from './sentence'

export interface FlowLine {
  readonly depth: number
  readonly block: Block
}

export interface Flow {
  readonly name: string
  readonly about: string
  readonly lines: readonly FlowLine[]
}

export interface Problem {
  /** A line of the rules, counted from 1. */
  readonly line: number
  readonly message: string
}

export const nameLine = sentence('name {name}', { name: text(32) })
const aboutLine = sentence('about {about}', { about: text(1000) })

export const deepest = 8

/** The line that a block has in the rules. */
export const lineOf = (index: number) => index + 3

export const printFlow = ({ name, about, lines }: Flow) =>
  [
    nameLine.print({ name }),
    aboutLine.print({ about }),
    ...lines.map((line) => '  '.repeat(line.depth) + block.print(line.block)),
  ].join('\n')

const isFlowLine = (value: unknown): value is FlowLine =>
  isRecord(value) &&
  typeof value.depth === 'number' &&
  Number.isInteger(value.depth) &&
  value.depth >= 0 &&
  value.depth <= deepest &&
  block.is(value.block)

/** The editor's document, or nothing where it isn't one. */
export const flowOf = (document: unknown): Flow | undefined => {
  if (!isRecord(document)) return undefined
  const { name = '', about = '', lines } = document
  return typeof name === 'string' && typeof about === 'string' && Array.isArray(lines) && lines.every(isFlowLine)
    ? { name, about, lines }
    : undefined
}

const readAll = <T>(form: Form<T>, written: string) => {
  const line = new LineReader(written)
  const found = form.read(line)
  return line.isAtEnd ? found : undefined
}

const wordsOf = (written: string) => new Set(written.toLowerCase().match(/\p{L}+/gu))

const known = examples.map((example) => ({ example, words: wordsOf(example) }))

/** The sentence that shares most words with what somebody wrote. */
const nearestExample = (written: string) => {
  const own = wordsOf(written)
  const rated = known.map(({ example, words }) => ({
    example,
    likeness: [...words].filter((word) => own.has(word)).length / (words.size + own.size),
  }))
  return rated.reduce((best, next) => (next.likeness > best.likeness ? next : best)).example
}

interface ReadRules {
  /** Missing when a line can't be read. */
  readonly flow: Flow | undefined
  readonly unreadable: readonly Problem[]
  /** Where each block stands: people leave lines empty. */
  readonly lines: readonly number[]
}

export const readRules = (rules: string): ReadRules => {
  const written = rules.split('\n').flatMap((row, index) => {
    const said = row.trim()
    const blanks = row.slice(0, row.length - row.trimStart().length).replaceAll('\t', '  ').length
    return said === '' ? [] : [{ said, depth: Math.ceil(blanks / 2), line: index + 1 }]
  })
  const heading = <T>(form: Form<T>) => {
    const found = readAll(form, written[0]?.said ?? '')
    if (found) written.shift()
    return found
  }
  const name = heading(nameLine)?.name ?? ''
  const about = heading(aboutLine)?.about ?? ''
  const unreadable: Problem[] = []
  const lines = written.flatMap(({ said, depth, line }): FlowLine[] => {
    const found = readAll(block, said)
    if (found) return [{ depth, block: found }]
    unreadable.push({ line, message: problems.unreadable(nearestExample(said)) })
    return []
  })
  return {
    flow: unreadable.length === 0 ? { name, about, lines } : undefined,
    unreadable,
    lines: written.map(({ line }) => line),
  }
}
