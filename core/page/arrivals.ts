/**
 * Messages that came since the application last asked for them, which it does for notifications. After an absence there may be
 * a hundred thousand: only the newest of each channel are kept, and those that mention or answer the person (`mentionsMe`).
 */
import type { ChannelCopy } from './channel_copy'
import type { Arrived } from './node_copy'
import type { Session } from './session'
import { mentionsMe } from './unread'

const mostOfChannel = 20
const mostCalls = 100
/** Thinning out takes time. So the list may always grow to this length, and beyond it to twice what was last left. */
const alwaysKept = 1000

export class Arrivals {
  #all: readonly Arrived[] = []
  /** How many were left when the list was last thinned out. */
  #keptCount = 0

  constructor(private readonly session: Session) {}

  get count() {
    return this.#all.length
  }

  add(arrived: readonly Arrived[]) {
    if (arrived.length > 0) this.#all = [...this.#all, ...arrived]
    if (this.#all.length > alwaysKept + 2 * this.#keptCount) this.#thin()
  }

  drain() {
    this.#thin()
    const all = this.#all
    this.#all = []
    this.#keptCount = 0
    return all
  }

  #thin() {
    const counts = new Map<ChannelCopy, { all: number; calls: number }>()
    const newestFirst = [...this.#all].reverse()
    const kept = newestFirst.filter(({ channel, said }) => {
      const count = counts.get(channel) ?? { all: 0, calls: 0 }
      counts.set(channel, count)
      return count.all++ < mostOfChannel || (mentionsMe(this.session, channel, said) && count.calls++ < mostCalls)
    })
    this.#all = kept.reverse()
    this.#keptCount = kept.length
  }
}
