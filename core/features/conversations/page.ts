/** Direct and group conversations. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

/**
 * Both operations are passed on unchanged for the conversation they name. Whether the person may
 * do this is decided by the node.
 */
export const serveConversations = (table: OperationTable<Session>) => {
  for (const operation of [core.closeConversation, core.dismissDeclined]) {
    table.serve(operation, (args, session) => session.keeper(args.conversationId).change(operation, args))
  }
}
