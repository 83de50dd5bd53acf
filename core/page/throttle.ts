/**
 * Does what others ask for at once, but only once in a while, however often they ask: what this device may send is scarce. The
 * latest of what was asked for meanwhile is done after that.
 */
import type { Owner } from '../../src/platform/owner'

export class Throttle {
  /** What was just done, with what was asked for since. */
  readonly #done = new Map<string, (() => unknown) | undefined>()

  constructor(
    private readonly owner: Owner,
    private readonly everyMs: number,
  ) {}

  ask(what: string, act: () => unknown) {
    if (this.#done.has(what)) {
      this.#done.set(what, act)
      return
    }
    this.#done.set(what, undefined)
    act()
    this.owner.after(this.everyMs, () => {
      const next = this.#done.get(what)
      this.#done.delete(what)
      if (next) this.ask(what, next)
    })
  }
}
