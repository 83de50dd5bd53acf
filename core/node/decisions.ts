/**
 * What an account's devices decide, such as whom it blocked or how far it has read: the node keeps it for all of them, in rows
 * of the account. Each feature says what it takes.
 */
import { CoreError } from '../../src/core_bridge/native_core'
import { decode } from '../../src/core_bridge/wire'
import { type Kind, kindOf } from '../model/kind'
import { type Decision, keepDecisions } from '../protocol/node_operations'
import type { SignedIn } from './connection'
import type { HomeNode } from './home_node'
import { demand } from './rules'

/** Refuses what can't be, before it does what else follows. */
type Take<T> = (id: string, value: T | undefined, who: SignedIn) => void

const mostAtOnce = 1000
/** Some name a person, with their profile. */
const largest = 40 * 1024

export class Decisions {
  readonly #keep = new Map<number, (decision: Decision, who: SignedIn) => void>()

  constructor(private readonly node: HomeNode) {
    node.change(keepDecisions, ({ decisions }, who) => {
      return this.keep(decisions, who)
    })
  }

  /** Answers how those stand that can't be. */
  keep(decisions: readonly Decision[], who: SignedIn) {
    demand(decisions.length <= mostAtOnce, 'too large')
    return decisions.filter((one) => !this.#isKept(one, who)).map((one) => this.#present(one, who))
  }

  /** An account has no more than `most` rows of the kind. */
  take<T>(kind: Kind<T>, most: number, take: Take<T>) {
    const { rows } = this.node
    this.#keep.set(kind.number, ({ id, value: bytes }, who) => {
      const { accountId } = who
      demand(id.length + (bytes?.length ?? 0) <= largest, 'too large')
      const value = bytes && decode(kind.codec, bytes)
      const isNew = value !== undefined && !rows.read(accountId, kind, id)
      demand(!isNew || rows.stored(accountId, kind).length < most, 'too large')
      take(id, value, who)
      if (value === undefined) rows.remove(accountId, kind, id)
      else rows.put(accountId, kind, id, value)
    })
  }

  #isKept(decision: Decision, who: SignedIn) {
    try {
      const keep = this.#keep.get(decision.kind)
      keep?.(decision, who)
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
