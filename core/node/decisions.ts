/**
 * What an account's devices decide, such as whom it blocked or how far it has read: the node keeps it for all of them, in rows
 * of the account. Each feature says what it takes.
 */
import { CoreError } from '../../src/core_bridge/native_core'
import { decode } from '../../src/core_bridge/wire'
import { type Kind, kindOf } from '../model/kind'
import { type Decision, keepDecisions } from '../protocol/node_operations'
import type { SignedIn } from './connection'
import { anybody } from './guards'
import type { HomeNode } from './home_node'
import { demand } from './rules'

/** Refuses what can't be, before it does what else follows. */
type Take<T> = (id: string, value: T | undefined, who: SignedIn) => void

/** What an account has of some kinds, by their numbers, oldest first: read once for all decisions that come together. */
type Held = Map<number, Set<string>>

const mostAtOnce = 1000
/** Some name a person, with their profile. */
const largest = 40 * 1024

export class Decisions {
  readonly #keep = new Map<number, (decision: Decision, who: SignedIn, held: Held) => void>()

  constructor(private readonly node: HomeNode) {
    node.change(keepDecisions, anybody, ({ decisions }, who) => {
      return this.keep(decisions, who)
    })
  }

  /** Answers how those stand that can't be. */
  keep(decisions: readonly Decision[], who: SignedIn) {
    demand(decisions.length <= mostAtOnce, 'too large')
    const held: Held = new Map()
    return decisions.filter((one) => !this.#isKept(one, who, held)).map((one) => this.#present(one, who))
  }

  /** An account has no more than `most` rows of the kind: others are refused, or the oldest goes. */
  take<T>(kind: Kind<T>, most: number, take: Take<T>, { oldestGoes = false } = {}) {
    const { rows } = this.node
    this.#keep.set(kind.number, ({ id, value: bytes }, who, held) => {
      const { accountId } = who
      demand(id.length + (bytes?.length ?? 0) <= largest, 'too large')
      const value = bytes && decode(kind.codec, bytes)
      const isNew = value !== undefined && !rows.read(accountId, kind, id)
      const ids = isNew ? this.#idsOf(kind, who, held) : held.get(kind.number)
      const [oldest] = isNew && ids && ids.size >= most ? ids : []
      demand(oldest === undefined || oldestGoes, 'too large')
      take(id, value, who)
      const remove = (gone: string) => {
        rows.remove(accountId, kind, gone)
        ids?.delete(gone)
      }
      if (value === undefined) return remove(id)
      if (oldest !== undefined) remove(oldest)
      rows.put(accountId, kind, id, value)
      ids?.add(id)
    })
  }

  #idsOf(kind: Kind<unknown>, { accountId }: SignedIn, held: Held) {
    const ids = held.get(kind.number) ?? new Set(this.node.rows.stored(accountId, kind).map(({ id }) => id))
    held.set(kind.number, ids)
    return ids
  }

  #isKept(decision: Decision, who: SignedIn, held: Held) {
    try {
      const keep = this.#keep.get(decision.kind)
      keep?.(decision, who, held)
      return keep !== undefined
    } catch (error) {
      if (error instanceof CoreError || error instanceof RangeError) return false
      throw error
    }
  }

  #present({ kind, id }: Decision, { accountId }: SignedIn): Decision {
    const known = kindOf(kind)
    return { kind, id, value: (known && this.node.rows.find(accountId, known, id)?.value) ?? undefined }
  }
}
