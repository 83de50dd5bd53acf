/**
 * Everything that nodes store and pages copy is a row: a value of some kind, in a scope. An account that may read a scope may
 * read all of it. A node numbers its changes in one sequence. Each row has the number of the change that created it, its birth,
 * and that of its latest change.
 */
import { decode, type Lasting } from '../../src/core_bridge/wire'
import type { Community } from './community'

/**
 * In which sort of scope the rows of a kind are. `history` is what people write in a channel: pages copy it from a certain
 * birth on, and everything else in full. `office` and `node` are read by the node alone; an office belongs to an account or a
 * community.
 */
type Sort = 'account' | 'community' | 'channel' | 'history' | 'office' | 'node'

/** By the number alone, so that pages and nodes can also tell it of kinds that only a newer version has. */
export const isHistory = (number: number) => number >= 60 && number <= 79

/** How pages and nodes treat the rows of a kind. */
interface Consequences<T> {
  /** Whether a change of the row may let other members than before read its channel, or any channel of its community. */
  decidesWhoReads?(former: T | undefined, present: T | undefined): boolean
  /** A change affects what the application shows everywhere, not in one community alone. */
  readonly concernsAll?: boolean
  /** The community that such a row is about, for example a read mark. The row moves to another node with it. */
  communityOf?(id: string, value: T): string
  /** The rows aren't copied when their community moves to another node. */
  readonly staysBehind?: boolean
  /** The account's devices decide these rows. If the node was restored from a backup, they send them once more. */
  readonly isDecided?: boolean
  /**
   * What remains of a value that contains change numbers if the node was restored from a backup: there, numbers after
   * `sharedUpTo` mean other changes than in the page's copy.
   */
  sharedPart?(value: T, sharedUpTo: number): T
  /**
   * When the account has decided a value, by the node's clock; 0 if it doesn't tell. Its devices may send their decisions in any
   * order: one may have been offline for weeks, or the node was restored from a backup.
   */
  decidedAt?(value: T): number
  /** Whether a page accepts the row from a node, which may be altered. `community` is what the page knows of it so far. */
  isGenuine?(id: string, value: T | undefined, community: Community | undefined): boolean | Promise<boolean>
}

export interface Kind<T> extends Consequences<T> {
  readonly number: number
  readonly sort: Sort
  readonly codec: Lasting<T>
}

const kinds = new Map<number, Kind<unknown>>()

/** Declares a kind of rows, for pages and nodes. A number must never be given to another kind, since old rows keep theirs. */
export const kind = <T>(number: number, sort: Sort, codec: Lasting<T>, consequences: Consequences<T> = {}): Kind<T> => {
  const fits = number > 0 && number < 256 && isHistory(number) === (sort === 'history')
  if (!fits) throw new Error(`${number} is no number for a kind of the sort "${sort}"`)
  if (kinds.has(number)) throw new Error(`kind ${number} is declared twice`)
  const declared = { number, sort, codec, ...consequences }
  kinds.set(number, declared as Kind<unknown>)
  return declared
}

/** Undefined for a kind that only a newer version knows. */
export const kindOf = (number: number) => kinds.get(number)

export const decidedKinds = () => [...kinds.values()].filter(({ isDecided }) => isDecided)

/** When the account has decided the value of a row; 0 if that isn't known. */
export const decidedAt = ({ kind, value }: { readonly kind: number; readonly value?: Uint8Array | undefined }) => {
  const declared = kinds.get(kind)
  return value ? (declared?.decidedAt?.(decode(declared.codec, value)) ?? 0) : 0
}

/** Throws if a value can't be decoded as its kind. */
export const checkRow = (number: number, value: Uint8Array | undefined) => {
  const declared = kinds.get(number)
  if (declared && value) decode(declared.codec, value)
}

const read = <T>({ codec }: Kind<T>, value: Uint8Array | undefined) => value && decode(codec, value)

/** Whether a changed row opened or closed scopes for members. */
export const decidesWhoReads = (number: number, former: Uint8Array | undefined, present: Uint8Array | undefined) => {
  const declared = kinds.get(number)
  return declared?.decidesWhoReads?.(read(declared, former), read(declared, present)) ?? false
}

export const channelScope = (communityId: string, channelId: string) => `${communityId}/${channelId}`

/** Rows that only the node reads: about a community, such as its bans, about an account, or about the node itself. */
export const officeScope = (about: string) => `office/${about}`

/** The keys of a member who hasn't followed the community to this node yet. */
export const waitingScope = (communityId: string, accountId: string) => officeScope(`${communityId}/${accountId}`)

/**
 * The id of the community that a scope belongs to: the scope may be the community itself, a channel, its office or a
 * `waitingScope`.
 */
export const communityOf = (scope: string) => parseScope(scope.replace(officeScope(''), '')).communityId

/** Where communities have moved from this node. The odd name stays, because nodes have it stored. */
export const movesScope = officeScope('follows')
/** What the node remembers of handovers of communities. */
export const handoversScope = officeScope('handovers')

/** All invite links of a node. */
export const linksScope = 'links'

/** The community and the channel of a scope; a scope without a channel is the community's own, or an account's. */
export const parseScope = (scope: string) => {
  const [communityId = '', channelId] = scope.split('/')
  return { communityId, channelId }
}

/** Rows in memory, by kind and id. */
export class RowSet {
  readonly #kinds = new Map<number, Map<string, unknown>>()

  /** Applies an encoded row. Ignores history, and kinds that only a newer version knows. */
  apply(number: number, id: string, value: Uint8Array | undefined) {
    const declared = kinds.get(number)
    if (declared && !isHistory(number)) this.put(declared, id, value && decode(declared.codec, value))
  }

  /** The type is right, because values get in only by `apply` and `put`, each with the type of its kind. */
  all<T>({ number }: Kind<T>): ReadonlyMap<string, T> {
    return (this.#kinds.get(number) ?? nothing) as ReadonlyMap<string, T>
  }

  get<T>(kind: Kind<T>, id: string): T | undefined {
    return this.all(kind).get(id)
  }

  clear(...except: readonly Kind<unknown>[]) {
    for (const [number, rows] of this.#kinds) if (!except.some((kind) => kind.number === number)) rows.clear()
  }

  put<T>({ number }: Kind<T>, id: string, value: T | undefined) {
    let rows = this.#kinds.get(number)
    if (!rows) {
      rows = new Map()
      this.#kinds.set(number, rows)
    }
    if (value === undefined) rows.delete(id)
    else rows.set(id, value)
  }
}

const nothing: ReadonlyMap<string, never> = new Map<string, never>()
