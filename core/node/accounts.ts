/** The accounts that a node knows, with their newest profiles. */
import { decode, encode } from '../../src/core_bridge/wire'
import { KnownProfile, SignedProfile } from '../profile'
import type { NodeDatabase } from './database'

export class Accounts {
  readonly #find
  readonly #put
  readonly #seen

  constructor(database: NodeDatabase) {
    this.#find = database.prepare<[string], { profile: Buffer }>('SELECT profile FROM accounts WHERE id = ?')
    this.#put = database.prepare(
      `INSERT INTO accounts (id, profile, number, seen) VALUES (@id, @profile, @number, @seen)
       ON CONFLICT DO UPDATE SET profile = excluded.profile, number = excluded.number, seen = excluded.seen`,
    )
    this.#seen = database.prepare('UPDATE accounts SET seen = ? WHERE id = ?')
  }

  find(id: string) {
    const known = this.#find.get(id)
    return known && decode(KnownProfile, known.profile)
  }

  put(id: string, known: KnownProfile) {
    this.#put.run({ id, profile: encode(SignedProfile, known), number: known.profile.number, seen: Date.now() })
  }

  seen(id: string) {
    this.#seen.run(Date.now(), id)
  }
}
