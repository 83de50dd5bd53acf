/**
 * Shares the node's time among all who need it. Requests from an address that has just used much of it wait in a line, and
 * those from the address that has used the least in the last minutes are answered first. All other requests are answered
 * immediately, unless the node is busy: then everybody waits in the line, since many addresses may belong to one person. If
 * nobody else asks, the line doesn't delay anybody noticeably.
 */
import { minuteMs } from '../model/times'
import type { Holder } from './shares'

/** An address that has just used less than this many milliseconds needn't wait, unless all together have used `busyMs`. */
const freeMs = 50
const busyMs = 700
/**
 * Used time counts half as much after each second when it is decided who has to wait, and after each minute for the order in the
 * line. With seconds there too, somebody with a hundred addresses would always have one that has just used nothing.
 */
const halvedMs = 1000
const halvedInOrderMs = minuteMs
/** How many milliseconds of waiting requests are answered, before the node reads what others have asked since. */
const atOnceMs = 10

class UsedTime {
  #justNow = 0
  #ms = 0
  #at = 0

  get justNow() {
    return this.#justNow * this.#left(halvedMs)
  }

  /** In the last minutes. */
  get ms() {
    return this.#ms * this.#left(halvedInOrderMs)
  }

  add(ms: number) {
    this.#justNow = this.justNow + ms
    this.#ms = this.ms + ms
    this.#at = performance.now()
  }

  #left(halved: number) {
    return 0.5 ** ((performance.now() - this.#at) / halved)
  }
}

type Line = Map<string, Set<() => void>>

export class Turns {
  /** By address, and also by address and account. */
  readonly #used = new Map<string, UsedTime>()
  readonly #byAll = new UsedTime()
  /** Waiting requests, by address and account. */
  readonly #lines = new Map<string, Line>()
  #isAnswering = false

  constructor() {
    setInterval(() => {
      for (const [name, used] of this.#used) if (used.ms < 1) this.#used.delete(name)
    }, minuteMs).unref()
  }

  /** Resolves when a request may be answered, or when nobody needs the answer any more; undefined if it needn't wait. */
  wait({ from, accountId = '' }: Holder, gone?: AbortSignal): Promise<void> | undefined {
    // if earlier requests of the account are waiting, this one waits too, so that they keep their order
    const isFree = this.#byAll.justNow < busyMs && this.#usedBy(from).justNow < freeMs
    if (isFree && !this.#lines.get(from)?.has(accountId)) return undefined
    if (!this.#isAnswering) this.#answerSoon()
    const line: Line = this.#lines.get(from) ?? new Map()
    this.#lines.set(from, line)
    return new Promise((go) => {
      const waiting = line.get(accountId) ?? new Set()
      line.set(accountId, waiting.add(go))
      // otherwise somebody could make the line endless by asking and disconnecting all the time
      gone?.addEventListener('abort', () => waiting.delete(go) && go())
    })
  }

  /**
   * Sorts requests: those from addresses that have used the least time come first. Requests from one address keep their order.
   */
  inOrder<T extends { readonly who: Holder | undefined }>(asked: readonly T[]): readonly T[] {
    const msByAddress = new Map<string, number>()
    const usedByAddress = ({ who }: T) => {
      if (!who) return 0
      const ms = msByAddress.get(who.from) ?? this.#usedBy(who.from).ms
      msByAddress.set(who.from, ms)
      return ms
    }
    return asked.toSorted((one, other) => usedByAddress(one) - usedByAddress(other))
  }

  /** Runs `work`, and counts the time for somebody. */
  spend<T>({ from, accountId = '' }: Holder, work: () => T): T {
    const began = performance.now()
    try {
      return work()
    } finally {
      const took = performance.now() - began
      for (const used of [this.#byAll, this.#usedBy(from), this.#usedBy(`${from} ${accountId}`)]) used.add(took)
    }
  }

  #usedBy(name: string) {
    const used = this.#used.get(name) ?? new UsedTime()
    this.#used.set(name, used)
    return used
  }

  /** After two rounds of the event loop the last requests are done, their changes included, and new ones were read. */
  #answerSoon() {
    this.#isAnswering = true
    setImmediate(() => setImmediate(() => this.#answerSome()))
  }

  async #answerSome() {
    for (const until = performance.now() + atOnceMs; performance.now() < until && this.#lines.size > 0; ) {
      const from = this.#leastUsed(this.#lines, '')
      const line: Line = this.#lines.get(from) ?? new Map()
      const accountId = this.#leastUsed(line, `${from} `)
      const waiting = line.get(accountId) ?? new Set()
      const [next] = waiting
      if (next) waiting.delete(next)
      if (waiting.size === 0) line.delete(accountId)
      if (line.size === 0) this.#lines.delete(from)
      next?.()
      // the request runs before the next tick, so the loop knows how long it took
      await new Promise<void>((resolve) => process.nextTick(resolve))
    }
    this.#isAnswering = false
    if (this.#lines.size > 0) this.#answerSoon()
  }

  #leastUsed(names: ReadonlyMap<string, unknown>, prefix: string) {
    let [least = ''] = names.keys()
    for (const name of names.keys()) {
      if (this.#usedBy(prefix + name).ms < this.#usedBy(prefix + least).ms) least = name
    }
    return least
  }
}
