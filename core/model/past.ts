/**
 * Finds out up to which number a page's copy and a node mean the same changes. A node that was restored from a backup has
 * lost the latest ones. So each of its starts has an id and the number from which it counts, and pages remember the starts with
 * their copy.
 */
import { list, text, u64, type Value } from '../../src/core_bridge/wire'
import { field, growing } from './growing'

const Start = growing({ id: field(1, text), from: field(2, u64) })
export type Start = Value<typeof Start>
/** Earliest first. */
export const Starts = list(Start)

/** The starts and numbers of the node from which a copy was made. */
export const Past = growing({
  starts: field(1, Starts),
  /** The highest change number that the node has named. */
  highestSeen: field(2, u64),
})
export type Past = Value<typeof Past>

/**
 * The last change before the histories of node and copy diverge, 0 if they have nothing in common. Undefined if the node has all
 * changes of the copy, which can then go on.
 */
export const divergedAt = (ofNode: readonly Start[], { starts, highestSeen }: Past) => {
  const indexAtNode = new Map(ofNode.map(({ id }, i) => [id, i]))
  const lastShared = starts.findLastIndex(({ id }) => indexAtNode.has(id))
  const common = starts[lastShared]
  if (!common) return 0
  const nextOfNode = ofNode[(indexAtNode.get(common.id) ?? 0) + 1]?.from ?? Number.POSITIVE_INFINITY
  const nextOfCopy = starts[lastShared + 1]?.from ?? Number.POSITIVE_INFINITY
  const nodeHasAll = nextOfCopy === Number.POSITIVE_INFINITY && highestSeen < nextOfNode
  return nodeHasAll ? undefined : Math.min(nextOfNode, nextOfCopy) - 1
}
