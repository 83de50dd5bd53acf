/**
 * All changes of a node are numbered in one sequence. A node that was restored from a backup gives numbers anew that it has
 * given before, so each of its starts has a name, and counts from a number on: by these a copy knows whose numbers it has.
 */
import { list, text, u64, type Value } from '../../src/core_bridge/wire'
import { field, growing } from './growing'

const Start = growing({ id: field(1, text), from: field(2, u64) })
export type Start = Value<typeof Start>
/** Earliest first. */
export const Starts = list(Start)

/** What a copy was made from. */
export const Past = growing({
  starts: field(1, Starts),
  /** The highest number that the node named. */
  highestSeen: field(2, u64),
})
export type Past = Value<typeof Past>

/** The last number that means the same to a node and a copy; nothing where the copy has only to go on. */
export const divergedAt = (ofNode: readonly Start[], { starts, highestSeen }: Past) => {
  const placeInNode = new Map(ofNode.map(({ id }, i) => [id, i]))
  const shared = starts.findLastIndex(({ id }) => placeInNode.has(id))
  const common = starts[shared]
  if (!common) return 0
  const nextOfNode = ofNode[(placeInNode.get(common.id) ?? 0) + 1]?.from ?? Number.POSITIVE_INFINITY
  const nextOfCopy = starts[shared + 1]?.from ?? Number.POSITIVE_INFINITY
  const isSame = nextOfCopy === Number.POSITIVE_INFINITY && highestSeen < nextOfNode
  return isSame ? undefined : Math.min(nextOfNode, nextOfCopy) - 1
}
