/** How what was written is compared with what people look for, in every script and however it is typed. */
import type { LinkCard, Poll } from './attached'

/** Letters of writing that has no blanks between its words. */
const unspaced =
  /[[\p{L}\p{N}\p{M}]&&[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}]]/v
const letter = /[\p{L}\p{N}\p{M}]/u

/** Letters that stand together make a word, but not in writing that knows no blanks. */
export const makesWord = (character: string) => letter.test(character) && !unspaced.test(character)

/** What can be read of a message. */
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

/** What its author wrote, or chose by its name. */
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

/** No writing piles up so many accents. To put thousands in order, as comparing takes, would hold up everything else. */
export const unpiled = (written: string) => written.replace(/(\p{M}{30})\p{M}+/gu, '$1')

/** Without regard to case, accents and width. */
export const plainly = (written: string) =>
  unpiled(written)
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC')

const runs = new RegExp(`(${unspaced.source})+|((?!${unspaced.source})[\\p{L}\\p{N}\\p{M}])+|\\p{RGI_Emoji}`, 'gv')

/**
 * The words of a text as a node's index keeps them. Where no blanks tell them apart, each two neighbouring letters are one, and
 * so is the last letter. What is in the index is taken out of it by the same words: whoever changes them has to build it anew.
 */
export const wordsIn = (written: string): readonly string[] =>
  (plainly(written).match(runs) ?? []).flatMap((run) => {
    if (!unspaced.test(run)) return run
    const letters = run.match(/\P{M}\p{M}*/gu) ?? [run]
    return letters.map((one, i) => one + (letters[i + 1] ?? ''))
  })
