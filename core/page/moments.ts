/**
 * Ties what others say to the moment in which they say it: a node can keep any of it, and pass it on again, or late. Every
 * page has a clock of its own that never shows the same time twice. Whoever hears one for the first time asks it something
 * that nobody could know before, and believes what it said shortly before its answer and what it says from then on.
 */
import { randomId } from '../model/ids'

/** When something was said, on the clock of the page that said it. */
export interface Moment {
  readonly page: string
  readonly at: number
}

interface Clock {
  readonly page: string
  /** How much later it is there. */
  readonly ahead: number
  /** What was believed last. */
  last: number
}

interface Said {
  readonly moment: Moment
  readonly act: () => void
}

interface Question {
  readonly id: string
  readonly at: number
  readonly waiting: Said[]
}

/** Longer than anything is on its way, on lines that still carry a call. */
const lateMs = 20_000
const patienceMs = 10_000
const mostWaiting = 100

export class Moments {
  readonly #page = randomId()
  #last = 0
  readonly #clocks = new Map<string, Clock>()
  readonly #questions = new Map<string, Question>()

  /** For what this page says next. */
  next(): Moment {
    this.#last = Math.max(this.#last + 1, Date.now())
    return { page: this.#page, at: this.#last }
  }

  /** Acts on what somebody says now, and drops what they said before. Answers a question if they have to answer that first. */
  hear(who: string, moment: Moment, act: () => void): string | undefined {
    const { page, last = 0 } = this.#clocks.get(who) ?? {}
    if (page === moment.page && moment.at <= last) return undefined
    if (this.#isNow(who, moment)) {
      act()
      return undefined
    }
    const known = this.#questions.get(who)
    const isOpen = known !== undefined && Date.now() - known.at < patienceMs
    const question = isOpen ? known : { id: randomId(), at: Date.now(), waiting: [] }
    this.#questions.set(who, question)
    if (question.waiting.length < mostWaiting) question.waiting.push({ moment, act })
    return question.id
  }

  answered(who: string, id: string, { page, at }: Moment) {
    const question = this.#questions.get(who)
    if (question?.id !== id || Date.now() - question.at > patienceMs) return
    this.#questions.delete(who)
    const before = this.#clocks.get(who)
    this.#clocks.set(who, { page, ahead: at - question.at, last: before?.page === page ? before.last : 0 })
    for (const { moment, act } of question.waiting) if (this.#isNow(who, moment)) act()
  }

  /** Nobody's computer goes by the right time, and some sleep: a clock that seems wrong is asked again. */
  #isNow(who: string, { page, at }: Moment) {
    const clock = this.#clocks.get(who)
    if (clock?.page !== page || at <= clock.last || Math.abs(Date.now() + clock.ahead - at) > lateMs) return false
    clock.last = at
    return true
  }
}
