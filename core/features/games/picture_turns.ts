/**
 * Pictures have what remains of this device's share at the node when moves have gone. Everybody who waits for one gets a part in
 * turn, however much one of them asks for.
 */
import { part } from '../../../src/platform/part'
import type { Session } from '../../page/session'

/** The node takes 256 MiB a minute: a full share and what grows meanwhile leave a quarter of that to moves. */
const fullShare = 96 * 1024 ** 2
const bytesAMillisecond = fullShare / 60_000

export class SendingShare {
  #left = fullShare
  #at = performance.now()

  /** Whatever a table sends counts. */
  spend(bytes: number) {
    this.#left = this.#now - bytes
    this.#at = performance.now()
  }

  /** Milliseconds until pictures may go out again. */
  get wait() {
    return Math.max(0, -this.#now / bytesAMillisecond)
  }

  get #now() {
    return Math.min(fullShare, this.#left + (performance.now() - this.#at) * bytesAMillisecond)
  }
}

/** All tables of a device have one share. */
export const sendingShareOf = part((_session: Session) => new SendingShare())

interface Wanted<V> {
  readonly visitor: V
  readonly picture: string
  readonly part: number
}

/** Several devices of a person may ask for a few pictures each. */
const mostWanted = 16
/** What moves wait for at most. */
const mostOnTheWay = 4

export class PictureTurns<V> {
  /** By account; whoever has had a turn goes to the end. */
  readonly #wanted = new Map<string, Wanted<V>[]>()
  onTheWay = 0

  constructor(private readonly share: SendingShare) {}

  ask(accountId: string, wanted: Wanted<V>) {
    const before = this.#wanted.get(accountId) ?? []
    const isKnown = before.some(
      ({ visitor, picture, part }) => visitor === wanted.visitor && picture === wanted.picture && part === wanted.part,
    )
    if (!isKnown && before.length < mostWanted) this.#wanted.set(accountId, [...before, wanted])
  }

  /** Milliseconds until the next part may go; without end while there is none. */
  get wait() {
    return this.#wanted.size === 0 || this.onTheWay >= mostOnTheWay ? Number.POSITIVE_INFINITY : this.share.wait
  }

  next() {
    for (const [accountId, [wanted, ...later]] of this.#wanted) {
      this.#wanted.delete(accountId)
      if (later.length > 0) this.#wanted.set(accountId, later)
      if (wanted) return wanted
    }
    throw new Error('nobody waits for a picture')
  }
}
