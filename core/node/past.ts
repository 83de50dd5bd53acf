/**
 * The node's starts. Each is stored before the node serves anything, because another copy of its folder may have gone on from
 * the same change.
 */
import { randomId } from '../model/ids'
import { officeScope } from '../model/kind'
import { divergedAt, type Past, type Start } from '../model/past'
import { nodeStart } from '../model/rows'
import type { NodeDatabase } from './database'
import type { Rows } from './rows'

const scope = officeScope('starts')
/** A page that was away for more starts than this has to resync. */
const mostStarts = 2000
/** How many of the latest starts pages are told. */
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

  /** The last number that node and copy both mean alike; undefined if the copy can go on. */
  divergedAt(past: Past | undefined) {
    // copies that were made by an earlier version name no starts
    return past && past.starts.length > 0 ? divergedAt(this.#starts, past) : undefined
  }
}
