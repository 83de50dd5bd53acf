/**
 * The store of the page's part of the core: one SQLite file, whose values are encrypted with the device's key. The keys of
 * entries are ids and numbers, and stay readable so that ranges can be read in order.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type Database from 'better-sqlite3'
import { CoreError } from '../src/core_bridge/native_core'
import { diskFull, type KeyRange, type StoredChange, type StoredValue } from '../src/platform/host_operations'
import { DeviceKey, keyFiles } from './device_key'
import { type Keychain, noKeychain } from './keychain'
import { seal, unseal } from './seal'
import { openPrivately } from './system/private_database'
import { isDiskFull, Reserve } from './system/reserve'
import { databaseFiles, setAside } from './system/set_aside'

const schemaVersion = 3
/**
 * Stores with an older schema belong to accounts that no node knows any more, and are set aside. From this one on, every
 * release has to read existing stores.
 */
const firstReadable = 3
/** The file is only made smaller if more pages than this are empty, since that takes a while. */
const mostEmptyPages = 5000
/** How many pages are freed in one step: that needs less room than the reserve has. */
const pagesPerStep = 500

const decrypt = (deviceKey: Uint8Array, key: string, sealed: Buffer) => {
  try {
    return unseal(deviceKey, key, sealed)
  } catch {
    throw new CoreError('KEY_UNAVAILABLE: bad device key')
  }
}

const storeFile = 'store.db'
const accountKey = 'account'

export class DeviceStore {
  /** The folder to which data of an older format was moved at this start. */
  setAsideIn: string | undefined
  readonly #directory: string
  readonly #reserve: Reserve
  #database: Database.Database
  #key: DeviceKey

  constructor(
    dataDirectory: string,
    private readonly keychain: Keychain = noKeychain,
  ) {
    this.#directory = dataDirectory
    this.#reserve = new Reserve(dataDirectory)
    this.#database = this.#openDatabase()
    this.#key = this.#newDeviceKey()
  }

  get hasAccount() {
    return this.#database.prepare('SELECT 1 FROM entries WHERE key = ?').get(accountKey) !== undefined
  }

  /** The key that encrypts the values. */
  get key() {
    return this.#key
  }

  async read(keys: readonly string[]) {
    const deviceKey = await this.#key.get()
    const find = this.#database.prepare<[string], { value: Buffer }>('SELECT value FROM entries WHERE key = ?')
    return keys.map((key) => {
      const found = find.get(key)
      return found && decrypt(deviceKey, key, found.value)
    })
  }

  async range({
    from,
    to,
    limit,
    backwards,
  }: KeyRange & { limit: number; backwards: boolean }): Promise<StoredValue[]> {
    const deviceKey = await this.#key.get()
    const rows = this.#database
      .prepare<[string, string, number], { key: string; value: Buffer }>(
        `SELECT key, value FROM entries WHERE key >= ? AND key < ? ORDER BY key ${backwards ? 'DESC' : 'ASC'} LIMIT ?`,
      )
      .all(from, to, limit)
    return rows.map(({ key, value }) => ({ key, value: decrypt(deviceKey, key, value) }))
  }

  /** The number and size of the values in a range, without decrypting them. */
  measure({ from, to }: KeyRange) {
    const measured = this.#database
      .prepare<[string, string], { count: number; bytes: number }>(
        'SELECT count(*) AS count, coalesce(sum(length(value)), 0) AS bytes FROM entries WHERE key >= ? AND key < ?',
      )
      .get(from, to)
    return measured ?? { count: 0, bytes: 0 }
  }

  async write(changes: readonly StoredChange[], erased: readonly KeyRange[]) {
    const deviceKey = await this.#key.get()
    const erase = this.#database.prepare('DELETE FROM entries WHERE key >= ? AND key < ?')
    const remove = this.#database.prepare('DELETE FROM entries WHERE key = ?')
    const put = this.#database.prepare(
      'INSERT INTO entries (key, value) VALUES (?, ?) ON CONFLICT DO UPDATE SET value = excluded.value',
    )
    const change = this.#database.transaction(() => {
      for (const { from, to } of erased) erase.run(from, to)
      for (const { key, value } of changes) {
        if (value) put.run(key, seal(deviceKey, key, value))
        else remove.run(key)
      }
    })
    const changesAccount = changes.some(({ key }) => key === accountKey)
    // overwrites the account's former entry in the file, because it may hold the recovery words. For all other entries that
    // would take too much room.
    this.#database.pragma(`secure_delete = ${changesAccount ? 'ON' : 'OFF'}`)
    const makesRoom = erased.length > 0 || changes.some(({ value }) => !value)
    try {
      if (makesRoom) this.#reserve.runAlsoWhenFull(change)
      else change()
    } catch (error) {
      throw isDiskFull(error) ? new CoreError(diskFull) : error
    }
    if (changesAccount) this.#emptyLog()
  }

  /** Empties SQLite's log, which also has the account's former entry. */
  #emptyLog() {
    try {
      this.#database.pragma('wal_checkpoint(TRUNCATE)')
    } catch (error) {
      // SQLite empties it when there is room again
      if (!isDiskFull(error)) throw error
    }
  }

  /** How many bytes the content takes on the disk. If much has been erased, the file is made smaller first. */
  size() {
    const read = (name: string) => this.#database.pragma(name, { simple: true }) as number
    const empty = read('freelist_count')
    if (empty > mostEmptyPages && empty * 2 > read('page_count')) this.#shrink(empty)
    return (read('page_count') - read('freelist_count')) * read('page_size')
  }

  #shrink(pages: number) {
    for (let remaining = pages; remaining > 0; remaining -= pagesPerStep) {
      this.#reserve.runAlsoWhenFull(() => this.#database.exec(`PRAGMA incremental_vacuum(${pagesPerStep})`))
      this.#database.pragma('wal_checkpoint(TRUNCATE)')
    }
  }

  erase() {
    this.#database.close()
    for (const name of databaseFiles(storeFile)) rmSync(join(this.#directory, name), { force: true })
    this.#key.erase()
    this.#database = this.#openDatabase()
    this.#key = this.#newDeviceKey()
  }

  close() {
    this.#database.close()
  }

  #newDeviceKey() {
    return new DeviceKey(this.#directory, this.keychain, () => this.hasAccount)
  }

  #openDatabase(): Database.Database {
    const database = openPrivately(join(this.#directory, storeFile))
    // only one host may use a directory, also when two start at the same moment
    database.pragma('locking_mode = EXCLUSIVE')
    const version = database.pragma('user_version', { simple: true }) as number
    if (version > 0 && version < firstReadable) {
      database.close()
      this.setAsideIn = setAside(this.#directory, [...databaseFiles(storeFile), ...keyFiles])
      return this.#openDatabase()
    }
    if (version > schemaVersion) {
      throw new Error(`The data in ${this.#directory} was written by a newer Velwyn. Update Velwyn to open it.`)
    }
    // lets the file shrink in small steps, which need little room. Only new files get the setting, since writing it to others
    // would fail on a full disk.
    if (version === 0) database.pragma('auto_vacuum = INCREMENTAL')
    database.pragma('journal_mode = WAL')
    database.pragma('synchronous = FULL')
    if (version < schemaVersion) {
      database.exec('CREATE TABLE IF NOT EXISTS entries (key TEXT PRIMARY KEY, value BLOB NOT NULL) WITHOUT ROWID')
      database.pragma(`user_version = ${schemaVersion}`)
    }
    return database
  }
}
