/**
 * What a view asks the core for, such as a list, a log or the hits of a search: it waits, fails or answers. Of several
 * questions the last one counts, whichever answer comes first. `WhenFetched` draws it.
 */
import { observable, observableRef, runInAction } from 'mobx'
import { errorText } from '../l10n/errors'

export class Fetched<T> {
  /** The last answer; it stays while the same is asked anew. */
  @observableRef accessor value: T | undefined = undefined
  @observable accessor waiting = false
  @observable accessor error: string | undefined = undefined
  #asked = 0
  /** Older questions no longer count. */
  #since = 0

  /**
   * `ask` is given the last answer, for questions such as "what has changed?". `failed` words a failure; without it the
   * error speaks for itself.
   */
  constructor(
    private readonly ask: (known: T | undefined) => Promise<T>,
    private readonly failed = (error: string) => error,
  ) {}

  /** Asks for somebody who waits. Answers nothing when it fails or a later question has taken its place. */
  async load() {
    const asked = ++this.#asked
    this.#since = asked
    runInAction(() => {
      this.waiting = true
      this.error = undefined
    })
    try {
      return this.#take(asked, await this.ask(this.value))
    } catch (error) {
      if (asked >= this.#since) {
        runInAction(() => {
          this.waiting = false
          this.error = this.failed(errorText(error))
        })
      }
      return undefined
    }
  }

  /** Asks again because something may have changed. Without an answer what was known stays, and nobody is told. */
  async refresh() {
    const asked = ++this.#asked
    try {
      this.#take(asked, await this.ask(this.value))
    } catch {
      // whoever refreshes does it again before long
    }
  }

  #take(asked: number, value: T) {
    if (asked < this.#since) return undefined
    this.#since = asked
    runInAction(() => {
      this.waiting = false
      this.error = undefined
      this.value = value
    })
    return value
  }
}
