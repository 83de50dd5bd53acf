/**
 * Ties what others say to the moment in which they say it: a node can keep any of it, and pass it on again, or late. Every
 * page has a clock of its own that never shows the same time twice. Whoever hears one for the first time asks its device
 * something that nobody could know before, and believes what it said shortly before its answer and what it says from then on.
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
}

interface Said {
  readonly scope: string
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
  /** Of devices, as are the questions. */
  readonly #clocks = new Map<string, Clock>()
  readonly #questions = new Map<string, Question>()
  /** What was believed last of each device, in each scope. */
  readonly #believed = new Map<string, Moment>()

  /** For what this page says next. */
  next(): Moment {
    this.#last = Math.max(this.#last + 1, Math.round(performance.now()))
    return { page: this.#page, at: this.#last }
  }

  /** Acts on what a device says now, and drops what it said before. Answers a question if it has to answer that first. */
  hear(device: string, said: Said): string | undefined {
    if (this.#isOld(device, said)) return undefined
    if (this.#isNow(device, said)) {
      this.#believe(device, said)
      return undefined
    }
    const known = this.#questions.get(device)
    const isOpen = known !== undefined && Date.now() - known.at < patienceMs
    const question = isOpen ? known : { id: randomId(), at: Date.now(), waiting: [] }
    this.#questions.set(device, question)
    if (question.waiting.length < mostWaiting) question.waiting.push(said)
    return question.id
  }

  answered(device: string, id: string, { page, at }: Moment) {
    const question = this.#questions.get(device)
    if (question?.id !== id || Date.now() - question.at > patienceMs) return
    this.#questions.delete(device)
    this.#clocks.set(device, { page, ahead: at - question.at })
    for (const said of question.waiting) {
      if (!this.#isOld(device, said) && this.#isNow(device, said)) this.#believe(device, said)
    }
  }

  #isOld(device: string, { scope, moment }: Said) {
    const last = this.#believed.get(`${device} ${scope}`)
    return last?.page === moment.page && moment.at <= last.at
  }

  /** Clocks are put right, and stand still while a computer sleeps: one that seems wrong is asked again. */
  #isNow(device: string, { moment: { page, at } }: Said) {
    const clock = this.#clocks.get(device)
    return clock?.page === page && Math.abs(Date.now() + clock.ahead - at) <= lateMs
  }

  #believe(device: string, { scope, moment, act }: Said) {
    this.#believed.set(`${device} ${scope}`, moment)
    act()
  }
}
