/**
 * Data that a view asks the core for, such as a list, a log or the hits of a search, with its state: waiting, failed or
 * answered. If it is asked for several times, only the latest request counts, whichever answer comes first. `WhenFetched` draws
 * it.
 */
import { observable, observableRef, runInAction } from 'mobx'
import { errorText } from '../l10n/errors'

export class Fetched<T> {
  /** The last answer. It stays during the next request. */
  @observableRef accessor value: T | undefined = undefined
  @observable accessor waiting = false
  @observable accessor error: string | undefined = undefined
  #asked = 0
  /** The number of the newest request that has an answer, or that somebody waits for. Answers of older requests are ignored. */
  #since = 0

  /**
   * `ask` gets the last answer, for requests such as "what has changed since?". `failed` makes the text to show from an error;
   * without it the error itself is shown.
   */
  constructor(
    private readonly ask: (known: T | undefined) => Promise<T>,
    private readonly failed = (error: string) => error,
  ) {}

  /**
   * Fetches for a person who waits: `waiting` and `error` show the state. Resolves with undefined if it fails, or if a later
   * request has replaced this one.
   */
  async load() {
    const asked = ++this.#asked
    this.#since = asked
    runInAction(() => {
      this.waiting = true
      this.error = undefined
    })
    try {
      return this.#accept(asked, await this.ask(this.value))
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

  /** Fetches again because something may have changed. If that fails, the last answer stays, and no error is shown. */
  async refresh() {
    const asked = ++this.#asked
    try {
      this.#accept(asked, await this.ask(this.value))
    } catch {
      // callers refresh again soon
    }
  }

  #accept(asked: number, value: T) {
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
