/** What questions to the node, and when their answers come, tell of a line. */

/** Answers that are so much later than the quickest had to queue. */
const lateMs = 100
const allLateMs = 1500
const lossyForMs = 60_000

export class LineQuality {
  /** The questions without an answer. The number of each is the time at which it was asked. */
  #open: readonly number[] = []
  #answeredAt = performance.now()
  #quickestMs = Number.POSITIVE_INFINITY
  #lateSince: number | undefined
  #lossyUntil = 0

  /** Gives the next question its number. */
  ask() {
    const now = Math.round(performance.now())
    this.#open = [...this.#open, now]
    return now
  }

  answered(askedAt: number) {
    const now = performance.now()
    const tookMs = now - askedAt
    const hasMissed = this.#open.some((other) => other < askedAt)
    this.#open = this.#open.filter((other) => other > askedAt)
    this.#answeredAt = now
    this.#quickestMs = Math.min(this.#quickestMs, tookMs)
    if (tookMs > this.#quickestMs + lateMs) this.#lateSince ??= now
    else {
      this.#lateSince = undefined
      // what goes missing while others are quick was lost on the way, not for want of room
      if (hasMissed) this.#lossyUntil = now + lossyForMs
    }
  }

  get silentMs() {
    return performance.now() - this.#answeredAt
  }

  get isLossy() {
    return performance.now() < this.#lossyUntil
  }

  /** Answers come, but all are late. */
  get isNarrow() {
    return this.#lateSince !== undefined && this.#answeredAt - this.#lateSince > allLateMs
  }
}
