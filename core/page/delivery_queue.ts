/**
 * A queue of things that nodes still have to get from this device, for example because they are offline. It is stored, and each
 * entry stays until its node has it.
 */
import { ConnectionLost } from '../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import type { Lasting } from '../../src/core_bridge/wire'
import type { Session } from './session'
import { put, remove, under } from './store'

/** When a delivery is retried if the node can be reached, but has refused it for now. */
const retryMs = 5000
/** How often nodes are tried at which this page doesn't sign in: nothing tells when these are back. */
const pollMs = 60_000

/** Whether a retry may succeed. Other errors are ignored by `deliver` functions, so that the entry leaves the queue. */
export const isTemporary = (error: unknown) =>
  !(error instanceof CoreError) ||
  error instanceof ConnectionLost ||
  isRefusal(error, 'too many invites and friend requests; wait a minute')

interface ForNode {
  readonly address: string
}

export class DeliveryQueue<T extends ForNode> {
  readonly #delivering = new Set<string>()
  /** The keys of entries that were added since their delivery began: these are delivered once more. */
  readonly #renewed = new Set<string>()

  constructor(
    private readonly session: Session,
    private readonly folder: string,
    private readonly codec: Lasting<T>,
    private readonly nameOf: (entry: T) => string,
    /** Delivers one entry. If this fails, whatever the error, it is retried later. */
    private readonly deliver: (entry: T) => Promise<void>,
    /** Whether nodes at which the account has nothing may be tried again: they see each time that the page is there. */
    private readonly mayVisit = () => true,
  ) {
    const tryOthers = () => this.tryAgain(({ address }) => !session.nodes.has(address))
    session.onReturned(({ copy }) => this.#deliverTo(copy.address))
    session.onHomeReturned(tryOthers)
    session.every(pollMs, tryOthers)
  }

  /** Retries some entries at once, because their node may accept them by now. */
  async tryAgain(isMeant: (entry: T) => boolean) {
    if (!this.mayVisit()) return
    for (const { address } of (await this.#all()).filter(isMeant)) this.#deliverTo(address)
  }

  async add(...all: readonly T[]) {
    for (const entry of all) this.#renewed.add(this.#keyOf(entry))
    await this.session.store.write(all.map((entry) => put(this.#keyOf(entry), this.codec, entry)))
    const isKnownOffline = (address: string) => this.session.nodes.get(address)?.sync.hasReturned === false
    for (const { address } of all) if (!isKnownOffline(address)) this.#deliverTo(address)
  }

  async #deliverTo(address: string) {
    if (this.#delivering.has(address)) return
    this.#delivering.add(address)
    try {
      // read again after each delivery, since more may have been added
      const next = async () => (await this.#all()).find((entry) => entry.address === address)
      for (let entry = await next(); entry; entry = await next()) {
        const key = this.#keyOf(entry)
        this.#renewed.delete(key)
        await this.deliver(entry)
        if (!this.#renewed.has(key)) await this.session.store.write([remove(key)])
      }
    } catch {
      if (this.session.nodes.get(address)?.sync.hasReturned) this.session.after(retryMs, () => this.#deliverTo(address))
    } finally {
      this.#delivering.delete(address)
    }
  }

  async #all() {
    return (await this.session.store.range(under(this.folder), this.codec)).map(({ value }) => value)
  }

  #keyOf(entry: T) {
    return `${this.folder}${this.nameOf(entry)}`
  }
}
