/** The words of what was written in open channels. Sealed messages have none here. */
import { decode } from '../../src/core_bridge/wire'
import { isOpenId } from '../model/ids'
import { parseScope } from '../model/kind'
import { Content, Message, message, reply } from '../model/rows'
import { searchedText, wordsIn } from '../model/searched'
import type { NodeDatabase } from './database'

/** A whole number, which the driver may bind as another one. */
const whole = 'CAST(? AS INTEGER)'
/** A message is named by its birth and its channel, so that the newest come first. */
const name = `${whole} * 4096 + ${whole} % 4096`
const pagesAtOnce = 64

/** What a message adds to the index; empty for one that nobody can read. */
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

const channelWord = (scope: number) => `c${scope}`

export const isSearched = (scope: string, kind: number) =>
  (kind === message.number || kind === reply.number) && isOpenId(parseScope(scope).channelId ?? '')

/** Somewhere in a message: any of these words together, the last one maybe not whole. */
export type Sought = readonly (readonly string[])[]

/** Whether a message itself holds all that is sought. */
export const holdsSought = (value: Uint8Array | null, sought: readonly Sought[]) => {
  const written = ` ${indexed(value)}`
  return sought.every((either) => either.some((words) => written.includes(` ${words.join(' ')}`)))
}

export class SearchIndex {
  readonly #add
  readonly #take
  readonly #find
  readonly #merge
  readonly #changes
  readonly #setSecure
  /** Much was deleted at once: until the index is tidied its words are still in the file. */
  #isUntidy: boolean
  #isTidying = false

  constructor(database: NodeDatabase) {
    this.#add = database.prepare<[number, number, string, string]>(
      `INSERT INTO words (rowid, channel, text) VALUES (${name}, ?, ?)`,
    )
    this.#take = database.prepare<[number, number, string, string]>(
      `INSERT INTO words (words, rowid, channel, text) VALUES ('delete', ${name}, ?, ?)`,
    )
    this.#find = database.prepare<[string, number], { born: number; place: number }>(
      'SELECT rowid / 4096 AS born, rowid % 4096 AS place FROM words WHERE words MATCH ? ORDER BY rowid DESC LIMIT ?',
    )
    this.#merge = database.prepare<[number]>(`INSERT INTO words (words, rank) VALUES ('merge', ${whole})`)
    this.#changes = database.prepare<[], number>('SELECT total_changes()').pluck()
    this.#setSecure = database.prepare<[number]>(`INSERT INTO words (words, rank) VALUES ('secure-delete', ${whole})`)
    const isSecure = database.prepare<[], number>("SELECT v FROM words_config WHERE k = 'secure-delete'").pluck().get()
    this.#isUntidy = isSecure !== 1
  }

  /** A message of an open channel is another than it was. */
  change(scope: number, born: number, former: Uint8Array | null | undefined, present: Uint8Array | null | undefined) {
    const [before, now] = [indexed(former), indexed(present)]
    if (before === now) return
    if (before !== '') this.#take.run(born, scope, channelWord(scope), before)
    if (now !== '') this.#add.run(born, scope, channelWord(scope), now)
  }

  /** Much will be taken out at once. To overwrite each word would take a millisecond for each message. */
  expectErasure() {
    this.#setSecure.run(0)
    this.#isUntidy = true
  }

  /** Removes for good what was erased, a part at a time; answers whether there is more. */
  tidy() {
    if (!this.#isUntidy) return false
    const before = this.#changes.get() ?? 0
    this.#merge.run(this.#isTidying ? pagesAtOnce : -pagesAtOnce)
    // it says so by changing nothing
    this.#isTidying = (this.#changes.get() ?? 0) - before >= 2
    if (this.#isTidying) return true
    this.#setSecure.run(1)
    this.#isUntidy = false
    return false
  }

  /** Where the newest messages lie that may hold all that is sought: maybe another one of the same name does. */
  find(scopes: readonly number[], sought: readonly Sought[], most: number) {
    // people are among the words, by ids that whoever brought a community here may have made up
    const phrase = (words: readonly string[]) => `"${words.join(' ').replaceAll('"', '""')}" *`
    const wanted = sought.map((either) => `(${either.map(phrase).join(' OR ')})`).join(' AND ')
    return this.#find
      .all(`channel: (${scopes.map(channelWord).join(' OR ')}) AND text: (${wanted})`, most)
      .flatMap(({ born, place }) => scopes.filter((scope) => scope % 4096 === place).map((scope) => ({ scope, born })))
  }
}
