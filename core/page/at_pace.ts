/** Does what others ask for at once, but only once in a while, however often they ask: what this device may send is scarce. */
import type { Owner } from '../../src/platform/owner'

export class AtPace {
  /** What was just done, and whether it was asked for again since. */
  readonly #done = new Map<string, boolean>()

  constructor(
    private readonly owner: Owner,
    private readonly everyMs: number,
    private readonly act: (what: string) => void,
  ) {}

  ask(what: string) {
    if (this.#done.has(what)) {
      this.#done.set(what, true)
      return
    }
    this.#done.set(what, false)
    this.act(what)
    this.owner.after(this.everyMs, () => {
      const isAskedAgain = this.#done.get(what)
      this.#done.delete(what)
      if (isAskedAgain) this.ask(what)
    })
  }
}
