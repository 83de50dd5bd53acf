/** The node's starts. Each is kept before anything is served: another copy of the node's folder may have gone on from the same change. */
import { randomId } from '../model/ids'
import { officeScope } from '../model/kind'
import { divergedAt, type Past, type Start } from '../model/past'
import { nodeStart } from '../model/rows'
import type { NodeDatabase } from './database'
import type { Rows } from './rows'

const scope = officeScope('starts')
/** Whoever was away for more begins anew. */
const mostStarts = 2000
/** Those who copy know so many of them. */
const mostTold = 20

export class NodePast {
  readonly #starts: readonly Start[]

  constructor(database: NodeDatabase, rows: Rows) {
    database.transaction(() => {
      rows.put(scope, nodeStart, randomId(), {})
      for (const { id } of rows.stored(scope, nodeStart).slice(0, -mostStarts)) rows.drop(scope, nodeStart, id)
      rows.keepLatest()
    })()
    this.#starts = rows.stored(scope, nodeStart).map(({ id, born }) => ({ id, from: born }))
  }

  get latestStarts() {
    return this.#starts.slice(-mostTold)
  }

  /** The last number that means the same here and to a copy; nothing where that has only to go on. */
  divergedAt(past: Past | undefined) {
    // an earlier version didn't know starts
    return past && past.starts.length > 0 ? divergedAt(this.#starts, past) : undefined
  }
}
