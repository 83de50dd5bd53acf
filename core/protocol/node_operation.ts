/** Declares the operations that pages ask nodes, so that pages and nodes of different versions understand each other. */
import type { RemoteOperation } from '../../src/core_bridge/link'
import type { Operation } from '../../src/core_bridge/operations'
import { type Lasting, named } from '../../src/core_bridge/wire'
import { type GrowingFields, type GrowingValues, growing } from '../model/growing'

/** Makes one of the application's own operations fit for pages and nodes of different versions: its fields are sent by name. */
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
