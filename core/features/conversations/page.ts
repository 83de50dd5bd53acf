/** Direct and group conversations. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveConversations = (table: OperationTable<Session>) => {
  table.serve(core.closeConversation, (args, session) =>
    session.community(args.conversationId).node.change(core.closeConversation, args),
  )
}
