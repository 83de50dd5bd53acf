/**
 * Reads one line of rules from left to right. A method that finds nothing leaves `at` unchanged. Nothing backtracks, so the time
 * that it takes grows only with the length of the line.
 */
const isBlank = (character: string | undefined) => character !== undefined && /\s/.test(character)

/** Phones write these instead of straight quotes. */
const curlyQuotes = '“”„‟'

const isSame = (written: string | undefined, expected: string) =>
  written === expected ||
  written?.toLowerCase() === expected.toLowerCase() ||
  (expected === "'" && (written === '’' || written === '‘'))

export class LineReader {
  at = 0

  constructor(readonly text: string) {}

  get isAtEnd() {
    return this.at === this.text.length
  }

  /** Skips these words if they come next, in upper or lower case. A blank matches one or more blanks. */
  skip(expected: string) {
    let at = this.at
    for (const character of expected) {
      if (character === ' ') {
        if (!isBlank(this.text[at])) return false
        while (isBlank(this.text[at])) at++
      } else if (!isSame(this.text[at++], character)) return false
    }
    this.at = at
    return true
  }

  /** Reads what a pattern matches at this point. The pattern has to be sticky (`y`). */
  find(pattern: RegExp) {
    pattern.lastIndex = this.at
    const [found] = pattern.exec(this.text) ?? []
    if (found !== undefined) this.at += found.length
    return found
  }

  /** A text in quotes. */
  quoted() {
    const opened = this.text[this.at] ?? ''
    const closing = opened === '"' ? opened : curlyQuotes
    if (opened === '' || !closing.includes(opened)) return undefined
    let found = ''
    for (let at = this.at + 1; at < this.text.length; at++) {
      const character = this.text[at] ?? ''
      if (character === '\\') {
        const escaped = this.text[++at] ?? ''
        found += escaped === 'n' ? '\n' : escaped
      } else if (closing.includes(character)) {
        this.at = at + 1
        return found
      } else found += character
    }
    return undefined
  }
}

export const inQuotes = (text: string) =>
  `"${text.replaceAll('\\', '\\\\').replaceAll('"', '\\"').replaceAll('\n', '\\n')}"`
