/** Sound on a line that loses packets: each message takes the one before it along, so that only two losses in a row are heard. */
import { type Bytes, joined } from '../model/keys'

/** More would travel as two, and be lost with either. */
const mostTogether = 1100

export class SentTwice {
  #before: Bytes = new Uint8Array()

  /** What to send for the next message. */
  next(message: Bytes) {
    const together = joined(this.#before, message)
    this.#before = message
    return together.length <= mostTogether ? together : message
  }
}
