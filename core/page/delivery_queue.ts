/** What nodes that are away have still to get from this device. Each thing is kept until it is given. */
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import type { Lasting } from '../../src/core_bridge/wire'
import type { Session } from './session'
import { put, remove, under } from './store'

/** Where a node is there, but something else comes first. */
const retryMs = 5000
/** Nothing tells when a node is back that the account has no dealings with. */
const pollMs = 60_000

/** What failed so may work another time. */
export const isPassing = (error: unknown) =>
  !(error instanceof CoreError) ||
  error instanceof ConnectionLost ||
  isRefusal(error, 'too many invites and friend requests; wait a minute')

interface ForNode {
  /** The node's address. */
  readonly address: string
}

export class DeliveryQueue<T extends ForNode> {
  readonly #giving = new Set<string>()

  constructor(
    private readonly session: Session,
    private readonly folder: string,
    private readonly codec: Lasting<T>,
    private readonly nameOf: (owed: T) => string,
    /** Fails where it is to be tried again. */
    private readonly give: (owed: T) => Promise<void>,
  ) {
    session.onReturned(({ copy }) => this.#giveTo(copy.address))
    session.every(pollMs, () => this.tryAgain(({ address }) => !session.nodes.has(address)))
  }

  /** Tries at once what somebody may take by now, though no node has come back. */
  async tryAgain(isMeant: (owed: T) => boolean) {
    for (const { address } of (await this.#all()).filter(isMeant)) this.#giveTo(address)
  }

  async add(...all: readonly T[]) {
    await this.session.store.write(all.map((owed) => put(this.#keyOf(owed), this.codec, owed)))
    // a node may have come back a moment ago, and nothing is known of one that the account has no dealings with
    for (const { address } of all) if (this.session.nodes.get(address)?.sync.isCurrent ?? true) this.#giveTo(address)
  }

  async #giveTo(address: string) {
    if (this.#giving.has(address)) return
    this.#giving.add(address)
    try {
      for (const owed of await this.#all()) {
        if (owed.address !== address) continue
        await this.give(owed)
        await this.session.store.write([remove(this.#keyOf(owed))])
      }
    } catch {
      if (this.session.nodes.get(address)?.sync.isCurrent) this.session.after(retryMs, () => this.#giveTo(address))
    } finally {
      this.#giving.delete(address)
    }
  }

  async #all() {
    return (await this.session.store.range(under(this.folder), this.codec)).map(({ value }) => value)
  }

  #keyOf(owed: T) {
    return `${this.folder}${this.nameOf(owed)}`
  }
}
