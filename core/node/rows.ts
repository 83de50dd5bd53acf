/** All rows of the node. Only this class writes them, and only within a commit. */

import { decode, encode } from '../../src/core_bridge/wire'
import { isHistory, type Kind, kindOf, linksScope, officeScope, parseScope } from '../model/kind'
import { member, message, profile } from '../model/rows'
import type { CarriedRow } from '../protocol/moving_operations'
import type { NewRow } from '../protocol/node_operations'
import type { NodeDatabase } from './database'
import { RowIndex } from './row_index'
import { isSearched, SearchIndex, type Sought } from './search_index'

export interface Written {
  readonly scope: string
  readonly kind: number
  readonly id: string
  readonly value: Uint8Array | undefined
  /** The value before the change, for kinds in `tellsFormer`. */
  readonly former: Uint8Array | undefined
}

export interface StoredRow {
  readonly kind: number
  readonly id: string
  readonly value: Uint8Array | null
  /**
   * The id of the key that a device needs to read the row. If the row is sealed twice, a space and the second key's id follow.
   */
  readonly sealedWith: string | null
  readonly born: number
  readonly changed: number
}

/** Where a row stands among the others of its scope. */
export type RowPosition = Pick<StoredRow, 'kind' | 'id'>

interface Changed {
  readonly rows: readonly StoredRow[]
  /** The rows contain every change up to this one. */
  readonly upTo: number
}

interface Extra {
  readonly sealedWith?: string | undefined
  /** The birth of the row that this one belongs to. */
  readonly born?: number
}

/** About how many bytes a row takes in an answer, or in memory. */
export const sizeOf = ({ id, value, sealedWith }: Pick<CarriedRow, 'id'> & Partial<CarriedRow | StoredRow>) =>
  100 + id.length + (value?.length ?? 0) + (sealedWith?.length ?? 0)

/** Whether a kind of rows belongs in a scope, as far as the scope's name tells: accounts and communities have the same form. */
export const fitsScope = ({ sort }: Kind<unknown>, scope: string) => {
  const isOffice = scope === linksScope || scope.startsWith(officeScope(''))
  if (sort === 'office' || sort === 'node') return isOffice
  // keys also wait in a `waitingScope`
  if (sort === 'account' && isOffice) return scope.split('/').length === 3
  return !isOffice && (sort === 'channel' || sort === 'history') === scope.includes('/')
}

export const asCarried = ({ kind, id, value, sealedWith, born }: StoredRow): CarriedRow => ({
  kind,
  id,
  value: value ?? undefined,
  sealedWith: sealedWith ?? undefined,
  born,
})

/** A row as it is sent to pages. */
export const asNews = ({ kind, id, value, born, changed }: StoredRow): NewRow => ({
  kind,
  id,
  value: value ?? undefined,
  born,
  changed,
})

/**
 * How many rows that are read together one scope may get from another node, which takes up to a second. Those of a kind are read
 * together, history and logs aside, and those with the same birth: a message with its reactions.
 */
export const mostTogether = 100_000
/** If a page's copy of a scope lacks more changes than this, it gets the scope in full: that is less work than reading every change. */
export const mostMissing = 10_000
const mostCachedRows = 100
/** How many bytes `changedAfter` remembers at most: somebody may ask for thousands of different changes while nothing happens. */
const mostCachedBytes = 32 * 1024 ** 2
/** How many rows `#cachedSettings` holds, enough for all people who come back after a restart. */
const mostSettings = 20_000
/** In one go. A hundred thousand rows would hold up everybody. */
const erasedAtOnce = 1000
/**
 * The new name of an erased scope begins with this while rows of it are left. No other name does, and all others sort before
 * it.
 */
const erasedMark = '~'

const columns = 'kind, id, value, sealed_with AS sealedWith, born, changed'

export class Rows {
  /** The number of the latest change. */
  latest: number
  /** Called for every row when it is written, before the commit. */
  onWrite: (written: Written) => void = () => {}
  /** The numbers of kinds for which `onWrite` also gets the former value. */
  readonly tellsFormer = new Set<number>()

  /** Updates an index when a row is written, by the number of its kind. */
  readonly #indexes = new Map<number, (id: string) => void>()
  readonly #scopes = new Map<string, number>()
  /** Caches what pages ask for after the latest change: hundreds of them ask the same at the same moment. */
  readonly #cachedChanges = new Map<string, Changed>()
  #cachedBytes = 0
  #cachedAt = 0
  /**
   * Caches `settings` by the scope's number, for pages that begin at the same time. A change in the scope removes its entry.
   */
  readonly #cachedSettings = new Map<number, readonly StoredRow[]>()
  #cachedSettingsRows = 0
  /** How many rows of an account were deleted since the last `#forgetRemoved`. */
  readonly #removed = new Map<string, number>()
  readonly #searchIndex: SearchIndex
  readonly #findScope
  readonly #addScope
  readonly #find
  readonly #findNumber
  readonly #findByNumber
  readonly #list
  readonly #byBirth
  readonly #listAfter
  readonly #sealedAfter
  readonly #drop
  readonly #dropRemoved
  readonly #newest
  readonly #put
  readonly #changed
  readonly #changedOfKind
  readonly #older
  readonly #history
  readonly #containing
  readonly #births
  readonly #settings
  readonly #settingsAfter
  readonly #channels
  readonly #count
  readonly #hasTooManyOfKind
  readonly #hasTooManyBornAt
  readonly #findBornAt
  readonly #rename
  readonly #findErased
  readonly #nthNewest
  readonly #eraseFrom
  readonly #eraseScope
  readonly #keepLatest

  constructor(database: NodeDatabase) {
    this.latest = database.prepare<[], { change: number }>('SELECT change FROM latest').get()?.change ?? 0
    this.#searchIndex = new SearchIndex(database)
    this.#findScope = database.prepare<[string], { number: number }>('SELECT number FROM scopes WHERE id = ?')
    this.#addScope = database.prepare<[string]>('INSERT INTO scopes (id) VALUES (?)')
    this.#find = database.prepare<[number, number, string], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind = ? AND id = ?`,
    )
    this.#findNumber = database
      .prepare<[number, number, string], number>('SELECT rowid FROM rows WHERE scope = ? AND kind = ? AND id = ?')
      .pluck()
    this.#findByNumber = database.prepare<[number], StoredRow & { readonly scope: number }>(
      `SELECT scope, ${columns} FROM rows WHERE rowid = ?`,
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
    this.#dropRemoved = database.prepare<[{ scope: number }]>(
      `DELETE FROM rows WHERE scope = @scope AND value IS NULL AND changed <
         (SELECT changed FROM rows WHERE scope = @scope ORDER BY changed DESC LIMIT 1 OFFSET ${mostMissing})`,
    )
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
    this.#containing = database.prepare<[number, number, number, Buffer], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND born = ? AND kind = ? AND instr(value, ?)`,
    )
    this.#births = database.prepare<[number, number, number], { born: number; sealedWith: string | null }>(
      `SELECT born, sealed_with AS sealedWith FROM rows
       WHERE scope = ? AND born >= ? AND born < ? AND kind = ${message.number} ORDER BY born DESC`,
    )
    this.#settings = database.prepare<[number], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND kind < ${message.number} AND value IS NOT NULL`,
    )
    this.#settingsAfter = database.prepare<[number, number, string], StoredRow>(
      `SELECT ${columns} FROM rows WHERE scope = ? AND (kind, id) > (?, ?) AND kind < ${message.number}
       AND kind NOT IN (${member.number}, ${profile.number}) AND value IS NOT NULL ORDER BY kind, id`,
    )
    this.#channels = database.prepare<[string, string], { id: string }>('SELECT id FROM scopes WHERE id > ? AND id < ?')
    this.#count = database.prepare<[number, number, number], { count: number }>(
      'SELECT count(*) AS count FROM (SELECT 1 FROM rows WHERE scope = ? AND changed > ? LIMIT ?)',
    )
    const hasTooMany = (column: 'kind' | 'born') =>
      database
        .prepare<[number, number], number>(
          `SELECT count(*) > ${mostTogether} FROM
             (SELECT 1 FROM rows WHERE scope = ? AND ${column} = ? LIMIT ${mostTogether + 1})`,
        )
        .pluck()
    this.#hasTooManyOfKind = hasTooMany('kind')
    this.#hasTooManyBornAt = hasTooMany('born')
    this.#findBornAt = database.prepare<[number, number]>('SELECT 1 FROM rows WHERE scope = ? AND born = ? LIMIT 1')
    this.#rename = database.prepare<[string, number]>('UPDATE scopes SET id = ? WHERE number = ?')
    this.#findErased = database.prepare<[string], { id: string }>('SELECT id FROM scopes WHERE id > ? LIMIT 1')
    this.#nthNewest = database.prepare<[number, number], { born: number }>(
      'SELECT born FROM rows WHERE scope = ? ORDER BY born DESC LIMIT 1 OFFSET ?',
    )
    this.#eraseFrom = database.prepare<[number, number]>('DELETE FROM rows WHERE scope = ? AND born >= ?')
    this.#eraseScope = database.prepare<[number]>('DELETE FROM scopes WHERE number = ?')
    this.#keepLatest = database.prepare('UPDATE latest SET change = ?')
  }

  find(scope: string, { number }: Kind<unknown>, id: string) {
    return this.#find.get(this.#scopeNumber(scope), number, id)
  }

  read<T>(scope: string, kind: Kind<T>, id: string): T | undefined {
    const value = this.find(scope, kind, id)?.value
    return value ? decode(kind.codec, value) : undefined
  }

  /**
   * Rows as they are stored, not decoded, oldest first. They are sorted here because for that order the database would read
   * everything else in the scope.
   */
  stored(scope: string, { number }: Kind<unknown>) {
    return this.#list.all(this.#scopeNumber(scope), number).sort((one, other) => one.born - other.born)
  }

  list<T>(scope: string, kind: Kind<T>): (readonly [id: string, value: T])[] {
    return this.stored(scope, kind).flatMap(({ id, value }) =>
      value ? [[id, decode(kind.codec, value)] as const] : [],
    )
  }

  /** Creates an index by which the rows of a kind are found by their owners. All of these rows have to be in this scope. */
  index<T>(scope: string, kind: Kind<T>, ownersOf: (value: T) => readonly string[]) {
    const index = new RowIndex((id) => this.read(scope, kind, id), ownersOf)
    // read one by one: all of a node's at once may be too many for its memory
    for (const { id, value } of this.#byBirth.iterate(this.#scopeNumber(scope), kind.number)) {
      if (value) index.update(id, decode(kind.codec, value))
    }
    this.#indexes.set(kind.number, (id) => index.update(id))
    return index
  }

  /** The next rows of a kind after an id, for lists that are read piece by piece. */
  listAfter(scope: string, { number }: Kind<unknown>, id: string, count: number) {
    return this.#listAfter.all(this.#scopeNumber(scope), number, id, count)
  }

  /** With which keys the next rows after a change are sealed. */
  sealedAfter(scope: string, change: number, count: number) {
    return this.#sealedAfter.all(this.#scopeNumber(scope), change, count)
  }

  /** Reads one row after the other, for lists of which only the beginning is needed. */
  *newestFirst<T>(scope: string, { number, codec }: Kind<T>, skipped = 0): Iterable<T> {
    const found = this.#newest.iterate(this.#scopeNumber(scope), number, skipped)
    for (const { value } of found) if (value) yield decode(codec, value)
  }

  put<T>(scope: string, kind: Kind<T>, id: string, value: T, extra?: Extra) {
    if (!fitsScope(kind, scope)) throw new Error(`kind ${kind.number} doesn't belong into the scope ${scope}`)
    this.#write(scope, kind.number, id, encode(kind.codec, value), extra)
  }

  /** Stores a row that was copied from another node, with its birth. */
  bring(scope: string, { kind, id, value, sealedWith, born }: CarriedRow) {
    this.latest = Math.max(this.latest, born)
    this.#write(scope, kind, id, value, { sealedWith, born })
  }

  /** Deletes the value, but keeps the row, so that every copy hears of it. */
  remove(scope: string, kind: Kind<unknown>, id: string) {
    if (!this.find(scope, kind, id)?.value) return
    this.#write(scope, kind.number, id, undefined)
    if (kind.sort === 'account') this.#forgetRemoved(scope)
  }

  /**
   * Drops rows of an account that were deleted so long ago that no copy needs them. Otherwise somebody could collect millions, or
   * have another account collect them by invitations.
   */
  #forgetRemoved(scope: string) {
    const removed = (this.#removed.get(scope) ?? 0) + 1
    this.#removed.set(scope, removed % mostMissing)
    if (removed === mostMissing) this.#dropRemoved.run({ scope: this.#scopeNumber(scope) })
  }

  /** Deletes a row without a trace. Only for rows that are in no copy. */
  drop(scope: string, { number }: Kind<unknown>, id: string) {
    this.#drop.run(this.#scopeNumber(scope), number, id)
    this.#cachedSettings.delete(this.#scopeNumber(scope))
  }

  /** Finds the newest messages with certain words in some open channels. */
  search(scopes: readonly string[], sought: readonly Sought[], most: number) {
    const numbers = new Map(scopes.map((scope) => [this.#scopeNumber(scope), scope]))
    return this.#searchIndex.find([...numbers.keys()], sought, most).flatMap((number) => {
      const row = this.#findByNumber.get(number)
      return row ? { scope: numbers.get(row.scope) ?? '', row } : []
    })
  }

  /** Removes erased words from the search index, a part at a time. Returns whether there is more to do. */
  tidyWords() {
    return this.#searchIndex.tidy()
  }

  /**
   * Erases a scope without a trace: pages that have it are told that it is closed. Of a large scope only a part is erased now;
   * the rest can't be found any more.
   */
  erase(scope: string) {
    const number = this.#scopeNumber(scope)
    const { channelId } = parseScope(scope)
    // the channel's id tells `isSearched` whether the erased messages are in the search index
    const newName = channelId === undefined ? `${erasedMark}${number}` : `${erasedMark}${number}/${channelId}`
    this.#rename.run(newName, number)
    this.#scopes.delete(scope)
    this.#eraseSome(newName)
  }

  /** Erases the next part of what is left of erased scopes. Returns whether there was any. */
  eraseMore() {
    const erased = this.#findErased.get(erasedMark)
    if (erased) this.#eraseSome(erased.id)
    return erased !== undefined
  }

  #eraseSome(scope: string) {
    const number = this.#scopeNumber(scope)
    const from = this.#nthNewest.get(number, erasedAtOnce)?.born ?? 0
    if (isSearched(scope, message.number)) {
      this.#searchIndex.expectErasure()
      for (const { kind, id, value } of this.history(scope, from, Number.MAX_SAFE_INTEGER)) {
        if (isSearched(scope, kind))
          this.#searchIndex.change(this.#rowNumber(number, kind, id), number, value, undefined)
      }
    }
    this.#eraseFrom.run(number, from)
    this.#cachedSettings.delete(number)
    if (from > 0) return
    this.#eraseScope.run(number)
    this.#scopes.delete(scope)
  }

  /** The rows of a scope that changed after a number, earliest change first, until a size is reached. */
  changedAfter(scope: string, change: number, size: number): Changed {
    if (this.#cachedAt !== this.latest || this.#cachedBytes > mostCachedBytes) {
      this.#cachedChanges.clear()
      this.#cachedBytes = 0
    }
    this.#cachedAt = this.latest
    const request = `${scope} ${change} ${size}`
    const cached = this.#cachedChanges.get(request)
    if (cached) return cached
    const changes = this.#readChanges(scope, change, size)
    // not for a page that has missed much: no other one asks for the same
    if (changes.rows.length > mostCachedRows) return changes
    this.#cachedChanges.set(request, changes)
    this.#cachedBytes += changes.rows.reduce((sum, row) => sum + sizeOf(row), request.length)
    return changes
  }

  /** The same for certain rows of one kind. The answer shows nothing of other rows, not even whether there are any. */
  changedAmong(
    scope: string,
    { number }: Kind<unknown>,
    change: number,
    size: number,
    isAmong: (row: StoredRow) => boolean,
  ): Changed {
    const rows = this.#changedOfKind.all(this.#scopeNumber(scope), change, number).filter(isAmong)
    let bytesLeft = size
    const last = rows.findIndex((row) => {
      bytesLeft -= sizeOf(row)
      return bytesLeft <= 0
    })
    return last < 0
      ? { rows, upTo: this.latest }
      : { rows: rows.slice(0, last + 1), upTo: rows[last]?.changed ?? change }
  }

  #readChanges(scope: string, change: number, size: number): Changed {
    const rows: StoredRow[] = []
    let bytesLeft = size
    for (const row of this.#changed.iterate(this.#scopeNumber(scope), change)) {
      if (bytesLeft <= 0) return { rows, upTo: rows.at(-1)?.changed ?? change }
      rows.push(row)
      bytesLeft -= sizeOf(row)
    }
    return { rows, upTo: this.latest }
  }

  /**
   * Reads a channel's history backwards from the birth `before`, which isn't included, to the birth `from`, or until a size is
   * reached. Returns also how far it got, again as `from`.
   */
  historyBefore(scope: string, from: number, before: number, size: number) {
    const rows: StoredRow[] = []
    let bytesLeft = size
    for (const row of this.#older.iterate(this.#scopeNumber(scope), from, before)) {
      const born = rows.at(-1)?.born
      // rows with the same birth stay together
      if (bytesLeft <= 0 && born !== undefined && born !== row.born) return { rows, from: born }
      rows.push(row)
      bytesLeft -= sizeOf(row)
    }
    return { rows, from }
  }

  /** Messages, and what belongs to them, with births between two numbers, `before` not included. */
  history(scope: string, from: number, before: number) {
    return this.#history.all(this.#scopeNumber(scope), from, before)
  }

  /**
   * Rows of a kind with one birth that contain a text, such as an account's id. A message may have thousands of reactions: to
   * decode all of them takes much longer.
   */
  containing(scope: string, { number }: Kind<unknown>, born: number, text: string) {
    return this.#containing.all(this.#scopeNumber(scope), born, number, Buffer.from(text))
  }

  /** The births of a channel's messages, newest first, read one by one. */
  births(scope: string, from: number, before: number) {
    return this.#births.iterate(this.#scopeNumber(scope), from, before)
  }

  /** All rows of a scope except history. */
  settings(scope: string) {
    const number = this.#scopeNumber(scope)
    const cached = this.#cachedSettings.get(number)
    if (cached) return cached
    const rows = this.#settings.all(number)
    this.#cachedSettingsRows += rows.length
    if (this.#cachedSettingsRows > mostSettings) this.#dropCachedSettings()
    this.#cachedSettings.set(number, rows)
    return rows
  }

  #dropCachedSettings() {
    this.#cachedSettings.clear()
    this.#cachedSettingsRows = 0
  }

  /**
   * The same in parts: the next rows after one of them, until a size is reached. `last` is undefined if there are no more. A
   * community's members and their profiles are left out, because there may be thousands.
   */
  settingsAfter(scope: string, { kind, id }: RowPosition, size: number) {
    const rows: StoredRow[] = []
    let bytesLeft = size
    for (const row of this.#settingsAfter.iterate(this.#scopeNumber(scope), kind, id)) {
      rows.push(row)
      bytesLeft -= sizeOf(row)
      if (bytesLeft <= 0) return { rows, last: row }
    }
    return { rows, last: undefined }
  }

  /** The scopes of a community's channels. */
  channelScopes(communityId: string) {
    // "0" is the character after "/", so this finds everything that begins with the community's id and "/"
    return this.#channels.all(`${communityId}/`, `${communityId}0`).map(({ id }) => id)
  }

  /** The scopes with the keys of members who haven't followed a community to this node yet: one for each of them. */
  waitingScopes(communityId: string) {
    return this.channelScopes(officeScope(communityId))
  }

  /** All scopes that a node has for a community. */
  scopesOf(communityId: string) {
    const own = [communityId, officeScope(communityId)]
    return [...own, ...this.channelScopes(communityId), ...this.waitingScopes(communityId)]
  }

  /** How many changes of a scope came after a number, counted up to a limit. */
  countChanges(scope: string, after: number, most: number) {
    return this.#count.get(this.#scopeNumber(scope), after, most)?.count ?? 0
  }

  /** Whether a scope has more rows of a kind than may be read together. */
  hasTooMany(scope: string, kind: number) {
    return this.#hasTooManyOfKind.get(this.#scopeNumber(scope), kind) === 1
  }

  /** The same for rows with one birth. */
  hasTooManyBornAt(scope: string, born: number) {
    return this.#hasTooManyBornAt.get(this.#scopeNumber(scope), born) === 1
  }

  hasAnyBornAt(scope: string, born: number) {
    return this.#findBornAt.get(this.#scopeNumber(scope), born) !== undefined
  }

  /** Stores the number of the latest change. Has to be called last in a commit. */
  keepLatest() {
    this.#keepLatest.run(this.latest)
  }

  /** Corrects caches and indexes after changes were undone. */
  reset(undone: readonly Written[]) {
    this.#scopes.clear()
    this.#dropCachedSettings()
    for (const { kind, id } of undone) this.#indexes.get(kind)?.(id)
  }

  #write(scope: string, kind: number, id: string, value: Uint8Array | undefined, extra: Extra = {}) {
    const changed = ++this.latest
    const { sealedWith = null, born = changed } = extra
    const number = this.#scopeNumber(scope) || Number(this.#addScope.run(scope).lastInsertRowid)
    const isIndexed = isSearched(scope, kind)
    const isCompared = isIndexed || this.tellsFormer.has(kind) || kindOf(kind)?.decidesWhoReads
    const former = isCompared ? this.#find.get(number, kind, id)?.value : undefined
    this.#put.run({ scope: number, kind, id, value: value ?? null, sealedWith, born, changed })
    if (isIndexed) this.#searchIndex.change(this.#rowNumber(number, kind, id), number, former, value)
    if (!isHistory(kind)) this.#cachedSettings.delete(number)
    this.#indexes.get(kind)?.(id)
    this.onWrite({ scope, kind, id, value, former: former ?? undefined })
  }

  /** The number of a row in the search index. */
  #rowNumber(scope: number, kind: number, id: string) {
    return this.#findNumber.get(scope, kind, id) ?? 0
  }

  /** The number by which rows name their scope; 0 if the scope has no rows. */
  #scopeNumber(scope: string) {
    const number = this.#scopes.get(scope) ?? this.#findScope.get(scope)?.number ?? 0
    if (number !== 0) this.#scopes.set(scope, number)
    return number
  }
}
