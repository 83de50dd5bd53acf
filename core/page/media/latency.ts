/** Measures again and again how long a packet takes to the node and back. The figures are for the last minute. */
const everyMs = 2000
const lostAfterMs = 2000
const countedMs = 60_000

interface Answered {
  readonly at: number
  /** Undefined if the answer didn't come in time. */
  readonly ms: number | undefined
}

export class Latency {
  #answered: readonly Answered[] = []
  readonly #timer: ReturnType<typeof setInterval>

  constructor(
    /** Undefined while there is no connection. */
    private readonly echo: () => Promise<void> | undefined,
  ) {
    this.#timer = setInterval(() => void this.#measure(), everyMs)
  }

  get figures() {
    const times = this.#answered.flatMap(({ ms }) => (ms === undefined ? [] : [ms]))
    const count = this.#answered.length
    return {
      latestMs: times.at(-1),
      averageMs: times.length > 0 ? times.reduce((sum, ms) => sum + ms, 0) / times.length : undefined,
      lossPercent: count > 0 ? (100 * (count - times.length)) / count : 0,
    }
  }

  stop() {
    clearInterval(this.#timer)
  }

  async #measure() {
    const start = performance.now()
    const echo = this.echo()
    if (!echo) return
    const tooLate = new Promise<'lost'>((resolve) => setTimeout(resolve, lostAfterMs, 'lost'))
    const result = await Promise.race([echo, tooLate])
    const now = performance.now()
    const ms = result === 'lost' ? undefined : now - start
    this.#answered = [...this.#answered.filter(({ at }) => now - at < countedMs), { at: now, ms }]
  }
}
