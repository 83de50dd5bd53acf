/**
 * Parses the markup of messages: code blocks, quotes, styles such as bold, inline code and links. Any text can be parsed, in a
 * time that grows linearly with its length, so that nobody can slow others down with a message.
 */

type Mark = 'bold' | 'italic' | 'underline' | 'strike' | 'spoiler'

export type Inline =
  /** May contain line breaks, mentions and community emoji. */
  | { readonly kind: 'plain'; readonly text: string }
  | { readonly kind: 'link'; readonly url: string }
  | { readonly kind: 'code'; readonly text: string }
  | { readonly kind: 'styled'; readonly mark: Mark; readonly children: readonly Inline[] }

export type Block =
  | { readonly kind: 'codeBlock'; readonly code: string }
  | { readonly kind: 'quote'; readonly runs: readonly Inline[] }
  | { readonly kind: 'paragraph'; readonly runs: readonly Inline[] }

const marks: Readonly<Partial<Record<string, Mark>>> = {
  '**': 'bold',
  '*': 'italic',
  __: 'underline',
  _: 'italic',
  '~~': 'strike',
  '||': 'spoiler',
}

const letterOrDigit = /[\p{L}\p{N}]/u

/** Undefined stands for positions before the start and after the end of the text. */
const isLetterOrDigit = (character: string | undefined) => character !== undefined && letterOrDigit.test(character)
const isOneOf = (characters: string) => (character: string | undefined) =>
  character !== undefined && characters.includes(character)
const isSpace = isOneOf(' \n\t\r')
const isEscapable = isOneOf('\\*_~|`>')
const isMarker = isOneOf('*_~|')
const endsSentence = isOneOf(".,)]!?;:'*_~|`")

/** How many equal characters begin at this position. */
const countRepeats = (text: string, at: number) => {
  let end = at
  while (text[end] === text[at]) end++
  return end - at
}

const countOf = (character: string, text: string) => text.split(character).length - 1

/** Without characters that change the direction of writing: an address could look like another one by them. */
const bareLink = /https?:\/\/[^ \n\t\r<>"\p{Bidi_Control}]*/uy

/** The link that begins here, without the punctuation of the sentence around it. */
const linkAt = (text: string, at: number) => {
  if (isLetterOrDigit(text[at - 1])) return undefined
  bareLink.lastIndex = at
  const [found] = bareLink.exec(text) ?? []
  if (!found) return undefined
  let end = found.length
  // closing brackets belong to the address if it contains their opening ones
  let unopened = countOf(')', found) - countOf('(', found)
  while (endsSentence(found[end - 1])) {
    if (found[end - 1] === ')' && unopened-- <= 0) break
    end--
  }
  return end > found.indexOf('//') + 2 ? found.slice(0, end) : undefined
}

interface Part {
  readonly run: Inline
  readonly end: number
}

/** Reads a part in which no style can begin or end: an escaped character, a link or inline code. */
const wholeAt = (text: string, at: number): Part | undefined => {
  switch (text[at]) {
    case '\\': {
      const escaped = text[at + 1]
      return escaped && isEscapable(escaped) ? { run: { kind: 'plain', text: escaped }, end: at + 2 } : undefined
    }
    case 'h': {
      const url = linkAt(text, at)
      return url ? { run: { kind: 'link', url }, end: at + url.length } : undefined
    }
    case '`': {
      const end = text.indexOf('`', at + 1)
      return end > at + 1 ? { run: { kind: 'code', text: text.slice(at + 1, end) }, end: end + 1 } : undefined
    }
    default:
      return undefined
  }
}

/** The marker that may begin a style here. Of three equal characters it is the first two; four or more are no marker. */
const openingAt = (text: string, at: number) => {
  if (!isMarker(text[at])) return undefined
  const length = countRepeats(text, at)
  const marker = text.slice(at, at + Math.min(length, 2))
  const first = text[at + marker.length]
  if (length > 3 || !marks[marker] || first === undefined || isSpace(first)) return undefined
  // snake_case has no italics
  return marker[0] === '_' && isLetterOrDigit(text[at - 1]) ? undefined : marker
}

const findClosing = (text: string, from: number, marker: string) => {
  const [first] = marker
  for (let at = from; at < text.length; ) {
    if (text[at] !== first) {
      at = wholeAt(text, at)?.end ?? at + 1
      continue
    }
    const length = countRepeats(text, at)
    const end = at + length
    // in "||a||||b||" the four in the middle close one spoiler and open the next
    const closesAndOpens = length > 3 && (marker === '~~' || marker === '||')
    // in "***a***" the inner style ends first: the last characters belong to the outer one
    const close = closesAndOpens ? at : end - marker.length
    const canClose = closesAndOpens || length === marker.length || length === 3
    if (canClose && !isSpace(text[close - 1]) && !(first === '_' && isLetterOrDigit(text[end]))) return close
    at = end
  }
  return undefined
}

/** `unclosed` collects markers that have no closing one after them, so that the text is searched only once for each. */
const spanAt = (text: string, at: number, unclosed: Set<string>): Part | undefined => {
  const marker = openingAt(text, at)
  const mark = marker && marks[marker]
  if (!mark || unclosed.has(marker)) return undefined
  const start = at + marker.length
  const close = findClosing(text, start, marker)
  if (close === undefined) {
    unclosed.add(marker)
    return undefined
  }
  // never recurses deeper than there are kinds of markers: the content has no closing marker of the same kind
  return { run: { kind: 'styled', mark, children: parseInline(text.slice(start, close)) }, end: close + marker.length }
}

/**
 * Text without markup: four or more equal markers, or one character and all after it up to the next that may begin markup. That
 * can also be the "h" of a link.
 */
const literalText = /([*_~|])\1{3,}|.[^\\`h*_~|]*/sy

const literalAt = (text: string, at: number): Part => {
  literalText.lastIndex = at
  const [found = ''] = literalText.exec(text) ?? []
  return { run: { kind: 'plain', text: found }, end: at + found.length }
}

export const parseInline = (text: string): readonly Inline[] => {
  const runs: Inline[] = []
  const unclosed = new Set<string>()
  let literal = ''
  const endLiteral = () => {
    if (literal) runs.push({ kind: 'plain', text: literal })
    literal = ''
  }
  for (let at = 0; at < text.length; ) {
    const { run, end } = wholeAt(text, at) ?? spanAt(text, at, unclosed) ?? literalAt(text, at)
    if (run.kind === 'plain') literal += run.text
    else {
      endLiteral()
      runs.push(run)
    }
    at = end
  }
  endLiteral()
  return runs
}

/** Splits text between code blocks into quotes and paragraphs. A new one begins wherever quoted lines begin or end. */
const addTextBlocks = (blocks: Block[], text: string) => {
  if (text === '') return
  const lines = text.split('\n')
  // a line break at the end, as before a code block, isn't shown
  if (lines.length > 1 && lines.at(-1) === '') lines.pop()
  let kind: 'quote' | 'paragraph' = 'paragraph'
  let pending: string[] = []
  const endBlock = () => {
    if (pending.length > 0) blocks.push({ kind, runs: parseInline(pending.join('\n')) })
    pending = []
  }
  for (const line of lines) {
    const quoted = line.startsWith('> ') || line === '>'
    if (quoted !== (kind === 'quote')) {
      endBlock()
      kind = quoted ? 'quote' : 'paragraph'
    }
    pending.push(quoted ? line.slice(2) : line)
  }
  endBlock()
}

const fence = '```'
const languageLine = /^[A-Za-z0-9_+#.-]*\n/

export const parseBlocks = (text: string): readonly Block[] => {
  const blocks: Block[] = []
  let codeEnd = 0
  const addTextUntil = (end?: number) => {
    const between = text.slice(codeEnd, end)
    // the line break after a code block isn't shown
    addTextBlocks(blocks, codeEnd > 0 ? between.replace(/^\n/, '') : between)
  }
  for (let at = 0; at < text.length; ) {
    if (text[at] === '\\') at += 2
    else if (!text.startsWith(fence, at)) at++
    else {
      const end = text.indexOf(fence, at + fence.length)
      if (end < 0) break
      addTextUntil(at)
      const code = text
        .slice(at + fence.length, end)
        .replace(languageLine, '')
        .replace(/\n$/, '')
      blocks.push({ kind: 'codeBlock', code })
      at = end + fence.length
      codeEnd = at
    }
  }
  addTextUntil()
  return blocks
}
