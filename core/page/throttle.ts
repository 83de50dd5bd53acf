/**
 * Limits how often this device does what others ask for, since it may send only so much. A request is carried out at once if
 * there was none for a while. Of those that come soon after it, only the last is carried out, at the end of the interval.
 */
import type { Owner } from '../../src/platform/owner'

export class Throttle {
  /** What was done in the present interval, each with the last request since then. */
  readonly #done = new Map<string, (() => unknown) | undefined>()

  constructor(
    private readonly owner: Owner,
    private readonly everyMs: number,
  ) {}

  run(what: string, act: () => unknown) {
    if (this.#done.has(what)) {
      this.#done.set(what, act)
      return
    }
    this.#done.set(what, undefined)
    act()
    this.owner.after(this.everyMs, () => {
      const next = this.#done.get(what)
      this.#done.delete(what)
      if (next) this.run(what, next)
    })
  }
}
