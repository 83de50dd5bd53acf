/** Hands operations of the core on to the node that serves them. */
import type { Operation } from '../../src/core_bridge/operations'
import type { OperationTable } from '../../src/core_bridge/serve'
import type { Session } from './session'

type OfCommunity = Operation<{ readonly communityId: string }, unknown>

/** To the node that keeps the community named in the question. */
export const forwardToCommunity = (table: OperationTable<Session>, ...operations: readonly OfCommunity[]) => {
  for (const operation of operations) {
    table.serve(operation, (args, session) => session.community(args.communityId).node.change(operation, args))
  }
}
