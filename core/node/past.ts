/**
 * The node's starts, each with the number from which it counts. A start is stored before the node serves anything: if a copy of
 * its folder is started too, only their starts tell the numbers of both apart.
 */
import { statSync } from 'node:fs'
import { decode } from '../../src/core_bridge/wire'
import { randomId } from '../model/ids'
import { officeScope } from '../model/kind'
import { divergedAt, type Past, type Start } from '../model/past'
import { nodeStart } from '../model/rows'
import { dayMs } from '../model/times'
import type { NodeDatabase } from './database'
import type { Rows } from './rows'

const scope = officeScope('starts')
/** A page that was away for more starts than this has to resync. */
const mostStarts = 2000
/** How many of the latest starts pages are told. */
const mostTold = 20
/** How long a restored node waits for people who know what it has forgotten: nobody may be there for a weekend. */
const forgottenMs = 3 * dayMs

/** Differs between a file and its copy. The second part is needed since a copy may get the number of a deleted file. */
const nameOfFile = (path: string) => {
  const { ino, birthtimeNs } = statSync(path, { bigint: true })
  return `${ino} ${birthtimeNs}`
}

export class NodePast {
  readonly #starts: readonly (Start & { readonly at: number })[]
  /** The latest start that went on from a copy of the node's folder. */
  readonly #restored: { readonly at: number; readonly from: number } | undefined

  constructor(database: NodeDatabase, rows: Rows) {
    database.transaction(() => {
      rows.put(scope, nodeStart, randomId(), { at: Date.now(), file: nameOfFile(database.name) })
      for (const { id } of rows.stored(scope, nodeStart).slice(0, -mostStarts)) rows.drop(scope, nodeStart, id)
      // After a restore, numbers that were lost mustn't come again: when a community comes back, its messages from both times
      // meet in one channel, where each needs a birth of its own. No node makes a thousand changes a second for long.
      rows.latest = Math.max(rows.latest, Date.now())
      rows.keepLatest()
    })()
    const starts = rows.stored(scope, nodeStart).flatMap(({ id, born, value }) => {
      return value ? { id, from: born, ...decode(nodeStart.codec, value) } : []
    })
    this.#starts = starts
    this.#restored = starts.findLast(({ file }, i) => {
      // empty if an earlier version has stored the start
      const fileBefore = starts[i - 1]?.file ?? ''
      return fileBefore !== '' && fileBefore !== file
    })
  }

  /**
   * Whether a row may have been deleted after the backup from which the node was restored. Assumed for three days: by then
   * somebody has brought the newest profiles.
   */
  mayBeDeleted({ changed }: { readonly changed: number }) {
    return this.#restored !== undefined && changed < this.#restored.from && Date.now() < this.#restored.at + forgottenMs
  }

  /** When the node was last restored from a backup. */
  get restoredAt() {
    return this.#restored?.at ?? Number.POSITIVE_INFINITY
  }

  /** Since when the node has run with its present data. */
  get beganAt() {
    return this.#restored?.at ?? this.#starts[0]?.at ?? Date.now()
  }

  get latestStarts() {
    return this.#starts.slice(-mostTold)
  }

  /** The last number that means the same change here and in a page's copy; undefined if the copy can go on. */
  divergedAt(past: Past | undefined) {
    // copies that were made by an earlier version name no starts
    return past && past.starts.length > 0 ? divergedAt(this.#starts, past) : undefined
  }
}
