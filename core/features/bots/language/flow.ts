/**
 * Converts a bot's rules between text and the document that the editor shows as blocks. The text begins with two lines about
 * the bot. Each further line is a block, indented by two blanks per level.
 */
import { type Block, blockNotation, examples } from './blocks'
import { LineReader } from './line_reader'
import { type Notation, text } from './notations'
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

/** The line number of a block in printed rules, which begin with two lines about the bot. */
export const lineNumberInText = (index: number) => index + 3

export const printFlow = ({ name, about, lines }: Flow) =>
  [
    nameLine.print({ name }),
    aboutLine.print({ about }),
    ...lines.map((line) => '  '.repeat(line.depth) + blockNotation.print(line.block)),
  ].join('\n')

const isFlowLine = (value: unknown): value is FlowLine =>
  isRecord(value) &&
  typeof value.depth === 'number' &&
  Number.isInteger(value.depth) &&
  value.depth >= 0 &&
  value.depth <= deepest &&
  blockNotation.is(value.block)

/** Undefined if this isn't a document of the editor. */
export const flowOf = (document: unknown): Flow | undefined => {
  if (!isRecord(document)) return undefined
  const { name = '', about = '', lines } = document
  return typeof name === 'string' && typeof about === 'string' && Array.isArray(lines) && lines.every(isFlowLine)
    ? { name, about, lines }
    : undefined
}

const readAll = <T>(notation: Notation<T>, written: string) => {
  const line = new LineReader(written)
  const found = notation.read(line)
  return line.isAtEnd ? found : undefined
}

const wordsOf = (written: string) => new Set(written.toLowerCase().match(/\p{L}+/gu))

const exampleWords = examples.map((example) => ({ example, words: wordsOf(example) }))

/** The example that shares most words with a line that can't be read. */
const nearestExample = (written: string) => {
  const lineWords = wordsOf(written)
  const rated = exampleWords.map(({ example, words }) => ({
    example,
    likeness: [...words].filter((word) => lineWords.has(word)).length / (words.size + lineWords.size),
  }))
  return rated.reduce((best, next) => (next.likeness > best.likeness ? next : best)).example
}

interface ReadRules {
  /** Undefined if a line can't be read. */
  readonly flow: Flow | undefined
  readonly unreadable: readonly Problem[]
  /** The line number of each block. It can differ from `lineNumberOf`, since people leave lines empty. */
  readonly lines: readonly number[]
}

export const readRules = (rules: string): ReadRules => {
  const written = rules.split('\n').flatMap((row, index) => {
    const content = row.trim()
    const blanks = row.slice(0, row.length - row.trimStart().length).replaceAll('\t', '  ').length
    return content === '' ? [] : [{ content, depth: Math.ceil(blanks / 2), line: index + 1 }]
  })
  const takeHeading = <T>(notation: Notation<T>) => {
    const found = readAll(notation, written[0]?.content ?? '')
    if (found) written.shift()
    return found
  }
  const name = takeHeading(nameLine)?.name ?? ''
  const about = takeHeading(aboutLine)?.about ?? ''
  const unreadable: Problem[] = []
  const lines = written.flatMap(({ content, depth, line }): FlowLine[] => {
    const found = readAll(blockNotation, content)
    if (found) return [{ depth, block: found }]
    unreadable.push({ line, message: problems.unreadable(nearestExample(content)) })
    return []
  })
  return {
    flow: unreadable.length === 0 ? { name, about, lines } : undefined,
    unreadable,
    lines: written.map(({ line }) => line),
  }
}
