/** The communities and conversations of the node in memory, as their rows are: loaded when first needed. */

import { Community } from '../model/community'
import { placeOf } from '../model/kind'
import { about } from '../model/rows'
import type { Rows, Written } from './rows'

/** Enough to carry what came last. */
const heldMs = 10_000

export class Communities {
  readonly #loaded = new Map<string, Community>()
  /** Those that are moving away at this moment, and until when nobody changes anything there. */
  readonly #held = new Map<string, number>()

  constructor(private readonly rows: Rows) {}

  find(communityId: string): Community | undefined {
    const known = this.#loaded.get(communityId)
    if (known) return known
    if (!this.rows.find(communityId, about, communityId)?.value) return undefined
    const community = new Community(communityId)
    for (const scope of [communityId, ...this.rows.channelScopes(communityId)]) {
      for (const { kind, id, value } of this.rows.settings(scope)) community.take(kind, id, value ?? undefined)
    }
    this.#loaded.set(communityId, community)
    return community
  }

  /** Those that somebody needed since the node was started. */
  get loaded(): readonly Community[] {
    return [...this.#loaded.values()]
  }

  hold(communityId: string) {
    this.#held.set(communityId, Date.now() + heldMs)
  }

  release(communityId: string) {
    this.#held.delete(communityId)
  }

  isHeld(communityId: string) {
    const until = this.#held.get(communityId)
    if (until === undefined) return false
    const isHeld = until > Date.now() && until - Date.now() <= heldMs
    if (!isHeld) this.#held.delete(communityId)
    return isHeld
  }

  written({ scope, kind, id, value }: Written) {
    this.#loaded.get(placeOf(scope).communityId)?.take(kind, id, value)
  }

  /** Loads again what was changed by something that didn't happen. */
  forget(scope: string) {
    this.#loaded.delete(placeOf(scope).communityId)
  }
}
