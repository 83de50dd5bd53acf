/**
 * Makes sure that a signal counts only at the moment at which it is sent: a node could store signals, and pass them on again or
 * late.
 *
 * Every page stamps its signals with a clock that never shows the same time twice. When a device gets a signal from a page
 * whose clock it doesn't know, it asks the sender a random question. The answer tells how that clock differs from its own. From
 * then on the device accepts only signals that are new and were sent a short time ago, and the ones that waited for the answer
 * are checked in the same way.
 */
import { randomId } from '../model/ids'

/** When a signal was sent, by the clock of the page that sent it. */
export interface Moment {
  /** The page's random id, another one after each start. */
  readonly page: string
  readonly at: number
}

interface Clock {
  readonly page: string
  /** The page's clock minus this device's clock, in milliseconds. */
  readonly ahead: number
}

interface Received {
  readonly scope: string
  readonly moment: Moment
  readonly act: () => void
}

interface Question {
  readonly id: string
  readonly at: number
  readonly waiting: Received[]
  /** How often it was to be sent: it or its answer may get lost. */
  sent: number
}

/** By `performance.now()`, which nobody can put back. */
interface Pause {
  readonly until: number
  readonly ms: number
}

/** Signals that are older are dropped. On a line that still carries a call, none takes this long. */
const lateMs = 20_000
const timeoutMs = 10_000
const mostWaiting = 100
const mostSent = 5
/**
 * The least time between two questions to a device. It doubles with each: a changed page may claim to have just been opened with
 * every signal, and each page that hears it would ask, perhaps a thousand of them.
 */
const [firstPauseMs, longestPauseMs] = [1000, 64_000]
/** After this many times the last pause, it begins anew. */
const forgottenAfter = 10

export class Moments {
  readonly #page = randomId()
  #last = 0
  /** By device, like the questions. */
  readonly #clocks = new Map<string, Clock>()
  readonly #questions = new Map<string, Question>()
  readonly #pauses = new Map<string, Pause>()
  /** When the last accepted signal was sent, by device, page and scope. */
  readonly #accepted = new Map<string, number>()

  /** The moment for the next signal of this page. */
  next(): Moment {
    this.#last = Math.max(this.#last + 1, Math.round(performance.now()))
    return { page: this.#page, at: this.#last }
  }

  /**
   * Acts on a signal if it was sent just now, and drops it if it is old. If the sender's clock has to be compared first, the
   * signal waits, and the caller has to send the device a question with the returned id. If this page `mayAsk` nothing because
   * the person is invisible, it acts at once.
   */
  hear(device: string, received: Received, mayAsk: boolean): string | undefined {
    if (this.#isOld(device, received)) return undefined
    if (!mayAsk || this.#isNow(device, received)) {
      this.#accept(device, received)
      return undefined
    }
    const latest = this.#questions.get(device)
    const isOpen = latest !== undefined && Date.now() - latest.at < timeoutMs
    if (!isOpen && !this.#mayAskAgain(device)) return undefined
    const question = isOpen ? latest : { id: randomId(), at: Date.now(), waiting: [], sent: 0 }
    this.#questions.set(device, question)
    if (question.waiting.length < mostWaiting) question.waiting.push(received)
    return ++question.sent <= mostSent ? question.id : undefined
  }

  #mayAskAgain(device: string) {
    const now = performance.now()
    const { until, ms } = this.#pauses.get(device) ?? { until: Number.NEGATIVE_INFINITY, ms: 0 }
    if (now < until) return false
    const isForgotten = now > until + forgottenAfter * ms
    const next = isForgotten ? firstPauseMs : Math.min(2 * ms, longestPauseMs)
    this.#pauses.set(device, { until: now + next, ms: next })
    return true
  }

  answered(device: string, id: string, { page, at }: Moment) {
    const question = this.#questions.get(device)
    if (question?.id !== id || Date.now() - question.at > timeoutMs) return
    this.#questions.delete(device)
    this.#clocks.set(device, { page, ahead: at - question.at })
    for (const received of question.waiting) {
      if (!this.#isOld(device, received) && this.#isNow(device, received)) this.#accept(device, received)
    }
  }

  #isOld(device: string, { scope, moment }: Received) {
    return moment.at <= (this.#accepted.get(`${device} ${moment.page} ${scope}`) ?? Number.NEGATIVE_INFINITY)
  }

  /** Also false if a clock was corrected, or stood still while its computer slept: then the device is asked again. */
  #isNow(device: string, { moment: { page, at } }: Received) {
    const clock = this.#clocks.get(device)
    return clock?.page === page && Math.abs(Date.now() + clock.ahead - at) <= lateMs
  }

  #accept(device: string, { scope, moment, act }: Received) {
    this.#accepted.set(`${device} ${moment.page} ${scope}`, moment.at)
    act()
  }
}
