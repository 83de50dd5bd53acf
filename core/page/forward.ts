/** Forwards operations of the application to the node that serves them. */
import type { Operation } from '../../src/core_bridge/operations'
import type { OperationTable } from '../../src/core_bridge/serve'
import type { Session } from './session'

type OfCommunity = Operation<{ readonly communityId: string }, unknown>

/** Forwards to the keeper of the community that the arguments name. */
export const forwardToCommunity = (table: OperationTable<Session>, ...operations: readonly OfCommunity[]) => {
  for (const operation of operations) {
    table.serve(operation, (args, session) => session.keeper(args.communityId).change(operation, args))
  }
}
