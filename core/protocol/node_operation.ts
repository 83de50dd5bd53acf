/** How pages and home nodes declare what they ask of each other: pages of one version talk to nodes of another. */
import type { RemoteOperation } from '../../src/core_bridge/link'
import type { Codec } from '../../src/core_bridge/wire'
import { type GrowingFields, type GrowingValues, growing } from '../model/growing'

const declared = new Set<number>()

export const nodeOperation = <D extends GrowingFields, R>(
  number: number,
  name: string,
  args: D,
  result: Codec<R>,
): RemoteOperation<GrowingValues<D>, R> => {
  if (declared.has(number)) throw new Error(`operation ${number} is declared twice`)
  declared.add(number)
  return { number, name, args: growing(args), result }
}
