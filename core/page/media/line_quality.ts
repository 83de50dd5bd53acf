/** Judges a line to the node by its answers to small questions: whether it loses packets, and whether it is too narrow. */

/** Answers that take this much longer than the fastest one had to wait in a queue. */
const lateMs = 100
/** The line is too narrow if all answers have been late for this long. */
const narrowAfterMs = 1500
/** A line counts as losing packets for this long after each loss. */
const lossyForMs = 60_000

export class LineQuality {
  /** The questions without an answer. Each is numbered with the time at which it was asked. */
  #open: readonly number[] = []
  #answeredAt = performance.now()
  #quickestMs = Number.POSITIVE_INFINITY
  #lateSince: number | undefined
  #lossyUntil = 0

  /** Notes a new question and returns its number. */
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
      // an answer is missing while others are fast: the packet was lost, and not because the line is full
      if (hasMissed) this.#lossyUntil = now + lossyForMs
    }
  }

  get silentMs() {
    return performance.now() - this.#answeredAt
  }

  get isLossy() {
    return performance.now() < this.#lossyUntil
  }

  /** Answers come, but all have been late for a while. */
  get isNarrow() {
    return this.#lateSince !== undefined && this.#answeredAt - this.#lateSince > narrowAfterMs
  }
}
