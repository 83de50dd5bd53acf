/** The communities and conversations of the node in memory, as their rows are: loaded when first needed. */

import { Community } from '../model/community'
import { communityOf, movesScope, parseScope } from '../model/kind'
import { about, goneTo } from '../model/rows'
import { hasMoved } from '../protocol/moving_operations'
import type { Rows, Written } from './rows'
import { demand } from './rules'

/** Enough to carry what came last. */
const heldMs = 10_000

export class Communities {
  readonly #loaded = new Map<string, Community>()
  /** Those that are moving away at this moment, and until when nobody changes anything there. Reading goes on. */
  readonly #held = new Map<string, number>()

  constructor(private readonly rows: Rows) {}

  find(communityId: string): Community | undefined {
    const known = this.#loaded.get(communityId)
    if (known) return known
    if (!this.rows.find(communityId, about, communityId)?.value) return undefined
    const community = new Community(communityId)
    for (const scope of [communityId, ...this.rows.channelScopes(communityId)]) {
      for (const { kind, id, value } of this.rows.settings(scope)) community.apply(kind, id, value ?? undefined)
    }
    this.#loaded.set(communityId, community)
    return community
  }

  /** Those that somebody needed since the node was started. */
  get loaded(): readonly Community[] {
    return [...this.#loaded.values()]
  }

  /** The node to which a community has gone from here; empty where it hasn't. */
  goneTo(communityId: string) {
    return this.rows.read(movesScope, goneTo, communityId)?.address ?? ''
  }

  pauseChanges(communityId: string) {
    this.#held.set(communityId, Date.now() + heldMs)
  }

  resumeChanges(communityId: string) {
    this.#held.delete(communityId)
  }

  #demandFree(scope: string) {
    const communityId = communityOf(scope)
    const until = this.#held.get(communityId)
    if (until === undefined) return
    const isHeld = until > Date.now() && until - Date.now() <= heldMs
    demand(!isHeld, hasMoved)
    this.#held.delete(communityId)
  }

  /** Refuses what would be left behind. */
  written({ scope, kind, id, value }: Written) {
    this.#demandFree(scope)
    this.#loaded.get(parseScope(scope).communityId)?.apply(kind, id, value)
  }

  /** Loads again what was changed by something that didn't happen. */
  forget(scope: string) {
    this.#loaded.delete(parseScope(scope).communityId)
  }
}
