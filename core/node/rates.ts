/** How much one account may do in a while, and how often. Nobody waits longer because the computer's clock was put back. */
import type { Refusal } from '../../src/core_bridge/native_core'
import { dayMs, minuteMs } from '../model/times'
import { demand } from './rules'

interface Spent {
  count: number
  readonly since: number
  readonly until: number
}

const isOver = ({ since, until }: Spent, now: number) => now < since || now >= until

export class Rates {
  /** What accounts did, as "account what". */
  readonly #spent = new Map<string, Spent>()
  /** With so many entries it looks for old ones. */
  #many = 10_000

  constructor(private readonly areLimited: boolean) {}

  /** Counts something once more, or so many times, and refuses it when that is more than allowed. */
  demand(what: string, most: number, perMs: number, refusal: Refusal, count = 1) {
    demand(this.count(what, perMs, count) <= most, refusal)
  }

  /** Only counts it, and answers how much it is by now. */
  count(what: string, perMs: number, count: number) {
    if (!this.areLimited) return 0
    const now = Date.now()
    const known = this.#spent.get(what)
    const spent = known && !isOver(known, now) ? known : { count: 0, since: now, until: now + perMs }
    if (spent !== known) {
      this.#forgetOld(now)
      this.#spent.set(what, spent)
    }
    spent.count += count
    return spent.count
  }

  #forgetOld(now: number) {
    if (this.#spent.size < this.#many) return
    for (const [what, spent] of this.#spent) if (isOver(spent, now)) this.#spent.delete(what)
    this.#many = Math.max(10_000, this.#spent.size * 2)
  }
}

/** Two groups' worth. */
const askedAMinute = 100

/** Everybody who is there gets the profile of each person who is asked to come. */
export const countAsked = (rates: Rates, accountId: string, count = 1) =>
  rates.demand(
    `${accountId} asks people`,
    askedAMinute,
    minuteMs,
    'too many invites and friend requests; wait a minute',
    count,
  )

const storedADay = 1024 ** 3

/** Files that come to the node by somebody's doing, in bytes. */
export const countStored = (rates: Rates, accountId: string, size: number) =>
  rates.demand(`${accountId} stores`, storedADay, dayMs, "you've uploaded too much today; try again later", size)

/** When people may write again where they may do so only once in a while. */
export class SlowMode {
  readonly #last = new Map<string, { readonly messageId: string; readonly at: number }>()

  /** Takes a person's turn for a message; answers how long they have to wait for it. One taken already stays theirs. */
  take(who: string, messageId: string, pauseMs: number) {
    const now = Date.now()
    const last = this.#last.get(who)
    const wait = last && last.at <= now ? last.at + pauseMs - now : 0
    if (wait > 0 && last?.messageId !== messageId) return wait
    this.#last.set(who, { messageId, at: now })
    return 0
  }
}
