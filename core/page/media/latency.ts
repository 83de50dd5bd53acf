/** How long something takes to the node and back, measured again and again; the last minute counts. */
const everyMs = 2000
const lostAfterMs = 2000
const countedMs = 60_000

interface Answered {
  readonly at: number
  /** Nothing when it never came back. */
  readonly ms: number | undefined
}

export class Latency {
  #answered: readonly Answered[] = []
  readonly #timer: ReturnType<typeof setInterval>

  constructor(
    /** Nothing while there is no connection. */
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
