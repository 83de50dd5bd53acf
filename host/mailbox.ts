/**
 * What the host tells its page. The page asks for it again and again; whatever comes between two questions waits, and what
 * is too old by then is let go.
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

  /** Everything that waits, as soon as there is something; nothing once the page that asked has gone. */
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
