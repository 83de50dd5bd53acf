/** All rows of the node. Nothing else writes them, and only inside of a commit. */

import { decode, encode } from '../../src/core_bridge/wire'
import { isHistory, type Kind, kindOf, linksScope, officeScope, parseScope } from '../model/kind'
import { member, message, profile } from '../model/rows'
import type { CarriedRow } from '../protocol/moving_operations'
import type { NewRow } from '../protocol/node_operations'
import type { NodeDatabase } from './database'
import { RowIndex } from './row_index'
import { holdsSought, isSearched, SearchIndex, type Sought } from './search_index'

export interface Written {
  readonly scope: string
  readonly kind: number
  readonly id: string
  readonly value: Uint8Array | undefined
  /** What was there before, for kinds of which somebody wants to know. */
  readonly former: Uint8Array | undefined
}

export interface StoredRow {
  readonly kind: number
  readonly id: string
  readonly value: Uint8Array | null
  /** The key that a device must hold to read the row, and with a blank before it another that it was sealed with later. */
  readonly sealedWith: string | null
  readonly born: number
  readonly changed: number
}

interface Changed {
  readonly rows: readonly StoredRow[]
  /** They tell everything up to this change. */
  readonly upTo: number
}

interface Extra {
  readonly sealedWith?: string | undefined
  /** The birth of the row that this one belongs to. */
  readonly born?: number
}

/** What a row takes in an answer, more or less. */
export const sizeOf = ({ value }: StoredRow) => 100 + (value?.length ?? 0)

/** Accounts and communities are named alike; all other scopes tell by their name what lies there. */
export const fitsScope = ({ sort }: Kind<unknown>, scope: string) => {
  const isOffice = scope === linksScope || scope.startsWith(officeScope(''))
  if (sort === 'office' || sort === 'node') return isOffice
  return !isOffice && (sort === 'channel' || sort === 'history') === scope.includes('/')
}

export const asCarried = ({ kind, id, value, sealedWith, born }: StoredRow): CarriedRow => ({
  kind,
  id,
  value: value ?? undefined,
  sealedWith: sealedWith ?? undefined,
  born,
})

/** A row as pages are told it. */
export const asNews = ({ kind, id, value, born, changed }: StoredRow): NewRow => ({
  kind,
  id,
  value: value ?? undefined,
  born,
  changed,
})

const mostShared = 100
/** Of all scopes together, with what people are told who come back at the same time. */
const mostSettings = 20_000
/** A hundred thousand rows would hold up everybody. */
const erasedAtOnce = 1000
/** What is left of erased scopes is named with it. No other name begins so, and all come before it. */
const leftMark = '~'

/** Places that the index tells for one search: not each of them holds what is sought. */
const mostLooked = 1000

const columns = 'kind, id, value, sealed_with AS sealedWith, born, changed'

export class Rows {
  /** The number of the latest change. */
  latest: number
  /** Told of every row at once, before its commit. */
  onWrite: (written: Written) => void = () => {}
  /** The numbers of kinds whose former values are told too. */
  readonly tellsFormer = new Set<number>()

  /** Told of each row that is written, by the number of its kind. */
  readonly #indexes = new Map<number, (id: string) => void>()
  readonly #scopes = new Map<string, number>()
  /** What pages were told of the latest change: hundreds ask the same at once. */
  readonly #answered = new Map<string, Changed>()
  #answeredAt = 0
  /** What pages were told that begin, by the scopes' numbers, until something changes there. */
  readonly #toldSettings = new Map<number, readonly StoredRow[]>()
  #settingsTold = 0
  readonly #words: SearchIndex
  readonly #findScope
  readonly #addScope
  readonly #find
  readonly #list
  readonly #byBirth
  readonly #listAfter
  readonly #sealedAfter
  readonly #drop
  readonly #newest
  readonly #put
  readonly #changed
  readonly #changedOfKind
  readonly #older
  readonly #history
  readonly #births
  readonly #settings
  readonly #withoutPeople
  readonly #channels
  readonly #count
  readonly #rename
  readonly #left
  readonly #nthNewest
  readonly #eraseFrom
  readonly #eraseScope
  readonly #keepLatest

  constructor(database: NodeDatabase) {
    this.latest = database.prepare<[], { change: number }>('SELECT change FROM latest').get()?.change ?? 0
    this.#words = new SearchIndex(database)
    this.#findScope = database.prepare<[string], { number: number }>('SELECT number FROM scopes WHERE id = ?')
    this.#addScope = database.prepare<[string]>('INSERT INTO scopes (id) VALUES (?)')
    this.#find = database.prepare<[number, number, string], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind = ? AND id = ?`,
    )
    this.#list = database.prepare<[number, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind = ? AND value IS NOT NULL`,
    )
    this.#byBirth = database.prepare<[number, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind = ? AND value IS NOT NULL ORDER BY born`,
    )
    this.#listAfter = database.prepare<[number, number, string, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind = ? AND id > ? ORDER BY id LIMIT ?`,
    )
    this.#sealedAfter = database.prepare<[number, number, number], Pick<StoredRow, 'changed' | 'sealedWith'>>(
      `SELECT changed, sealed_with AS sealedWith FROM rows WHERE scope = ? AND changed > ? ORDER BY changed LIMIT ?`,
    )
    this.#drop = database.prepare<[number, number, string]>('DELETE FROM rows WHERE scope = ? AND kind = ? AND id = ?')
    this.#newest = database.prepare<[number, number, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind = ? ORDER BY born DESC LIMIT -1 OFFSET ?`,
    )
    this.#put = database.prepare(
      `INSERT INTO rows (scope, kind, id, value, sealed_with, born, changed)
       VALUES (@scope, @kind, @id, @value, @sealedWith, @born, @changed)
       ON CONFLICT DO UPDATE SET value = excluded.value, sealed_with = excluded.sealed_with, changed = excluded.changed`,
    )
    this.#changed = database.prepare<[number, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND changed > ? ORDER BY changed`,
    )
    this.#changedOfKind = database.prepare<[number, number, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND changed > ? AND kind = ? ORDER BY changed`,
    )
    this.#older = database.prepare<[number, number, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind >= ${message.number} AND born >= ? AND born < ? ORDER BY born DESC`,
    )
    this.#history = database.prepare<[number, number, number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind >= ${message.number} AND born >= ? AND born < ? ORDER BY born`,
    )
    this.#births = database.prepare<[number, number, number], { born: number; sealedWith: string | null }>(
      `SELECT born, sealed_with AS sealedWith FROM rows
       WHERE scope = ? AND born >= ? AND born < ? AND kind = ${message.number} ORDER BY born DESC`,
    )
    this.#settings = database.prepare<[number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind < ${message.number} AND value IS NOT NULL`,
    )
    this.#withoutPeople = database.prepare<[number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind < ${message.number} AND value IS NOT NULL
       AND kind NOT IN (${member.number}, ${profile.number})`,
    )
    this.#channels = database.prepare<[string, string], { id: string }>('SELECT id FROM scopes WHERE id > ? AND id < ?')
    this.#count = database.prepare<[number, number, number], { count: number }>(
      'SELECT count(*) AS count FROM (SELECT 1 FROM rows WHERE scope = ? AND changed > ? LIMIT ?)',
    )
    this.#rename = database.prepare<[string, number]>('UPDATE scopes SET id = ? WHERE number = ?')
    this.#left = database.prepare<[string], { id: string }>('SELECT id FROM scopes WHERE id > ? LIMIT 1')
    this.#nthNewest = database.prepare<[number, number], { born: number }>(
      'SELECT born FROM rows WHERE scope = ? ORDER BY born DESC LIMIT 1 OFFSET ?',
    )
    this.#eraseFrom = database.prepare<[number, number]>('DELETE FROM rows WHERE scope = ? AND born >= ?')
    this.#eraseScope = database.prepare<[number]>('DELETE FROM scopes WHERE number = ?')
    this.#keepLatest = database.prepare('UPDATE latest SET change = ?')
  }

  find(scope: string, { number }: Kind<unknown>, id: string) {
    return this.#find.get(this.#number(scope), number, id)
  }

  read<T>(scope: string, kind: Kind<T>, id: string): T | undefined {
    const value = this.find(scope, kind, id)?.value
    return value ? decode(kind.codec, value) : undefined
  }

  /** Oldest first. Asked for that order, the database would read everything else in the scope too. */
  stored(scope: string, { number }: Kind<unknown>) {
    return this.#list.all(this.#number(scope), number).sort((one, other) => one.born - other.born)
  }

  list<T>(scope: string, kind: Kind<T>): (readonly [id: string, value: T])[] {
    return this.stored(scope, kind).flatMap(({ id, value }) =>
      value ? [[id, decode(kind.codec, value)] as const] : [],
    )
  }

  /** Finds the rows of a kind by what they belong to, from now on. All of them lie in this scope. */
  index<T>(scope: string, kind: Kind<T>, ownersOf: (value: T) => readonly string[]) {
    const index = new RowIndex((id) => this.read(scope, kind, id), ownersOf)
    // read one by one: all of a node's at once may be too many for its memory
    for (const { id, value } of this.#byBirth.iterate(this.#number(scope), kind.number)) {
      if (value) index.note(id, decode(kind.codec, value))
    }
    this.#indexes.set(kind.number, (id) => index.note(id))
    return index
  }

  /** The next rows of a kind after an id, for lists that are read piece by piece. */
  listAfter(scope: string, { number }: Kind<unknown>, id: string, count: number) {
    return this.#listAfter.all(this.#number(scope), number, id, count)
  }

  /** What the next rows after a change are sealed with. */
  sealedAfter(scope: string, change: number, count: number) {
    return this.#sealedAfter.all(this.#number(scope), change, count)
  }

  /** Read one by one, for lists of which only the beginning is wanted. */
  *newestFirst<T>(scope: string, { number, codec }: Kind<T>, skipped = 0): Iterable<T> {
    const found = this.#newest.iterate(this.#number(scope), number, skipped)
    for (const { value } of found) if (value) yield decode(codec, value)
  }

  put<T>(scope: string, kind: Kind<T>, id: string, value: T, extra?: Extra) {
    if (!fitsScope(kind, scope)) throw new Error(`kind ${kind.number} doesn't belong into the scope ${scope}`)
    this.#write(scope, kind.number, id, encode(kind.codec, value), extra)
  }

  /** Takes over a row of another node with its birth. */
  bring(scope: string, { kind, id, value, sealedWith, born }: CarriedRow) {
    this.latest = Math.max(this.latest, born)
    this.#write(scope, kind, id, value, { sealedWith, born })
  }

  /** The row stays, without its value, so that every copy learns of it. */
  remove(scope: string, kind: Kind<unknown>, id: string) {
    if (this.find(scope, kind, id)?.value) this.#write(scope, kind.number, id, undefined)
  }

  /** A row that no copy misses goes without a trace. */
  drop(scope: string, { number }: Kind<unknown>, id: string) {
    this.#drop.run(this.#number(scope), number, id)
    this.#toldSettings.delete(this.#number(scope))
  }

  /** The newest messages of open channels with certain words, by their channels. */
  search(scopes: readonly string[], sought: readonly Sought[], most: number) {
    const numbers = new Map(scopes.map((scope) => [this.#number(scope), scope]))
    const found: { scope: string; row: StoredRow }[] = []
    for (const { scope: number, born } of this.#words.find([...numbers.keys()], sought, mostLooked)) {
      if (found.length >= most) break
      const scope = numbers.get(number) ?? ''
      for (const row of this.history(scope, born, born + 1)) {
        // another community's message may have the same name there, and nobody is told what that one says
        if (isSearched(scope, row.kind) && holdsSought(row.value, sought)) found.push({ scope, row })
      }
    }
    return found
  }

  /** Clears up after much was erased, a little at a time; answers whether there is more to do. */
  tidyWords() {
    return this.#words.tidy()
  }

  /** Whole scopes go without a trace: whoever had them is told that they are closed. Nobody finds what is left of large ones. */
  erase(scope: string) {
    const number = this.#number(scope)
    const { channelId } = parseScope(scope)
    const left = channelId === undefined ? `${leftMark}${number}` : `${leftMark}${number}/${channelId}`
    this.#rename.run(left, number)
    this.#scopes.delete(scope)
    this.#eraseSome(left)
  }

  /** Goes on with what is left of erased scopes; answers whether there is more. */
  eraseMore() {
    const left = this.#left.get(leftMark)
    if (left) this.#eraseSome(left.id)
    return left !== undefined
  }

  #eraseSome(scope: string) {
    const number = this.#number(scope)
    const from = this.#nthNewest.get(number, erasedAtOnce)?.born ?? 0
    if (isSearched(scope, message.number)) {
      this.#words.expectErasure()
      for (const { kind, born, value } of this.history(scope, from, Number.MAX_SAFE_INTEGER)) {
        if (isSearched(scope, kind)) this.#words.change(number, born, value, undefined)
      }
    }
    this.#eraseFrom.run(number, from)
    this.#toldSettings.delete(number)
    if (from > 0) return
    this.#eraseScope.run(number)
    this.#scopes.delete(scope)
  }

  /** The rows of a scope that changed after a number, earliest change first, until a size is reached. */
  changedAfter(scope: string, change: number, size: number): Changed {
    if (this.#answeredAt !== this.latest) this.#answered.clear()
    this.#answeredAt = this.latest
    const asked = `${scope} ${change} ${size}`
    const known = this.#answered.get(asked)
    if (known) return known
    const changes = this.#readChanges(scope, change, size)
    // what somebody missed in a long time nobody else asks for
    if (changes.rows.length <= mostShared) this.#answered.set(asked, changes)
    return changes
  }

  /** The same of some rows of one kind: nothing in the answer depends on what else lies there. */
  changedAmong(
    scope: string,
    { number }: Kind<unknown>,
    change: number,
    size: number,
    isAmong: (row: StoredRow) => boolean,
  ): Changed {
    const rows = this.#changedOfKind.all(this.#number(scope), change, number).filter(isAmong)
    let room = size
    const last = rows.findIndex((row) => {
      room -= sizeOf(row)
      return room <= 0
    })
    return last < 0
      ? { rows, upTo: this.latest }
      : { rows: rows.slice(0, last + 1), upTo: rows[last]?.changed ?? change }
  }

  #readChanges(scope: string, change: number, size: number): Changed {
    const rows: StoredRow[] = []
    let room = size
    for (const row of this.#changed.iterate(this.#number(scope), change)) {
      if (room <= 0) return { rows, upTo: rows.at(-1)?.changed ?? change }
      rows.push(row)
      room -= sizeOf(row)
    }
    return { rows, upTo: this.latest }
  }

  /** History from one birth up to, but without, another: its end until a size is reached, and the birth it then begins with. */
  historyBefore(scope: string, from: number, before: number, size: number) {
    const rows: StoredRow[] = []
    let room = size
    for (const row of this.#older.iterate(this.#number(scope), from, before)) {
      const born = rows.at(-1)?.born
      // what shares a birth stays together
      if (room <= 0 && born !== undefined && born !== row.born) return { rows, from: born }
      rows.push(row)
      room -= sizeOf(row)
    }
    return { rows, from }
  }

  /** Messages and what belongs to them, born from one number up to, but without, another. */
  history(scope: string, from: number, before: number) {
    return this.#history.all(this.#number(scope), from, before)
  }

  /** The births of a channel's messages, newest first, read one by one. */
  births(scope: string, from: number, before: number) {
    return this.#births.iterate(this.#number(scope), from, before)
  }

  /** Every row of a scope but what people wrote there. */
  settings(scope: string) {
    const number = this.#number(scope)
    const known = this.#toldSettings.get(number)
    if (known) return known
    const rows = this.#settings.all(number)
    this.#settingsTold += rows.length
    if (this.#settingsTold > mostSettings) this.#forgetSettings()
    this.#toldSettings.set(number, rows)
    return rows
  }

  #forgetSettings() {
    this.#toldSettings.clear()
    this.#settingsTold = 0
  }

  /** The same without the community's people, of whom there may be thousands. */
  settingsWithoutPeople(scope: string) {
    return this.#withoutPeople.all(this.#number(scope))
  }

  /** The scopes of a community's channels. */
  channelScopes(communityId: string) {
    // "0" follows "/"
    return this.#channels.all(`${communityId}/`, `${communityId}0`).map(({ id }) => id)
  }

  /** Everything that a node keeps of a community. */
  scopesOf(communityId: string) {
    const office = officeScope(communityId)
    return [communityId, office, ...this.channelScopes(communityId), ...this.channelScopes(office)]
  }

  /** How many changes of a scope came after a number, counted up to a limit. */
  countChanges(scope: string, after: number, most: number) {
    return this.#count.get(this.#number(scope), after, most)?.count ?? 0
  }

  /** Last thing in a commit. */
  keepLatest() {
    this.#keepLatest.run(this.latest)
  }

  /** Forgets what it learnt from changes that were undone. */
  reset(undone: readonly Written[]) {
    this.#scopes.clear()
    this.#forgetSettings()
    for (const { kind, id } of undone) this.#indexes.get(kind)?.(id)
  }

  #write(scope: string, kind: number, id: string, value: Uint8Array | undefined, extra: Extra = {}) {
    const changed = ++this.latest
    const { sealedWith = null, born = changed } = extra
    const number = this.#number(scope) || Number(this.#addScope.run(scope).lastInsertRowid)
    const isFound = isSearched(scope, kind)
    const isCompared = isFound || this.tellsFormer.has(kind) || kindOf(kind)?.decidesWhoReads
    const known = isCompared ? this.#find.get(number, kind, id) : undefined
    const former = known?.value
    if (isFound) this.#words.change(number, known?.born ?? born, former, value)
    this.#put.run({ scope: number, kind, id, value: value ?? null, sealedWith, born, changed })
    if (!isHistory(kind)) this.#toldSettings.delete(number)
    this.#indexes.get(kind)?.(id)
    this.onWrite({ scope, kind, id, value, former: former ?? undefined })
  }

  /** Rows name their scope by a number; 0 is that of a scope without rows. */
  #number(scope: string) {
    const number = this.#scopes.get(scope) ?? this.#findScope.get(scope)?.number ?? 0
    if (number !== 0) this.#scopes.set(scope, number)
    return number
  }
}
