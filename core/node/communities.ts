/** The node's communities and conversations in memory. Each is loaded when it is first needed, and updated with every row. */

import { Community } from '../model/community'
import { communityOf, isHistory, kindOf, movesScope, parseScope } from '../model/kind'
import { about, goneTo, keptTimeout, member, profile } from '../model/rows'
import { communityMoved } from '../protocol/moving_operations'
import type { Rows, Written } from './rows'
import { demand } from './rules'

/** How long changes are paused at most: enough to copy the last part of a community to its new node. */
const longestPauseMs = 10_000

/**
 * What somebody changes in all their communities together, with a new profile or when they delete their account. That is never
 * refused: an owner who pauses changes all the time could otherwise keep members from removing a stolen device.
 */
const isOfPerson = ({ kind, value }: Written) =>
  kind === profile.number || kind === keptTimeout.number || (kind === member.number && !value)

export class Communities {
  readonly #loaded = new Map<string, Community>()
  /** Communities that are just moving away, with the time until which changes are refused. Reading is still possible. */
  readonly #pausedUntil = new Map<string, number>()

  constructor(private readonly rows: Rows) {}

  find(communityId: string): Community | undefined {
    const existing = this.#loaded.get(communityId)
    if (existing) return existing
    if (!this.rows.find(communityId, about, communityId)?.value) return undefined
    const community = new Community(communityId)
    for (const scope of [communityId, ...this.rows.channelScopes(communityId)]) {
      for (const { kind, id, value } of this.rows.settings(scope)) community.apply(kind, id, value ?? undefined)
    }
    this.#loaded.set(communityId, community)
    return community
  }

  /** The communities that were needed since the node was started. */
  get loaded(): readonly Community[] {
    return [...this.#loaded.values()]
  }

  /** The node to which a community has moved from here; empty if it hasn't moved. */
  goneTo(communityId: string) {
    return this.rows.read(movesScope, goneTo, communityId)?.address ?? ''
  }

  pauseChanges(communityId: string) {
    this.#pausedUntil.set(communityId, Date.now() + longestPauseMs)
  }

  resumeChanges(communityId: string) {
    this.#pausedUntil.delete(communityId)
  }

  /** Refuses changes while the community is paused. Pages retry them, here or at the new node. */
  #demandNotPaused(scope: string) {
    const communityId = communityOf(scope)
    const until = this.#pausedUntil.get(communityId)
    if (until === undefined) return
    // after the clock was put back, the pause would last longer than it may
    const isPaused = until > Date.now() && until - Date.now() <= longestPauseMs
    demand(!isPaused, communityMoved)
    this.#pausedUntil.delete(communityId)
  }

  /** Updates the community in memory, without its office. Throws while changes are paused. */
  written(row: Written) {
    const { scope, kind, id, value } = row
    if (!isOfPerson(row)) this.#demandNotPaused(scope)
    this.#loaded.get(parseScope(scope).communityId)?.apply(kind, id, value)
  }

  /**
   * Puts back the rows of a change that was undone. To load the whole community again would hold up everybody: with 50,000
   * members it takes half a second, and any of them can have a message refused as often as they like.
   */
  undone(rows: readonly Written[]) {
    for (const { scope, kind, id, value } of rows) {
      const declared = isHistory(kind) ? undefined : kindOf(kind)
      if (!declared) continue
      const { communityId } = parseScope(scope)
      const before = this.rows.find(scope, declared, id)?.value ?? undefined
      // the community was created by this change, or deleted: its other rows were then erased without a trace
      if (kind === about.number && !(before && value)) this.forget(communityId)
      else this.#loaded.get(communityId)?.apply(kind, id, before)
    }
  }

  /** Drops a community from memory. If it still exists, it is loaded again when it is needed. */
  forget(communityId: string) {
    this.#loaded.delete(communityId)
  }
}
