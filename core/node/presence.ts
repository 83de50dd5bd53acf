/** Who is there, told to everybody who shares a community or conversation with them. Only the chosen status is kept. */
import * as core from '../../src/core_bridge/core'
import { chosenStatus, membership } from '../model/rows'
import type { ShownStatus } from '../protocol/node_operations'
import type { HomeNode } from './home_node'
import type { PageFeed } from './page_feed'

export class Presence {
  /** Devices whose person does something else. */
  readonly #idle = new Set<string>()

  constructor(private readonly node: HomeNode) {
    node.change(core.setStatus, ({ status }, { accountId }) => {
      node.rows.put(accountId, chosenStatus, '', { status })
      setImmediate(() => this.#tell(accountId))
    })

    node.read(core.setIdle, ({ idle }, { accountId, deviceId }) => {
      if (idle) this.#idle.add(deviceId)
      else this.#idle.delete(deviceId)
      this.#tell(accountId)
    })
  }

  /** A page came: its person's devices learn what others see of them. */
  came({ who }: PageFeed) {
    this.#tellOwn(who.accountId)
  }

  /** A page opened a community: it learns who is there, and they learn of its person. */
  met(feed: PageFeed, communityId: string) {
    const { accountId } = feed.who
    const own = this.#shown(accountId)
    const others = this.node.news.followers(communityId)
    for (const other of others) {
      feed.status(other.who.accountId, this.#shown(other.who.accountId))
      other.status(accountId, own)
    }
    feed.status(accountId, this.#status(accountId))
    // not in the midst of a change that is being told
    setImmediate(() => {
      for (const other of others) other.tell()
    })
  }

  left({ who }: PageFeed) {
    this.#idle.delete(who.deviceId)
    this.#tell(who.accountId)
  }

  #status(accountId: string): ShownStatus {
    const devices = [...this.node.news.followers(accountId)].map(({ who }) => who.deviceId)
    if (devices.length === 0) return ''
    const chosen = this.node.rows.read(accountId, chosenStatus, '')?.status ?? 'online'
    return chosen === 'online' && devices.every((device) => this.#idle.has(device)) ? 'idle' : chosen
  }

  #shown(accountId: string): ShownStatus {
    const status = this.#status(accountId)
    return status === 'invisible' ? '' : status
  }

  #tell(accountId: string) {
    const { news, rows } = this.node
    const shown = this.#shown(accountId)
    const others = new Set(rows.stored(accountId, membership).flatMap(({ id }) => [...news.followers(id)]))
    for (const other of others) {
      if (other.who.accountId !== accountId) other.status(accountId, shown)
      other.tell()
    }
    this.#tellOwn(accountId)
  }

  #tellOwn(accountId: string) {
    const status = this.#status(accountId)
    for (const own of this.node.news.followers(accountId)) {
      own.status(accountId, status)
      own.tell()
    }
  }
}
