/**
 * Stores what an account's devices decide, such as whom it has blocked or how far it has read, in rows of the account, so that
 * all its devices have it. Each feature says which decisions it accepts.
 */
import { CoreError } from '../../src/core_bridge/native_core'
import { decode } from '../../src/core_bridge/wire'
import { type Kind, kindOf } from '../model/kind'
import { type Decision, keepDecisions } from '../protocol/node_operations'
import type { SignedIn } from './connection'
import { anybody } from './guards'
import type { HomeNode } from './home_node'
import { demand } from './rules'

/** Called before a decision is stored. Throws if it isn't valid, and does what else follows from it. */
type BeforeStoring<T> = (id: string, value: T | undefined, who: SignedIn) => void

/**
 * The ids of an account's rows, oldest first, by the number of their kind. They are read when the first of the decisions that
 * arrive together adds a row.
 */
type IdsByKind = Map<number, Set<string>>

/** Enough for the read marks of a whole community, with 1000 channels and 1000 threads: its members bring them when it moves. */
const mostAtOnce = 2000
/** In bytes. An account may have tens of thousands of decisions, which the node reads together when one of its pages starts. */
const usualSize = 4 * 1024

export class Decisions {
  readonly #handlers = new Map<number, (decision: Decision, who: SignedIn, idsByKind: IdsByKind) => void>()

  constructor(private readonly node: HomeNode) {
    node.change(keepDecisions, anybody, ({ decisions }, who) => {
      return this.keep(decisions, who)
    })
  }

  /** Stores decisions. Returns those that were refused, with the values that the node has instead. */
  keep(decisions: readonly Decision[], who: SignedIn) {
    demand(decisions.length <= mostAtOnce, 'too large')
    const idsByKind: IdsByKind = new Map()
    return decisions.filter((one) => !this.#tryToStore(one, who, idsByKind)).map((one) => this.#storedInstead(one, who))
  }

  /** Accepts decisions of a kind. An account can have `most` rows of it: further ones are refused, or replace the oldest. */
  accept<T>(
    kind: Kind<T>,
    most: number,
    beforeStoring: BeforeStoring<T>,
    { oldestGoes = false, largest = usualSize } = {},
  ) {
    const { rows } = this.node
    this.#handlers.set(kind.number, ({ id, value: bytes }, who, idsByKind) => {
      const { accountId } = who
      demand(id.length + (bytes?.length ?? 0) <= largest, 'too large')
      const value = bytes && decode(kind.codec, bytes)
      const isNew = value !== undefined && !rows.read(accountId, kind, id)
      const ids = isNew ? this.#idsOf(kind, who, idsByKind) : idsByKind.get(kind.number)
      const isFull = isNew && ids !== undefined && ids.size >= most
      const [oldest] = isFull ? ids : []
      demand(!isFull || oldestGoes, 'too large')
      beforeStoring(id, value, who)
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

  #idsOf(kind: Kind<unknown>, { accountId }: SignedIn, idsByKind: IdsByKind) {
    const ids = idsByKind.get(kind.number) ?? new Set(this.node.rows.stored(accountId, kind).map(({ id }) => id))
    idsByKind.set(kind.number, ids)
    return ids
  }

  #tryToStore(decision: Decision, who: SignedIn, idsByKind: IdsByKind) {
    try {
      const handle = this.#handlers.get(decision.kind)
      handle?.(decision, who, idsByKind)
      return handle !== undefined
    } catch (error) {
      // a RangeError: the value can't be decoded
      if (error instanceof CoreError || error instanceof RangeError) return false
      throw error
    }
  }

  #storedInstead({ kind, id }: Decision, { accountId }: SignedIn): Decision {
    const rowKind = kindOf(kind)
    return { kind, id, value: (rowKind && this.node.rows.find(accountId, rowKind, id)?.value) ?? undefined }
  }
}
