/** The accounts that a node knows, with their newest profiles. */
import { decode, encode } from '../../src/core_bridge/wire'
import { KnownProfile } from '../model/profile'
import type { NodeDatabase } from './database'

/**
 * Keeps each profile as one encoded blob under its account's id. The four statements are prepared
 * once, in the constructor, and reused by every call.
 */
export class Accounts {
  readonly #find
  readonly #put
  readonly #remove
  readonly #first

  constructor(database: NodeDatabase) {
    this.#find = database.prepare<[string], { profile: Buffer }>('SELECT profile FROM accounts WHERE id = ?')
    // A known id gets its row overwritten, so putting a profile twice leaves one row with the
    // newer one.
    this.#put = database.prepare(
      'INSERT INTO accounts (id, profile) VALUES (?, ?) ON CONFLICT DO UPDATE SET profile = excluded.profile',
    )
    this.#remove = database.prepare('DELETE FROM accounts WHERE id = ?')
    this.#first = database.prepare('SELECT 1 FROM accounts LIMIT 1')
  }

  get hasAny() {
    return this.#first.get() !== undefined
  }

  find(id: string) {
    const stored = this.#find.get(id)
    // For an unknown id there is no row, and undefined is returned without decoding.
    return stored && decode(KnownProfile, stored.profile)
  }

  put(id: string, profile: KnownProfile) {
    this.#put.run(id, encode(KnownProfile, profile))
  }

  remove(id: string) {
    this.#remove.run(id)
  }
}
