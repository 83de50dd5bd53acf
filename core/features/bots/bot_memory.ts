/**
 * The values that a bot has set. Changes are made in memory; `save` writes them to the database before anybody sees their
 * effect.
 */
import type { HomeNode } from '../../node/home_node'
import type { Scope } from './language/blocks'
import type { BotValue } from './language/world'
import { botValue, memoryScope } from './model'

/**
 * The time at which timers were last checked is stored among the values, under this id. It begins with a blank, which no name in
 * rules contains.
 */
export const timersId = ' timers/'

const idOf = (scope: Scope, memberId: string, key: string) => `${key}/${scope === 'member' ? memberId : ''}`

export class BotMemory {
  readonly #scope: string
  readonly #values: Map<string, string>
  readonly #changed = new Set<string>()

  constructor(
    private readonly node: HomeNode,
    botId: string,
  ) {
    this.#scope = memoryScope(botId)
    this.#values = new Map(node.rows.list(this.#scope, botValue).map(([id, { value }]) => [id, value]))
  }

  get timersCheckedAt() {
    return Number(this.#values.get(timersId) ?? 0)
  }

  set timersCheckedAt(now: number) {
    this.#put(timersId, String(now))
  }

  value(scope: Scope, memberId: string, key: string): BotValue {
    return this.#values.get(idOf(scope, memberId, key)) ?? 0
  }

  set(scope: Scope, memberId: string, key: string, value: BotValue) {
    // the event isn't about a member, so there is nobody whose value could be set
    if (scope === 'member' && memberId === '') return
    this.#put(idOf(scope, memberId, key), String(value))
  }

  clear(key: string) {
    for (const id of this.#idsOf(key)) this.#put(id, '0')
  }

  /** The members whose value isn't 0. */
  holders(key: string) {
    const memberIds = this.#idsOf(key).map((id) => id.slice(key.length + 1))
    // the community's own value has none
    return memberIds.filter((memberId) => memberId !== '')
  }

  async save() {
    const changed = [...this.#changed]
    if (changed.length === 0) return
    this.#changed.clear()
    await this.node.changes.make(() => {
      for (const id of changed) {
        const value = this.#values.get(id)
        if (value === undefined) this.node.rows.drop(this.#scope, botValue, id)
        else this.node.rows.put(this.#scope, botValue, id, { value })
      }
    })
  }

  #idsOf(key: string) {
    return [...this.#values.keys()].filter((id) => id.startsWith(`${key}/`))
  }

  /** Values that were never set are 0, so 0 isn't stored. */
  #put(id: string, value: string) {
    if (value === '0') this.#values.delete(id)
    // a copy: a part of a message would keep the whole message in memory
    else this.#values.set(id, structuredClone(value))
    this.#changed.add(id)
  }
}
