/** Finds out which pages have to hear of a change, and makes their feeds answer. Also passes on signals. */

import { decidesWhoReads, parseScope } from '../model/kind'
import { member, membership, sealedKey } from '../model/rows'
import type { Signal } from '../protocol/node_operations'
import type { Communities } from './communities'
import type { SignedIn } from './connection'
import type { GroupedKeys } from './grouped_keys'
import { PageFeed } from './page_feed'
import type { Rows, Written } from './rows'
import type { Share } from './shares'

/**
 * After this many milliseconds of answering, other requests are handled. To encode and send the answers takes as long again.
 */
const answeringMs = 5
/** After `signalLatest` has told a scope's pages something, the next time waits this long for each of them. */
const pauseForEachMs = 2

export class News {
  readonly #openFeeds = new Map<string, Set<PageFeed>>()
  /** Feeds with news that they haven't sent yet. */
  readonly #waitingForAnswer = new Set<PageFeed>()
  readonly #onOpened: ((feed: PageFeed, scope: string) => void)[] = []
  /** What `signalLatest` has just told, and whether that has changed since. */
  readonly #justTold = new Map<string, { hasChanged: boolean }>()

  constructor(
    private readonly rows: Rows,
    private readonly communities: Communities,
    private readonly groupedKeys: GroupedKeys,
    /** Called when a page opens a community or conversation. */
    private readonly openedCommunity: (feed: PageFeed, communityId: string) => void,
  ) {}

  openFeed(who: SignedIn, memory: Share) {
    const setOpen = (scope: string, open: boolean) => this.#setOpen(feed, scope, open)
    const feed: PageFeed = new PageFeed(who, memory, this.rows, this.communities, this.groupedKeys, setOpen)
    return feed
  }

  closeFeed(feed: PageFeed) {
    feed.memory.resize(0)
    for (const scope of feed.scopes) this.#setOpen(feed, scope, false)
  }

  /** Calls `act` whenever a page opens a scope, to send it what isn't stored, such as who is in a voice channel. */
  onOpened(act: (feed: PageFeed, scope: string) => void) {
    this.#onOpened.push(act)
  }

  /** The pages that have a scope open: an account's devices, a community's members, a channel's readers. */
  feedsOf(scope: string): ReadonlySet<PageFeed> {
    return this.#openFeeds.get(scope) ?? nobody
  }

  committed(written: readonly Written[]) {
    const concerned = new Set<PageFeed>()
    const tell = (scope: string, update: (feed: PageFeed) => void) => {
      // a copy, since a review opens and closes scopes
      for (const feed of [...this.feedsOf(scope)]) {
        update(feed)
        concerned.add(feed)
      }
    }
    // review each scope once per commit, however many of its rows have changed
    const toReview = new Set<string>()
    for (const { scope, kind, id, value, former } of written) {
      const { communityId } = parseScope(scope)
      tell(scope, (feed) => feed.changed(scope))
      if (decidesWhoReads(kind, former, value)) toReview.add(scope)
      // a member's row has the account's id, and a membership that of the community
      if (kind === member.number) tell(id, (feed) => feed.review(communityId))
      if (kind === membership.number) tell(scope, (feed) => feed.review(id))
      if (kind === sealedKey.number) tell(scope, (feed) => feed.takeKey(id))
    }
    for (const scope of toReview) {
      const { communityId } = parseScope(scope)
      if (scope === communityId) tell(communityId, (feed) => feed.review(communityId))
      else if (!toReview.has(communityId)) tell(communityId, (feed) => feed.reviewChannel(scope))
    }
    this.answerAll(concerned)
  }

  /** Makes feeds send their news. With many feeds there are breaks, so that other requests needn't wait. */
  answerAll(feeds: Iterable<PageFeed>) {
    const isAnswering = this.#waitingForAnswer.size > 0
    for (const feed of feeds) this.#waitingForAnswer.add(feed)
    if (!isAnswering) this.#answerSome()
  }

  #answerSome() {
    const until = performance.now() + answeringMs
    for (const feed of this.#waitingForAnswer) {
      this.#waitingForAnswer.delete(feed)
      feed.answerIfNews()
      if (performance.now() > until) break
    }
    if (this.#waitingForAnswer.size > 0) setImmediate(() => this.#answerSome())
  }

  /**
   * Passes a signal on to those who have its scope open, or to one account or device among them. Returns how many pages it has
   * reached, without those of invisible people who haven't shown the sender that they are there.
   */
  signal(signal: Signal, to = '') {
    let reached = 0
    for (const feed of this.feedsOf(signal.scope)) {
      const { accountId, deviceId } = feed.who
      const isReceiver = to === '' ? deviceId !== signal.device : to === accountId || to === deviceId
      if (!isReceiver || !feed.signal(signal)) continue
      feed.answerIfNews()
      if (accountId === signal.from || feed.visibility.isSeenBy(signal.device, signal.scope)) reached++
    }
    return reached
  }

  /**
   * Tells all who have a scope open something of which only the latest state counts, such as who is in a voice channel. Somebody
   * may change it again and again, and there may be thousands of pages. `latest` makes the signal when it is sent.
   */
  signalLatest(scope: string, number: number, latest: () => Signal) {
    const name = `${number} ${scope}`
    const told = this.#justTold.get(name)
    if (told) {
      told.hasChanged = true
      return
    }
    const justTold = { hasChanged: false }
    this.#justTold.set(name, justTold)
    this.signal(latest())
    setTimeout(() => {
      this.#justTold.delete(name)
      if (justTold.hasChanged) this.signalLatest(scope, number, latest)
    }, this.feedsOf(scope).size * pauseForEachMs).unref()
  }

  #setOpen(feed: PageFeed, scope: string, open: boolean) {
    const feeds = this.#openFeeds.get(scope)
    if (open) {
      if (feeds) feeds.add(feed)
      else this.#openFeeds.set(scope, new Set([feed]))
      if (scope !== feed.who.accountId && !scope.includes('/')) this.openedCommunity(feed, scope)
      for (const act of this.#onOpened) act(feed, scope)
    } else {
      feeds?.delete(feed)
      if (feeds?.size === 0) this.#openFeeds.delete(scope)
    }
  }
}

const nobody: ReadonlySet<PageFeed> = new Set()
