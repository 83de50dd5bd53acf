/**
 * Everything that home nodes keep and pages copy is a row of some kind, in a scope. Whoever may read a scope may read all of
 * it. All changes of a node are numbered in one sequence: a row knows the number at which it was born and that of its last
 * change.
 */
import { decode, type Lasting } from '../../src/core_bridge/wire'
import type { Community } from './community'

/**
 * Where rows of a kind lie. A channel's history is what people write there: copies hold it from a certain birth on, and
 * everything else whole. The node alone reads the office of an account or a community, and what it keeps for itself.
 */
type Sort = 'account' | 'community' | 'channel' | 'history' | 'office' | 'node'

/** The one thing that a half has to know of kinds which only a newer version has. */
export const isHistory = (number: number) => number >= 60 && number <= 79

/** What a change of a row means for everything else. */
interface Consequences<T> {
  /** Whether a change opens or closes scopes for members: that of the row's channel, or of the whole community. */
  decidesWhoReads?(former: T | undefined, present: T | undefined): boolean
  /** It changes what the application shows everywhere, not in one community alone. */
  readonly concernsAll?: boolean
  /** What an account decides about a community names it here, and goes along when that moves. */
  communityOf?(id: string, value: T): string
  /** The community's rows of this kind stay behind when it moves. */
  readonly staysBehind?: boolean
  /** The account's devices decide these rows, and know them better than a node that was restored from a backup. */
  readonly isDecided?: boolean
  /** What of such a value still holds at a node whose numbers mean the same only up to one. */
  sharedPart?(value: T, sharedUpTo: number): T
  /** What a page takes from a node, whoever runs it; `community` is what the page knows of it so far. */
  isGenuine?(id: string, value: T | undefined, community: Community | undefined): boolean | Promise<boolean>
}

export interface Kind<T> extends Consequences<T> {
  readonly number: number
  readonly sort: Sort
  readonly codec: Lasting<T>
}

const kinds = new Map<number, Kind<unknown>>()

/** Declares a kind of rows for both halves. Numbers are never given again: old rows keep theirs. */
export const kind = <T>(number: number, sort: Sort, codec: Lasting<T>, consequences: Consequences<T> = {}): Kind<T> => {
  const fits = number > 0 && number < 256 && isHistory(number) === (sort === 'history')
  if (!fits) throw new Error(`${number} is no number for a kind of the sort "${sort}"`)
  if (kinds.has(number)) throw new Error(`kind ${number} is declared twice`)
  const declared = { number, sort, codec, ...consequences }
  kinds.set(number, declared as Kind<unknown>)
  return declared
}

/** Nothing for a kind that only a newer version knows. */
export const kindOf = (number: number) => kinds.get(number)

export const decidedKinds = () => [...kinds.values()].filter(({ isDecided }) => isDecided)

/** Throws where a value isn't one of its kind. */
export const checkRow = (number: number, value: Uint8Array | undefined) => {
  const known = kinds.get(number)
  if (known && value) decode(known.codec, value)
}

const read = <T>({ codec }: Kind<T>, value: Uint8Array | undefined) => value && decode(codec, value)

/** Whether a changed row opened or closed scopes for members. */
export const decidesWhoReads = (number: number, former: Uint8Array | undefined, present: Uint8Array | undefined) => {
  const known = kinds.get(number)
  return known?.decidesWhoReads?.(read(known, former), read(known, present)) ?? false
}

export const channelScope = (communityId: string, channelId: string) => `${communityId}/${channelId}`

/** Rows of a community that only its node reads: bans, the log, present keys. */
export const officeScope = (communityId: string) => `office/${communityId}`

/** The keys of a member who hasn't come after the community yet. */
export const waitingScope = (communityId: string, accountId: string) => officeScope(`${communityId}/${accountId}`)

/** Whose a scope is: that of a community, of a channel, its office, or what waits there for a member. */
export const communityOf = (scope: string) => parseScope(scope.replace(officeScope(''), '')).communityId

/** Where communities have gone from a node. Nodes have it stored under this name. */
export const movesScope = officeScope('follows')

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

  /** Takes a row as it was kept or copied; one of a kind that a newer version knows is left alone. */
  apply(number: number, id: string, value: Uint8Array | undefined) {
    const known = kinds.get(number)
    if (known && !isHistory(number)) this.put(known, id, value && decode(known.codec, value))
  }

  /** Each kind's values have the type of its codec: `take` and `put` are the only ways in. */
  all<T>({ number }: Kind<T>): ReadonlyMap<string, T> {
    return (this.#kinds.get(number) ?? nothing) as ReadonlyMap<string, T>
  }

  get<T>(kind: Kind<T>, id: string): T | undefined {
    return this.all(kind).get(id)
  }

  clear(...except: readonly Kind<unknown>[]) {
    for (const [number, held] of this.#kinds) if (!except.some((kind) => kind.number === number)) held.clear()
  }

  put<T>({ number }: Kind<T>, id: string, value: T | undefined) {
    let held = this.#kinds.get(number)
    if (!held) {
      held = new Map()
      this.#kinds.set(number, held)
    }
    if (value === undefined) held.delete(id)
    else held.set(id, value)
  }
}

const nothing: ReadonlyMap<string, never> = new Map<string, never>()
