/**
 * Fetches a table's pictures from its starter's page in parts. Only a few pictures are fetched at the same time, so that the
 * first ones are there soon.
 */
import { Owner } from '../../../src/platform/owner'
import { joined } from '../../model/keys'
import type { Session } from '../../page/session'
import type { TableUpdate } from './model'

const atOnce = 4
/** Without an answer after this time, a part is requested again. */
const partMs = 10_000
const mostSilences = 3
const mostBytes = 40 * 1024 ** 2

export class PictureFetches extends Owner {
  readonly #lanes: Promise<unknown>[] = Array.from({ length: atOnce }, () => Promise.resolve())
  #count = 0
  readonly #asked = new Map<string, Promise<Uint8Array | undefined>>()
  readonly #taking = new Map<string, (update: TableUpdate) => void>()

  constructor(
    private readonly session: Session,
    private readonly ask: (picture: string, part: number) => void,
  ) {
    super()
  }

  /** Undefined if the starter's page doesn't have the picture, or is away. */
  fetch(picture: string) {
    const asked = this.#asked.get(picture)
    if (asked) return asked
    const lane = this.#count++ % atOnce
    const fetching = (this.#lanes[lane] ?? Promise.resolve())
      .then(() => this.#fetch(picture))
      .finally(() => this.#asked.delete(picture))
    this.#lanes[lane] = fetching
    this.#asked.set(picture, fetching)
    return fetching
  }

  handle(update: TableUpdate) {
    this.#taking.get(update.picture)?.(update)
  }

  #fetch(picture: string): Promise<Uint8Array | undefined> {
    return new Promise((resolve) => {
      if (this.ended) return resolve(undefined)
      const parts: Uint8Array[] = []
      let size = 0
      let silences = 0
      let found: Uint8Array | undefined
      let stop = () => {}
      const end = this.own(() => {
        stop()
        this.#taking.delete(picture)
        resolve(found)
      })
      const askForNext = () => {
        stop = this.session.after(partMs, () => (++silences < mostSilences ? askForNext() : end()))
        this.ask(picture, parts.length)
      }
      this.#taking.set(picture, ({ part, parts: all, bytes }) => {
        if (part !== parts.length) return
        stop()
        silences = 0
        parts.push(bytes)
        size += bytes.length
        if (parts.length === all) found = joined(...parts)
        if (found || bytes.length === 0 || size > mostBytes) end()
        else askForNext()
      })
      askForNext()
    })
  }
}
