/** Bans and the log lie with the node: they are seldom opened. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'

export const serveModeration = (table: OperationTable<Session>) =>
  forwardToCommunity(table, core.bans, core.unban, core.moderationLog)
