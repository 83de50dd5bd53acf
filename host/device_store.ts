/**
 * The device's store for the page half of the core: one SQLite file whose values are encrypted with the device's key.
 * Keys are ids and numbers and stay readable, so that ranges can be read in order.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { CoreError } from '../src/core_bridge/native_core'
import { diskFull, type KeyRange, type StoredChange, type StoredValue } from '../src/platform/host_operations'
import { replaceFile } from './system/files'
import { isDiskFull, Reserve } from './system/reserve'

const schemaVersion = 1
const nonceLength = 12
const tagLength = 16
const emptyPagesKept = 5000
/** So many at once need less room than the reserve has. */
const pagesGivenBackAtOnce = 500

const seal = (key: Uint8Array, name: string, value: Uint8Array) => {
  const nonce = randomBytes(nonceLength)
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(Buffer.from(name))
  return Buffer.concat([nonce, cipher.update(value), cipher.final(), cipher.getAuthTag()])
}

const unseal = (key: Uint8Array, name: string, sealed: Buffer) => {
  const end = sealed.length - tagLength
  const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, nonceLength))
    .setAAD(Buffer.from(name))
    .setAuthTag(sealed.subarray(end))
  return Buffer.concat([decipher.update(sealed.subarray(nonceLength, end)), decipher.final()])
}

export class DeviceStore {
  readonly #directory: string
  readonly #reserve: Reserve
  #database: Database.Database
  #key: Uint8Array | undefined

  constructor(dataDirectory: string) {
    this.#directory = dataDirectory
    this.#reserve = new Reserve(dataDirectory)
    this.#database = this.#openDatabase()
  }

  get hasAccount() {
    return this.#database.prepare('SELECT 1 FROM entries WHERE key = ?').get('account') !== undefined
  }

  read(keys: readonly string[]) {
    const find = this.#database.prepare<[string], { value: Buffer }>('SELECT value FROM entries WHERE key = ?')
    return keys.map((key) => {
      const found = find.get(key)
      return found && this.#open(key, found.value)
    })
  }

  range({ from, to, limit, backwards }: KeyRange & { limit: number; backwards: boolean }): StoredValue[] {
    const rows = this.#database
      .prepare<[string, string, number], { key: string; value: Buffer }>(
        `SELECT key, value FROM entries WHERE key >= ? AND key < ? ORDER BY key ${backwards ? 'DESC' : 'ASC'} LIMIT ?`,
      )
      .all(from, to, limit)
    return rows.map(({ key, value }) => ({ key, value: this.#open(key, value) }))
  }

  write(changes: readonly StoredChange[], erased: readonly KeyRange[]) {
    const deviceKey = this.#deviceKey()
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
    const makesRoom = erased.length > 0 || changes.some(({ value }) => !value)
    try {
      if (makesRoom) this.#reserve.spend(change)
      else change()
    } catch (error) {
      throw isDiskFull(error) ? new CoreError(diskFull) : error
    }
  }

  keepLockedCopy(secret: Uint8Array) {
    replaceFile(this.#copyPath, seal(secret, 'device.key', this.#deviceKey()))
  }

  unlock(secret: Uint8Array) {
    if (!existsSync(this.#copyPath)) throw new CoreError('there is no locked key copy')
    let key: Uint8Array
    try {
      key = unseal(secret, 'device.key', readFileSync(this.#copyPath))
    } catch {
      throw new CoreError("These words don't unlock the account on this computer.")
    }
    replaceFile(this.#keyPath, key)
    this.#key = key
  }

  /** What its content takes on the disk. Where much has been erased, the disk gets it back first. */
  size() {
    const read = (name: string) => this.#database.pragma(name, { simple: true }) as number
    const empty = read('freelist_count')
    if (empty > emptyPagesKept && empty * 2 > read('page_count')) this.#giveBack(empty)
    return (read('page_count') - read('freelist_count')) * read('page_size')
  }

  #giveBack(pages: number) {
    for (let left = pages; left > 0; left -= pagesGivenBackAtOnce) {
      this.#reserve.spend(() => this.#database.exec(`PRAGMA incremental_vacuum(${pagesGivenBackAtOnce})`))
      this.#database.pragma('wal_checkpoint(TRUNCATE)')
    }
  }

  erase() {
    this.#database.close()
    for (const name of ['store.db', 'store.db-wal', 'store.db-shm'])
      rmSync(join(this.#directory, name), { force: true })
    for (const path of [this.#keyPath, this.#copyPath]) rmSync(path, { force: true })
    this.#key = undefined
    this.#database = this.#openDatabase()
  }

  close() {
    this.#database.close()
  }

  get #keyPath() {
    return join(this.#directory, 'device.key')
  }

  get #copyPath() {
    return join(this.#directory, 'device.key.locked')
  }

  #openDatabase() {
    const database = new Database(join(this.#directory, 'store.db'))
    // one host a directory, also when two start at the same moment
    database.pragma('locking_mode = EXCLUSIVE')
    const version = database.pragma('user_version', { simple: true }) as number
    if (version > schemaVersion) {
      throw new Error(`The data in ${this.#directory} was written by a newer Velwyn. Update Velwyn to open it.`)
    }
    // written once: opening a file needs no room on a full disk. It can shrink a piece at a time, which needs little.
    if (version === 0) database.pragma('auto_vacuum = INCREMENTAL')
    database.pragma('journal_mode = WAL')
    database.pragma('synchronous = FULL')
    if (version < schemaVersion) {
      database.exec('CREATE TABLE IF NOT EXISTS entries (key TEXT PRIMARY KEY, value BLOB NOT NULL) WITHOUT ROWID')
      database.pragma(`user_version = ${schemaVersion}`)
    }
    return database
  }

  #open(key: string, sealed: Buffer) {
    const deviceKey = this.#deviceKey()
    try {
      return unseal(deviceKey, key, sealed)
    } catch {
      throw new CoreError('KEY_UNAVAILABLE: bad device key')
    }
  }

  /** A store with content never gets a new key: without the old one it waits to be unlocked. */
  #deviceKey() {
    if (this.#key) return this.#key
    if (existsSync(this.#keyPath)) {
      const key = readFileSync(this.#keyPath)
      if (key.length !== 32) throw new CoreError('KEY_UNAVAILABLE: bad device key')
      this.#key = key
    } else if (this.hasAccount) {
      throw new CoreError('KEY_UNAVAILABLE: no keys')
    } else {
      this.#key = randomBytes(32)
      replaceFile(this.#keyPath, this.#key)
    }
    return this.#key
  }
}
