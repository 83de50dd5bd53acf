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
  /** How many requests there were. Each has its number. */
  #requests = 0
  /** The latest request that has an answer, or for which the person waits. Answers to older ones are ignored. */
  #oldestAccepted = 0

  /**
   * `ask` gets the last answer, for requests such as "what has changed since?". `failureText` makes the text to show from an
   * error; without it the error itself is shown.
   */
  constructor(
    private readonly ask: (last: T | undefined) => Promise<T>,
    private readonly failureText = (error: string) => error,
  ) {}

  /**
   * Fetches for a person who waits: `waiting` and `error` show the state. Resolves with undefined if it fails, or if a later
   * request has replaced this one.
   */
  async load() {
    const request = ++this.#requests
    this.#oldestAccepted = request
    runInAction(() => {
      this.waiting = true
      this.error = undefined
    })
    try {
      return this.#accept(request, await this.ask(this.value))
    } catch (error) {
      if (request >= this.#oldestAccepted) {
        runInAction(() => {
          this.waiting = false
          this.error = this.failureText(errorText(error))
        })
      }
      return undefined
    }
  }

  /** Fetches again because something may have changed. If that fails, the last answer stays, and no error is shown. */
  async refresh() {
    const request = ++this.#requests
    try {
      this.#accept(request, await this.ask(this.value))
    } catch {
      // callers refresh again soon
    }
  }

  #accept(request: number, value: T) {
    if (request < this.#oldestAccepted) return undefined
    this.#oldestAccepted = request
    runInAction(() => {
      this.waiting = false
      this.error = undefined
      this.value = value
    })
    return value
  }
}
