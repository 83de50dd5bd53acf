/** Keeps the copy of one node up to date: asks for news again and again, and comes back by itself after a lost connection. */
import type { Link } from '../../src/core_bridge/link'
import type { Community } from '../model/community'
import { type Copied, flush, type News, news, type Wanted } from '../protocol/node_operations'
import type { Connections } from './connections'
import { giveKeys } from './giving_keys'
import type { NodeCopy } from './node_copy'

const firstRetryMs = 200
const longestRetryMs = 10_000

interface Listener {
  /** The node can be reached again. What it has to know comes first: with the question for news others see the person come. */
  arrives(): Promise<void>
  apply(news: News): Promise<void>
  /** The node came back from a backup. The copy still has what it knew before. */
  restored?(): Promise<void>
  /** The node can't be reached any more. */
  lost(): void
  /** The copy is up to date again after a time without the node. */
  returned(): void
}

interface Waiting {
  /** Asked after each answer that the copy has taken. */
  readonly isOver: () => boolean
  readonly done: () => void
  readonly fail: (error: unknown) => void
}

export class Sync {
  /** How many answers of this connection the copy has taken. */
  #taken = 0
  /** How many connections are over: on the next one answers are counted anew. */
  #lost = 0
  #complete = false
  #isTaking = false
  #waiting: Waiting[] = []
  #pause = firstRetryMs
  /** Ends the pause before the next attempt. */
  #wake = () => {}
  /** What this connection tells; over once all that it told is taken. */
  #following: Promise<void> = Promise.resolve()

  constructor(
    private readonly copy: NodeCopy,
    private readonly connections: Connections,
    private readonly listener: Listener,
  ) {}

  async run() {
    while (!this.connections.ended) {
      this.#following = this.connections
        .to(this.copy.address)
        .then((link) => this.#follow(link))
        .catch((error) => {
          if (this.#complete && !this.connections.ended) this.listener.lost()
          this.#complete = false
          this.#taken = 0
          this.#lost++
          for (const { fail } of this.#waiting.splice(0)) fail(error)
        })
      await this.#following
      await new Promise<void>((resolve) => {
        this.#wake = resolve
        this.connections.after(this.#pause, resolve)
      })
      this.#pause = Math.min(this.#pause * 2, longestRetryMs)
    }
  }

  /** The node can be reached and the copy had everything a moment ago. */
  get isCurrent() {
    return this.#complete
  }

  /** All that the node has told is there: a community may come before its channels. */
  get isWhole() {
    return this.#complete && !this.#isTaking
  }

  /** After a long absence the rest comes behind what somebody looks at. */
  get isBehind() {
    return this.#taken > 0 && !this.#complete
  }

  /** Has everything told again, as to a page that has nothing. */
  async resync() {
    this.copy.resync()
    await this.reconnect()
  }

  /** Has scopes told that the copy lacks, once all is taken that the old connection told. */
  async reconnect() {
    await this.connections.leave(this.copy.address)
    await this.#following
    await this.caughtUp()
  }

  /** Ends when the copy has everything up to now, what was wanted beyond it too; fails without the node. */
  async caughtUp(wanted: readonly Wanted[] = []) {
    this.#wake()
    const taken = this.expectAnswer()
    await taken(await this.connections.call(this.copy.address, flush, { wanted }))
  }

  /** Ends when the copy has what is wanted, however much else is still to come. */
  async fetch(wanted: readonly Wanted[]) {
    this.#wake()
    const taken = this.expectAnswer(false)
    await taken(await this.connections.call(this.copy.address, flush, { wanted }))
  }

  /**
   * Called before something is asked. With the number that the node then names, the result ends when the copy has taken that
   * answer; a whole one only when there is nothing more to come.
   */
  expectAnswer(whole = true) {
    const lost = this.#lost
    return (answer: number) =>
      this.#until(() => (this.#taken >= answer || this.#lost > lost) && (this.#complete || !whole))
  }

  /** Ends when everybody is known who is in a community. */
  allMembers(community: Community) {
    return this.#until(() => this.copy.hasAllMembers(community))
  }

  async #until(isOver: () => boolean) {
    if (!isOver()) await new Promise<void>((done, fail) => this.#waiting.push({ isOver, done, fail }))
  }

  async #follow(link: Link) {
    this.#taken = 0
    this.#complete = false
    await this.listener.arrives()
    const ask = (start?: Copied) => this.connections.askOn(link, news, { start })
    let answer = await ask(this.copy.copied)
    if (answer.divergedAt !== undefined) {
      this.copy.resync(answer.divergedAt)
      await this.listener.restored?.()
      // the node leaves out what it has no key for, and may have lost those that this device was given
      await giveKeys(this.copy, this.connections, this.copy.deviceKeys)
      answer = await ask(this.copy.copied)
    }
    for (let returned = false; ; ) {
      // the node gathers the next one meanwhile
      const next = ask()
      next.catch(() => {})
      this.#isTaking = true
      await this.listener.apply(answer)
      this.#isTaking = false
      this.#taken++
      this.#pause = firstRetryMs
      this.#complete = answer.complete
      const over = this.#waiting.filter(({ isOver }) => isOver())
      this.#waiting = this.#waiting.filter((one) => !over.includes(one))
      for (const { done } of over) done()
      if (answer.complete && !returned) {
        this.listener.returned()
        returned = true
      }
      answer = await next
    }
  }
}
