/**
 * Gives people's newer profiles back to a node that was restored from a backup. Thousands may have changed since. All pages that
 * know them do the same, each in a random order, so that they share the work and nobody uses up their number of changes.
 */
import type { Owner } from '../../src/platform/owner'
import type { KnownProfile } from '../model/profile'
import { bringProfile } from '../protocol/node_operations'
import type { NodeClient } from './node_client'

/** After this many profiles there is a pause before each. */
const broughtAtOnce = 50
const pauseMs = 1000

export class LostProfiles {
  readonly #waiting = new Map<KnownProfile, NodeClient>()
  #isBringing = false

  constructor(private readonly owner: Owner) {}

  bring(node: NodeClient, people: readonly KnownProfile[]) {
    for (const person of people) this.#waiting.set(person, node)
    if (!this.#isBringing) this.#bringAll()
  }

  async #bringAll() {
    this.#isBringing = true
    for (let brought = 0; this.#waiting.size > 0; brought++) {
      if (brought >= broughtAtOnce) await new Promise<void>((resolve) => this.owner.after(pauseMs, resolve))
      const [person, node] = [...this.#waiting][Math.floor(Math.random() * this.#waiting.size)] ?? []
      if (!person) break
      this.#waiting.delete(person)
      await node?.change(bringProfile, { person }).catch(() => {})
    }
    this.#isBringing = false
  }
}
