/** Lets the device of somebody who has signed in open one more socket soon. */
import { randomId } from '../model/ids'

const validMs = 10_000

export class Tickets<T> {
  readonly #holders = new Map<string, T>()

  give(holder: T) {
    const ticket = randomId()
    this.#holders.set(ticket, holder)
    setTimeout(() => this.#holders.delete(ticket), validMs).unref()
    return ticket
  }

  /** Good once. */
  take(ticket: string) {
    const holder = this.#holders.get(ticket)
    this.#holders.delete(ticket)
    return holder
  }
}
