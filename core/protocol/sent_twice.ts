/**
 * For sound on a line that loses packets: each message also contains the one before it, so that only two losses in a row are
 * heard.
 */
import { type Bytes, joined } from '../model/keys'

/** In bytes. A longer message would be sent as two network packets, and be lost with either of them. */
const mostTogether = 1100

export class SentTwice {
  #before: Bytes = new Uint8Array()

  /** Returns what to send: the message, with the one before it if both fit. */
  next(message: Bytes) {
    const together = joined(this.#before, message)
    this.#before = message
    return together.length <= mostTogether ? together : message
  }
}
