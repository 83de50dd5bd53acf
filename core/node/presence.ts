/**
 * Who is online. It is sent to everybody who shares a community or conversation with them. Only the chosen status is stored.
 */
import * as core from '../../src/core_bridge/core'
import { chosenStatus, membership } from '../model/rows'
import type { ShownStatus } from '../protocol/node_operations'
import { anybody } from './guards'
import type { HomeNode } from './home_node'
import type { PageFeed } from './page_feed'
import { demand } from './rules'

/**
 * Statuses are sent together after this time. When the node has restarted, a thousand people come back at the same moment, and
 * each page should get a few messages rather than a thousand.
 */
const batchMs = 50
/**
 * The next round waits this long for each page that got a status. So most of the node's time is left to others, even if
 * somebody connects and disconnects all the time.
 */
const pauseForEachMs = 2
/**
 * It also waits this many times as long as the last round took, because finding the pages takes long for somebody in thousands
 * of communities.
 */
const pauseFactor = 10

const offline = ''

export class PresenceBroadcast {
  /** Devices whose person isn't using the application at the moment. */
  readonly #idle = new Set<string>()
  /** The statuses that others see. People who are offline or invisible aren't in here. */
  readonly #shown = new Map<string, ShownStatus>()
  /** Accounts whose status has changed since the last round. */
  #changed = new Set<string>()
  #feedsWithNews = new Set<PageFeed>()
  #isDue = false
  #pauseMs = batchMs

  constructor(private readonly node: HomeNode) {
    // each account has one such row, with an empty id
    node.decisions.accept(chosenStatus, 1, (id) => demand(id === '', 'bad id'))
    node.onCommitted(chosenStatus, ({ scope }) => this.#updateStatus(scope))

    node.answer(core.setIdle, anybody, ({ idle }, { accountId, deviceId }) => {
      if (idle) this.#idle.add(deviceId)
      else this.#idle.delete(deviceId)
      this.#updateStatus(accountId)
    })
  }

  connected({ who }: PageFeed) {
    this.#updateStatus(who.accountId)
  }

  /** A page has opened a community: it gets the statuses of those who are online there, and they get that of its person. */
  openedCommunity(feed: PageFeed, communityId: string) {
    const { accountId } = feed.who
    const own = this.#shown.get(accountId)
    for (const other of this.node.news.feedsOf(communityId)) {
      const status = this.#shown.get(other.who.accountId)
      if (status && other.who.accountId !== accountId) feed.addStatus(other.who.accountId, status)
      if (own && other.who.accountId !== accountId) this.#tell(other, accountId, own)
    }
    this.#feedsWithNews.add(feed)
    this.#schedule()
  }

  disconnected({ who }: PageFeed) {
    this.#idle.delete(who.deviceId)
    this.#updateStatus(who.accountId)
  }

  /** Updates an account's status. The person's own devices get it immediately, all others with the next round. */
  #updateStatus(accountId: string) {
    const status = this.#statusOf(accountId)
    for (const own of this.node.news.feedsOf(accountId)) {
      own.visibility.isInvisible = status === 'invisible'
      own.addStatus(accountId, status)
      own.answerIfNews()
    }
    const shown = status === 'invisible' ? offline : status
    if (shown === (this.#shown.get(accountId) ?? offline)) return
    if (shown === offline) this.#shown.delete(accountId)
    else this.#shown.set(accountId, shown)
    this.#changed.add(accountId)
    this.#schedule()
  }

  #statusOf(accountId: string): ShownStatus {
    const devices = [...this.node.news.feedsOf(accountId)].map(({ who }) => who.deviceId)
    if (devices.length === 0) return offline
    const chosen = this.node.rows.read(accountId, chosenStatus, '')?.status ?? 'online'
    return chosen === 'online' && devices.every((device) => this.#idle.has(device)) ? 'idle' : chosen
  }

  #tell(other: PageFeed, accountId: string, status: ShownStatus) {
    other.addStatus(accountId, status)
    this.#feedsWithNews.add(other)
  }

  #schedule() {
    if (this.#isDue) return
    this.#isDue = true
    setTimeout(() => this.#sendAll(), this.#pauseMs)
  }

  #sendAll() {
    const { news, rows } = this.node
    const changed = this.#changed
    const feedsWithNews = this.#feedsWithNews
    const from = performance.now()
    this.#isDue = false
    this.#changed = new Set()
    this.#feedsWithNews = new Set()
    for (const accountId of changed) {
      const status = this.#shown.get(accountId) ?? offline
      for (const { id } of rows.stored(accountId, membership)) {
        for (const other of news.feedsOf(id)) {
          if (other.who.accountId === accountId) continue
          other.addStatus(accountId, status)
          feedsWithNews.add(other)
        }
      }
    }
    news.answerAll(feedsWithNews)
    this.#pauseMs = Math.max(batchMs, feedsWithNews.size * pauseForEachMs, (performance.now() - from) * pauseFactor)
  }
}
