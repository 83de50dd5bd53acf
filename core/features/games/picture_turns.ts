/**
 * Decides which part of a picture this device sends next, and when. The node accepts only so much from a device, and moves come
 * first. People who wait for pictures get one part each in turn, however many one of them asks for.
 */
import { part } from '../../../src/platform/part'
import type { Session } from '../../page/session'

/**
 * How many bytes of pictures may be sent at once after a pause. As many again may follow within the next minute. That makes
 * 192 MiB in a minute. The node accepts 256, and the rest is for moves.
 */
const fullShare = 96 * 1024 ** 2
const bytesAMillisecond = fullShare / 60_000

export class SendingShare {
  #available = fullShare
  #countedAt = performance.now()

  /** Has to be called for everything that a table sends, not only for pictures. */
  spend(bytes: number) {
    this.#available = this.#availableNow - bytes
    this.#countedAt = performance.now()
  }

  /** Milliseconds until the next picture may be sent. */
  get waitMs() {
    return Math.max(0, -this.#availableNow / bytesAMillisecond)
  }

  get #availableNow() {
    return Math.min(fullShare, this.#available + (performance.now() - this.#countedAt) * bytesAMillisecond)
  }
}

/** All tables of this device share one. */
export const sendingShareOf = part((_session: Session) => new SendingShare())

interface Wanted<V> {
  readonly visitor: V
  readonly picture: string
  readonly part: number
}

/** Requests of one account that may wait, for all its devices together. */
const mostWanted = 16
/** Parts that are sent at the same time. A move may have to wait for these. */
const mostOnTheWay = 4

export class PictureTurns<V> {
  /** By account. After its turn, an account goes to the end. */
  readonly #wanted = new Map<string, Wanted<V>[]>()
  /** How many parts are being sent. `TableVisitors` counts them. */
  onTheWay = 0

  constructor(private readonly share: SendingShare) {}

  ask(accountId: string, wanted: Wanted<V>) {
    const before = this.#wanted.get(accountId) ?? []
    const isWaiting = before.some(
      ({ visitor, picture, part }) => visitor === wanted.visitor && picture === wanted.picture && part === wanted.part,
    )
    if (!isWaiting && before.length < mostWanted) this.#wanted.set(accountId, [...before, wanted])
  }

  /** Milliseconds until the next part may be sent; infinite if no part is wanted or too many are on their way. */
  get waitMs() {
    return this.#wanted.size === 0 || this.onTheWay >= mostOnTheWay ? Number.POSITIVE_INFINITY : this.share.waitMs
  }

  next() {
    const [accountId = ''] = this.#wanted.keys()
    const [wanted, ...later] = this.#wanted.get(accountId) ?? []
    if (!wanted) throw new Error('nobody waits for a picture')
    this.#wanted.delete(accountId)
    if (later.length > 0) this.#wanted.set(accountId, later)
    return wanted
  }
}
