/** Tells every page what changed in the scopes that it may read, and passes on what is never kept. */

import { about, channel, member, membership, placeOf, role, sealedKey } from '../model/rows'
import type { Signal } from '../protocol/node_operations'
import type { Communities } from './communities'
import type { SignedIn } from './connection'
import { Reader } from './reader'
import type { Rows, Written } from './rows'

/** A change of these may open or close a scope for every member. */
const decidesRights = new Set([about.number, role.number, channel.number])

export class News {
  readonly #followers = new Map<string, Set<Reader>>()

  constructor(
    private readonly rows: Rows,
    private readonly communities: Communities,
    /** Told when a page opens a community or conversation. */
    private readonly met: (reader: Reader, communityId: string) => void,
  ) {}

  reader(who: SignedIn) {
    const reader = new Reader(who, this.rows, this.communities, (scope, open) => this.#follow(reader, scope, open))
    return reader
  }

  leave(reader: Reader) {
    for (const scope of reader.scopes) this.#follow(reader, scope, false)
  }

  /** The pages that have a scope open: an account's devices, a community's members, a channel's readers. */
  followers(scope: string): ReadonlySet<Reader> {
    return this.#followers.get(scope) ?? nobody
  }

  committed(written: readonly Written[]) {
    const told = new Set<Reader>()
    const tell = (scope: string, what: (reader: Reader) => void) => {
      // a copy, since a review changes who follows
      for (const reader of [...this.followers(scope)]) {
        what(reader)
        told.add(reader)
      }
    }
    for (const { scope, kind, id } of written) {
      const { communityId } = placeOf(scope)
      tell(scope, (reader) => reader.changed(scope))
      if (decidesRights.has(kind)) tell(communityId, (reader) => reader.review(communityId))
      if (kind === member.number) tell(id, (reader) => reader.review(communityId))
      if (kind === membership.number) tell(scope, (reader) => reader.review(id))
      if (kind === sealedKey.number) tell(scope, (reader) => reader.takeKey(id))
    }
    for (const reader of told) reader.tell()
  }

  /** Passes something on to all who have a scope open, but the page that it comes from. */
  signal(signal: Signal, from?: Reader) {
    for (const reader of this.followers(signal.scope)) {
      if (reader === from) continue
      reader.signal(signal)
      reader.tell()
    }
  }

  #follow(reader: Reader, scope: string, open: boolean) {
    const followers = this.#followers.get(scope)
    if (open) {
      if (followers) followers.add(reader)
      else this.#followers.set(scope, new Set([reader]))
      if (scope !== reader.who.accountId && !scope.includes('/')) this.met(reader, scope)
    } else {
      followers?.delete(reader)
      if (followers?.size === 0) this.#followers.delete(scope)
    }
  }
}

const nobody: ReadonlySet<Reader> = new Set()
