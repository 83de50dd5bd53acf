/** Prepares texts for searching and comparing: in every script, and regardless of case and accents. */
import type { LinkCard, Poll } from './attached'

/** Letters of scripts that put no spaces between words. */
const unspaced =
  /[[\p{L}\p{N}\p{M}]&&[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}]]/v
/** Letters that form a word with their neighbours. In scripts without spaces that can't be told. */
const joining = `[[\\p{L}\\p{N}\\p{M}]--${unspaced.source}]`

/** Each place between two characters that aren't joined to one word, also at the start and end of a text. */
export const wordEdge = new RegExp(`(?<!${joining})|(?!${joining})`, 'gv')

/** The parts of a message that contain text to read. */
export interface Readable {
  readonly text: string
  readonly poll?: Poll | undefined
  readonly link?: Omit<LinkCard, 'picture'> | undefined
  readonly files?: readonly { readonly name: string }[]
  readonly gif?: { readonly title: string } | undefined
  readonly sticker?: { readonly name: string } | undefined
  readonly voice?: { readonly label: string } | undefined
  readonly buttons?: readonly string[]
}

/** The text by which a message is found: what its author wrote, and the names of what they attached. */
export const searchedText = ({ text, poll, voice, files = [], gif, sticker }: Readable) =>
  [
    text,
    poll?.question,
    ...(poll?.options ?? []),
    ...files.map(({ name }) => name),
    voice?.label,
    gif?.title,
    sticker?.name,
  ]
    .filter(Boolean)
    .join('\n')

/**
 * Cuts off more than 30 accents on one letter. No script needs more, and to normalise thousands of them would block the
 * process.
 */
export const withoutPiledAccents = (written: string) => written.replace(/(\p{M}{30})\p{M}+/gu, '$1')

/** Makes texts comparable regardless of case, accents and width. "Straße" is found by "Strasse", too. */
export const normalized = (written: string) =>
  withoutPiledAccents(written)
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\u0300-\u036f]/g, '')
    .replaceAll('ß', 'ss')
    .normalize('NFC')

const wordOrUnspacedRun = new RegExp(
  `(${unspaced.source})+|((?!${unspaced.source})[\\p{L}\\p{N}\\p{M}])+|\\p{RGI_Emoji}`,
  'gv',
)

/**
 * The words of a text, as a node's search index has them. In scripts without spaces each two neighbouring letters are a word,
 * and so is the last letter, since people may search for a single one. Texts are removed from the index by the same words: after
 * a change here the index has to be rebuilt.
 */
export const wordsIn = (written: string): readonly string[] =>
  (normalized(written).match(wordOrUnspacedRun) ?? []).flatMap((found) => {
    if (!unspaced.test(found)) return found
    const letters = found.match(/\P{M}\p{M}*/gu) ?? [found]
    return letters.map((one, i) => one + (letters[i + 1] ?? ''))
  })
