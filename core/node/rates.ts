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

  #forgetOld(now: number) {
    if (this.#spent.size < 10_000) return
    for (const [what, { until }] of this.#spent) if (until <= now) this.#spent.delete(what)
  }
}

/** When people may write again where they may do so only once in a while. */
export class SlowMode {
  readonly #last = new Map<string, { readonly messageId: string; readonly until: number }>()

  /** Takes a person's turn for a message; answers how long they have to wait for it. One taken already stays theirs. */
  take(who: string, messageId: string, pauseMs: number) {
    const last = this.#last.get(who)
    const wait = (last?.until ?? 0) - Date.now()
    if (wait > 0 && last?.messageId !== messageId) return wait
    this.#last.set(who, { messageId, until: Date.now() + pauseMs })
    return 0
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
