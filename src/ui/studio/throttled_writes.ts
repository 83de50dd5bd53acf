/**
 * Sends changes to the core, one after the other. While the person drags something, most values are left out, but the last one
 * is always sent.
 */

/** The shortest time between two values that are sent while the person drags. */
const betweenDragSendsMs = 80

export class ThrottledWrites<Change, Accepted> {
  #latest: Promise<unknown> = Promise.resolve()
  #underWay = 0
  #dragSentAt = Number.NEGATIVE_INFINITY

  constructor(private readonly write: (change: Change) => Promise<Accepted>) {}

  /**
   * For values that will soon be replaced, since the person is still dragging. They may be left out, and errors are ignored.
   */
  sendIfIdle(change: Change) {
    const now = performance.now()
    if (this.#underWay > 0 || now - this.#dragSentAt < betweenDragSendsMs) return
    this.#dragSentAt = now
    this.send(change).catch(() => {})
  }

  /** Waits for earlier changes first. Returns the value that the core has accepted. */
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
