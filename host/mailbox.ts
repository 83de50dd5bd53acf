/**
 * A queue of messages from the host to its page, which asks for them again and again. If too many wait, the oldest are dropped.
 */
export class Mailbox<T> {
  readonly #waiting: T[] = []
  #wake = () => {}

  constructor(private readonly most: number) {}

  put(item: T) {
    this.#waiting.push(item)
    if (this.#waiting.length > this.most) this.#waiting.shift()
    this.#wake()
  }

  /** Resolves with all waiting messages as soon as there are some, and with none if the page that asked has closed. */
  async take(gone: AbortSignal): Promise<readonly T[]> {
    const wake = () => this.#wake()
    gone.addEventListener('abort', wake)
    while (this.#waiting.length === 0 && !gone.aborted) {
      await new Promise<void>((resolve) => {
        this.#wake = resolve
      })
    }
    gone.removeEventListener('abort', wake)
    return gone.aborted ? [] : this.#waiting.splice(0)
  }
}
