/** Tickets with which somebody who has signed in can open one more socket within a few seconds. */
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

  /** A ticket is good for one socket. */
  take(ticket: string) {
    const holder = this.#holders.get(ticket)
    this.#holders.delete(ticket)
    return holder
  }
}
