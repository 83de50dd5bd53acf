/**
 * Limits how much an account may do in a certain time. If the computer's clock is put back, limits end early rather than late.
 */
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
  /** By account and action, such as "… asks". */
  readonly #spent = new Map<string, Spent>()
  /** If there are more entries than this, the old ones are removed. */
  #cleanAbove = 10_000

  constructor(private readonly limitsPace: boolean) {}

  /** Counts an action `count` times, and refuses it if that is more than allowed. */
  demand(what: string, most: number, perMs: number, refusal: Refusal, count = 1) {
    demand(this.count(what, perMs, count) <= most, refusal)
  }

  /** Counts without refusing. Returns the sum in the present period. */
  count(what: string, perMs: number, count: number) {
    if (!this.limitsPace) return 0
    const now = Date.now()
    const existing = this.#spent.get(what)
    const spent = existing && !isOver(existing, now) ? existing : { count: 0, since: now, until: now + perMs }
    if (spent !== existing) {
      this.#forgetOld(now)
      this.#spent.set(what, spent)
    }
    spent.count += count
    return spent.count
  }

  #forgetOld(now: number) {
    if (this.#spent.size < this.#cleanAbove) return
    for (const [what, spent] of this.#spent) if (isOver(spent, now)) this.#spent.delete(what)
    this.#cleanAbove = Math.max(10_000, this.#spent.size * 2)
  }
}

/** Enough to invite the people of two groups. */
const askedAMinute = 100

/** Limits invitations, because everybody in a community gets the profile of each person who is invited. */
export const limitInvitations = (rates: Rates, accountId: string, count = 1) =>
  rates.demand(
    `${accountId} asks people`,
    askedAMinute,
    minuteMs,
    'too many invites and friend requests; wait a minute',
    count,
  )

const storedADay = 1024 ** 3

/** Limits how many bytes of files an account makes the node store. */
export const limitStored = (rates: Rates, accountId: string, size: number) =>
  rates.demand(`${accountId} stores`, storedADay, dayMs, "you've uploaded too much today; try again later", size)

/** When people may write again in channels with slow mode. */
export class SlowMode {
  readonly #last = new Map<string, { readonly messageId: string; readonly at: number }>()

  /**
   * Returns how long somebody has to wait before sending a message; 0 if they can send it now, which counts as sent. The same
   * message may be sent again.
   */
  trySending(who: string, messageId: string, pauseMs: number) {
    const now = Date.now()
    const last = this.#last.get(who)
    const wait = last && last.at <= now ? last.at + pauseMs - now : 0
    if (wait > 0 && last?.messageId !== messageId) return wait
    this.#last.set(who, { messageId, at: now })
    return 0
  }
}
