/** How pages and home nodes declare what they ask of each other: pages of one version talk to nodes of another. */
import type { RemoteOperation } from '../../src/core_bridge/link'
import type { Operation } from '../../src/core_bridge/operations'
import { type Lasting, named } from '../../src/core_bridge/wire'
import { type GrowingFields, type GrowingValues, growing } from '../model/growing'

/**
 * An operation of a feature as a page and a node tell it to each other: also one of the core's own, whose records say nothing
 * of versions by themselves.
 */
export const betweenVersions = <A, R>(operation: Pick<Operation<A, R>, 'number' | 'args' | 'result'>) => ({
  ...operation,
  args: named(operation.args),
  result: named(operation.result),
})

const declared = new Set<number>()

export const nodeOperation = <D extends GrowingFields, R>(
  number: number,
  name: string,
  args: D,
  result: Lasting<R>,
): RemoteOperation<GrowingValues<D>, R> => {
  if (declared.has(number)) throw new Error(`operation ${number} is declared twice`)
  declared.add(number)
  return { number, name, args: growing(args), result }
}
