/** How much one account may do in a while. */
export class Rates {
  readonly #spent = new Map<string, { count: number; until: number }>()

  /** Counts one more; false when there were as many as allowed already. */
  allow(what: string, most: number, perMs: number) {
    const now = Date.now()
    const spent = this.#spent.get(what)
    if (!spent || spent.until <= now) {
      this.#forgetOld(now)
      this.#spent.set(what, { count: 1, until: now + perMs })
      return true
    }
    spent.count++
    return spent.count <= most
  }

  /** When something that may be done once in a while was last done is over; 0 when it may be done now. */
  waitMs(what: string) {
    return Math.max(0, (this.#spent.get(what)?.until ?? 0) - Date.now())
  }

  #forgetOld(now: number) {
    if (this.#spent.size < 10_000) return
    for (const [what, { until }] of this.#spent) if (until <= now) this.#spent.delete(what)
  }
}

/** A time in the form that the catalogue translates. */
export const durationText = (ms: number) => {
  const minutes = Math.max(1, Math.ceil(ms / 60_000))
  const [count, unit] =
    minutes < 60
      ? [minutes, 'minute']
      : minutes < 1440
        ? [Math.ceil(minutes / 60), 'hour']
        : [Math.ceil(minutes / 1440), 'day']
  return `${count} ${unit}${count === 1 ? '' : 's'}`
}
