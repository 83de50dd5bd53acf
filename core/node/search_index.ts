/**
 * The search index: the words of everything that was written in open channels. Sealed messages aren't in it. A message has the
 * number of its row (SQLite's `rowid`).
 */
import { decode } from '../../src/core_bridge/wire'
import { isOpenId } from '../model/ids'
import { parseScope } from '../model/kind'
import { Content, Message, message, reply } from '../model/rows'
import { searchedText, wordsIn } from '../model/searched'
import type { NodeDatabase } from './database'

/** The driver may bind a whole number as a floating-point one, so it is converted. */
const asInteger = 'CAST(? AS INTEGER)'
const pagesAtOnce = 64
/** If more messages match, only this many of them are sorted by birth and found: those that came to this node last. */
const mostSorted = 1000
/** Beginnings of words up to this length have an index of their own, so they are always found quickly. */
const longestIndexed = 3
/** If this many words on the node begin with a longer one, it finds only itself, because all of them would take too long. */
const mostBeginnings = 50_000

/** The words of a message for the index; empty if it was deleted or can't be read. */
const indexed = (value: Uint8Array | null | undefined) => {
  if (!value) return ''
  const { withdrawn, box } = decode(Message, value)
  if (withdrawn) return ''
  try {
    return wordsIn(searchedText(decode(Content, box))).join(' ')
  } catch {
    return ''
  }
}

const channelWord = (scopeNumber: number) => `c${scopeNumber}`

export const isSearched = (scope: string, kind: number) =>
  (kind === message.number || kind === reply.number) && isOpenId(parseScope(scope).channelId ?? '')

/** What a message has to contain: at least one of these sequences of words. The last word of each may be incomplete. */
export type Sought = readonly (readonly string[])[]

export class SearchIndex {
  readonly #add
  readonly #remove
  readonly #find
  readonly #countBeginnings
  readonly #merge
  readonly #changes
  readonly #setSecureDelete
  /** Many messages were deleted together: their words are in the file until `tidy` has removed them. */
  #isUntidy: boolean
  #isTidying = false

  constructor(database: NodeDatabase) {
    this.#add = database.prepare<[number, string, string]>(
      `INSERT INTO words (rowid, channel, text) VALUES (${asInteger}, ?, ?)`,
    )
    this.#remove = database.prepare<[number, string, string]>(
      `INSERT INTO words (words, rowid, channel, text) VALUES ('delete', ${asInteger}, ?, ?)`,
    )
    this.#find = database
      .prepare<[string, number], number>(
        `SELECT rowid FROM rows WHERE rowid IN
           (SELECT rowid FROM words WHERE words MATCH ? ORDER BY rowid DESC LIMIT ${mostSorted})
         ORDER BY born DESC LIMIT ?`,
      )
      .pluck()
    database.exec('CREATE VIRTUAL TABLE IF NOT EXISTS temp.terms USING fts5vocab (main, words, instance)')
    this.#countBeginnings = database
      .prepare<[string, string], number>(
        `SELECT count(*) FROM (SELECT 1 FROM terms WHERE term >= ? AND term <= ? LIMIT ${mostBeginnings})`,
      )
      .pluck()
    this.#merge = database.prepare<[number]>(`INSERT INTO words (words, rank) VALUES ('merge', ${asInteger})`)
    this.#changes = database.prepare<[], number>('SELECT total_changes()').pluck()
    this.#setSecureDelete = database.prepare<[number]>(
      `INSERT INTO words (words, rank) VALUES ('secure-delete', ${asInteger})`,
    )
    const isSecure = database.prepare<[], number>("SELECT v FROM words_config WHERE k = 'secure-delete'").pluck().get()
    this.#isUntidy = isSecure !== 1
  }

  /** Updates the index after a message of an open channel was written, changed or deleted. */
  change(
    rowNumber: number,
    scopeNumber: number,
    former: Uint8Array | null | undefined,
    present: Uint8Array | null | undefined,
  ) {
    const [before, now] = [indexed(former), indexed(present)]
    if (before === now) return
    if (before !== '') this.#remove.run(rowNumber, channelWord(scopeNumber), before)
    if (now !== '') this.#add.run(rowNumber, channelWord(scopeNumber), now)
  }

  /**
   * Has to be called before many messages are deleted together. To overwrite each word would take a millisecond per message, so
   * `tidy` does that later.
   */
  expectErasure() {
    this.#setSecureDelete.run(0)
    this.#isUntidy = true
  }

  /** Removes deleted words from the file, a part at a time. Returns whether there is more to do. */
  tidy() {
    if (!this.#isUntidy) return false
    const before = this.#changes.get() ?? 0
    // a negative number begins to rewrite the whole index, positive ones continue
    this.#merge.run(this.#isTidying ? pagesAtOnce : -pagesAtOnce)
    // at the end only one change is counted: the command itself
    this.#isTidying = (this.#changes.get() ?? 0) - before >= 2
    if (this.#isTidying) return true
    this.#setSecureDelete.run(1)
    this.#isUntidy = false
    return false
  }

  /** Whether a word also finds longer ones that begin with it. */
  #findsBeginnings(word: string) {
    if ([...word].length <= longestIndexed) return true
    return (this.#countBeginnings.get(word, `${word}\u{10ffff}`) ?? 0) < mostBeginnings
  }

  /** Finds the newest messages that match. Returns the numbers of their rows. */
  find(scopes: readonly number[], sought: readonly Sought[], most: number) {
    // escape quotes: mentioned people are among the words, and a community that was moved here may contain ids of any form
    const phrase = (words: readonly string[]) =>
      `"${words.join(' ').replaceAll('"', '""')}"${this.#findsBeginnings(words.at(-1) ?? '') ? ' *' : ''}`
    const wanted = sought.map((either) => `(${either.map(phrase).join(' OR ')})`).join(' AND ')
    return this.#find.all(`channel: (${scopes.map(channelWord).join(' OR ')}) AND text: (${wanted})`, most)
  }
}
