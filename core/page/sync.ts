/** Keeps the copy of one node up to date: asks for news again and again, and connects again after a lost connection. */
import type { Link } from '../../src/core_bridge/link'
import type { Community } from '../model/community'
import { type Copied, flush, type News, news, type Wanted } from '../protocol/node_operations'
import type { Connections } from './connections'
import { giveKeys } from './giving_keys'
import type { NodeCopy } from './node_copy'

const firstRetryMs = 200
const longestRetryMs = 10_000

interface Listener {
  /**
   * Called with each connection, before the page asks for news. That question makes the account appear online, so whatever the
   * node has to know before, such as whether the person is idle, is sent here.
   */
  connected(): Promise<void>
  apply(news: News): Promise<void>
  /** The node was restored from a backup. The copy still has the rows from before. */
  restored?(): Promise<void>
  /** The node can't be reached any more. */
  lost(): void
  /** An attempt to connect has failed. */
  failed?(error: unknown): void
  /** The copy is complete again after a time without the node. */
  returned(): void
}

interface Waiting {
  /** Checked after each answer that the copy has applied. */
  readonly isOver: () => boolean
  readonly done: () => void
  readonly fail: (error: unknown) => void
}

export class Sync {
  /** How many answers of this connection the copy has applied. */
  #applied = 0
  #endedConnections = 0
  #complete = false
  #hasReturned = false
  #isApplying = false
  #waiting: Waiting[] = []
  #pause = firstRetryMs
  /** Disconnected by `rest`, until somebody needs the node again. */
  isResting = false
  /** The call of `caughtUp` that is about to be made for all who have called `caughtUpTogether`. */
  #together: Promise<void> | undefined
  /** Ends the pause before the next attempt. */
  #wake = () => {}
  /** Resolves when the connection is lost and everything that came on it is applied. */
  #connectionEnd: Promise<void> = Promise.resolve()

  constructor(
    private readonly copy: NodeCopy,
    private readonly connections: Connections,
    private readonly listener: Listener,
  ) {}

  async run() {
    while (!this.connections.ended) {
      this.#connectionEnd = this.connections
        .to(this.copy.address)
        .then((link) => this.#askForNews(link))
        .catch((error) => {
          if (this.#complete && !this.connections.ended && !this.isResting) this.listener.lost()
          this.#complete = false
          this.#hasReturned = false
          this.#applied = 0
          this.#endedConnections++
          for (const { fail } of this.#waiting.splice(0)) fail(error)
          this.listener.failed?.(error)
        })
      await this.#connectionEnd
      await new Promise<void>((resolve) => {
        this.#wake = resolve
        this.connections.after(this.#pause, () => this.isResting || resolve())
      })
      this.#pause = Math.min(this.#pause * 2, longestRetryMs)
    }
  }

  /** The node can be reached, and the copy was complete after the last answer. */
  get isCurrent() {
    return this.#complete
  }

  /** The same, and no answer is being applied: in between, a community may be there without its channels. */
  get isWhole() {
    return this.#complete && !this.#isApplying
  }

  /** The copy was complete since the page has connected: it has what other devices did before. */
  get hasReturned() {
    return this.#hasReturned
  }

  /** The copy is still catching up, for example after a long absence. */
  get isBehind() {
    return this.#applied > 0 && !this.#complete
  }

  /** Disconnects until the copy is needed again: the window is hidden, and the person doesn't want to stay connected then. */
  async rest() {
    this.isResting = true
    await this.connections.disconnect(this.copy.address)
  }

  /** Connects at once, if there is no connection. */
  #resume() {
    if (this.isResting) {
      this.isResting = false
      // what the node said before the rest may have changed, such as who is online
      this.listener.lost()
    }
    this.#wake()
  }

  /** Fetches everything again, like a page that has no copy yet. */
  async resync() {
    this.copy.resync()
    await this.reconnect()
  }

  /** Connects again, since a new connection also brings scopes that the copy lacks. Resolves when the copy is complete. */
  async reconnect() {
    await this.connections.disconnect(this.copy.address)
    await this.#connectionEnd
    await this.caughtUp()
  }

  /** Resolves when the copy has all changes up to now, and what is `wanted` besides. Fails if the node can't be reached. */
  async caughtUp(wanted: readonly Wanted[] = []) {
    this.#resume()
    const untilApplied = this.expectAnswer()
    await untilApplied(await this.connections.call(this.copy.address, flush, { wanted }))
  }

  /** The same for many at once: all who call this at the same moment share one question to the node. */
  caughtUpTogether() {
    this.#together ??= Promise.resolve().then(() => {
      this.#together = undefined
      return this.caughtUp()
    })
    return this.#together
  }

  /** Resolves when the copy has what is `wanted`, even if other news is still to come. */
  async fetch(wanted: readonly Wanted[]) {
    this.#resume()
    const untilApplied = this.expectAnswer('applied')
    await untilApplied(await this.connections.call(this.copy.address, flush, { wanted }))
  }

  /**
   * Call this before a request. The node's reply names one of its answers to the question for news: pass that number to the
   * result, which resolves when the copy has applied that answer, and by default also all news that the node still has.
   */
  expectAnswer(until: 'applied' | 'complete' = 'complete') {
    const endedBefore = this.#endedConnections
    return (answerNumber: number) =>
      this.#until(() => {
        // answers are counted on each connection: on a later one the number means nothing
        const isApplied = this.#applied >= answerNumber || this.#endedConnections > endedBefore
        return isApplied && (this.#complete || until === 'applied')
      })
  }

  /** Resolves when the copy has all members of a community. */
  allMembers(community: Community) {
    return this.#until(() => this.copy.hasAllMembers(community))
  }

  async #until(isOver: () => boolean) {
    if (isOver()) return
    if (this.isResting) this.#resume()
    await new Promise<void>((done, fail) => this.#waiting.push({ isOver, done, fail }))
  }

  async #askForNews(link: Link) {
    this.#applied = 0
    this.#complete = false
    await this.listener.connected()
    const ask = (start?: Copied) => this.connections.askOn(link, news, { start })
    let answer = await ask(this.copy.copied)
    if (answer.divergedAt !== undefined) {
      this.copy.resync(answer.divergedAt)
      await this.listener.restored?.()
      // the node leaves out rows for which the device has no key, and it may have lost keys that the device got since the
      // backup
      await giveKeys(this.copy, this.connections, this.copy.deviceKeys)
      answer = await ask(this.copy.copied)
    }
    for (;;) {
      // ask now, so that the node prepares the next answer while this one is applied
      const next = ask()
      next.catch(() => {})
      this.#isApplying = true
      await this.listener.apply(answer)
      this.#isApplying = false
      this.#applied++
      this.#pause = firstRetryMs
      this.#complete = answer.complete
      const finished = this.#waiting.filter(({ isOver }) => isOver())
      this.#waiting = this.#waiting.filter((one) => !finished.includes(one))
      for (const { done } of finished) done()
      if (answer.complete && !this.#hasReturned) {
        this.#hasReturned = true
        this.listener.returned()
      }
      answer = await next
    }
  }
}
