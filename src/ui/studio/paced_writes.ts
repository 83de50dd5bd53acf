/**
 * Brings what a hand changes to the core, one after the other. On the way most of it is left out; where the hand lets go it
 * always arrives.
 */
const passEvery = 80

export class PacedWrites<Change, Accepted> {
  #latest: Promise<unknown> = Promise.resolve()
  #underWay = 0
  #passedAt = Number.NEGATIVE_INFINITY

  constructor(private readonly write: (change: Change) => Promise<Accepted>) {}

  /** The hand is still moving: what fails or comes too early is made up for by what follows. */
  pass(change: Change) {
    const now = performance.now()
    if (this.#underWay > 0 || now - this.#passedAt < passEvery) return
    this.#passedAt = now
    this.send(change).catch(() => {})
  }

  /** Answers what the core has made of it. */
  async send(change: Change) {
    this.#underWay++
    const written = this.#latest.then(() => this.write(change))
    this.#latest = written.catch(() => {})
    try {
      return await written
    } finally {
      this.#underWay--
    }
  }
}
