/** Which bots a community has and an account made, without a look at all those of the node. */
import { part } from '../../../src/platform/part'
import type { HomeNode } from '../../node/home_node'
import { type Bot, bot, botsScope } from './model'

class KnownBots {
  /** The ids of bots by that of their community, and by that of whoever holds them. */
  readonly #ids = new Map<string, Set<string>>()

  constructor(private readonly node: HomeNode) {
    for (const [id, known] of node.rows.list(botsScope, bot)) this.#note(id, known)
    node.onCommitted(bot, ({ id, value, former }) => {
      for (const owner of ownersOf(former)) if (!ownersOf(value).includes(owner)) this.#forget(id, owner)
    })
  }

  /** Some may be gone already, or have come to nothing. */
  idsOf(owner: string): Iterable<string> {
    return this.#ids.get(owner) ?? []
  }

  /** Those of a community, or those that an account holds. */
  of(owner: string) {
    return [...this.idsOf(owner)].flatMap((id) => {
      const known = this.node.rows.read(botsScope, bot, id)
      return known && ownersOf(known).includes(owner) ? [[id, known] as const] : []
    })
  }

  /** Within a change. */
  put(id: string, known: Bot) {
    this.node.rows.put(botsScope, bot, id, known)
    this.#note(id, known)
  }

  #note(id: string, known: Bot) {
    for (const owner of ownersOf(known)) this.#ids.set(owner, (this.#ids.get(owner) ?? new Set()).add(id))
  }

  #forget(id: string, owner: string) {
    const ids = this.#ids.get(owner)
    ids?.delete(id)
    if (ids?.size === 0) this.#ids.delete(owner)
  }
}

const ownersOf = (known: Bot | undefined) =>
  known ? [known.communityId, known.holderId].filter((owner) => owner !== '') : []

export const knownBots = part((node: HomeNode) => new KnownBots(node))
