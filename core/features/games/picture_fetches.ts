/**
 * Fetches a table's pictures from its starter's page in parts. Only a few pictures are fetched at the same time, so that the
 * first ones are there soon.
 */
import { Owner } from '../../../src/platform/owner'
import { joined } from '../../model/keys'
import type { Session } from '../../page/session'
import type { TableUpdate } from './model'

const fetchedAtOnce = 4
/** Without an answer after this time, a part is requested again. */
const answerMs = 10_000
const mostUnanswered = 3
const mostBytes = 40 * 1024 ** 2

export class PictureFetches extends Owner {
  /** The last fetch of each lane. The next one in that lane begins when it has ended. */
  readonly #lanes: Promise<unknown>[] = Array.from({ length: fetchedAtOnce }, () => Promise.resolve())
  #count = 0
  readonly #fetching = new Map<string, Promise<Uint8Array | undefined>>()
  readonly #receivers = new Map<string, (update: TableUpdate) => void>()

  constructor(
    private readonly session: Session,
    private readonly ask: (picture: string, part: number) => void,
  ) {
    super()
  }

  /** Undefined if the starter's page doesn't have the picture, or is away. */
  fetch(picture: string) {
    const earlier = this.#fetching.get(picture)
    if (earlier) return earlier
    const lane = this.#count++ % fetchedAtOnce
    const fetching = (this.#lanes[lane] ?? Promise.resolve())
      .then(() => this.#fetch(picture))
      .finally(() => this.#fetching.delete(picture))
    this.#lanes[lane] = fetching
    this.#fetching.set(picture, fetching)
    return fetching
  }

  handle(update: TableUpdate) {
    this.#receivers.get(update.picture)?.(update)
  }

  #fetch(picture: string): Promise<Uint8Array | undefined> {
    return new Promise((resolve) => {
      if (this.ended) return resolve(undefined)
      const parts: Uint8Array[] = []
      let size = 0
      let unanswered = 0
      let found: Uint8Array | undefined
      let stop = () => {}
      const end = this.own(() => {
        stop()
        this.#receivers.delete(picture)
        resolve(found)
      })
      const askForNext = () => {
        stop = this.session.after(answerMs, () => (++unanswered < mostUnanswered ? askForNext() : end()))
        this.ask(picture, parts.length)
      }
      this.#receivers.set(picture, ({ part, parts: all, bytes }) => {
        if (part !== parts.length) return
        stop()
        unanswered = 0
        parts.push(bytes)
        size += bytes.length
        if (parts.length === all) found = joined(...parts)
        const isMissing = bytes.length === 0
        if (found || isMissing || size > mostBytes) end()
        else askForNext()
      })
      askForNext()
    })
  }
}
