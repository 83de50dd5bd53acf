/** Gets bans and the log from the node. Pages have no copy of them, since they are seldom opened. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'
import { serveVerdict } from '../../page/verdicts'
import { nameOfBan } from '../members/page'

export const serveModeration = (table: OperationTable<Session>) => {
  // this replaces the stored ban, so that a restored node isn't given it again
  serveVerdict(table, core.unban, { about: nameOfBan, repeatAfterRestore: () => undefined })

  table.serve(core.bans, async (args, session) => {
    const { communityId } = args
    const bans = await session.community(communityId).node.ask(core.bans, args)
    return bans.map((ban) => ({ ...ban, bannedAt: session.toPageTime(communityId, ban.bannedAt) }))
  })

  table.serve(core.moderationLog, async (args, session) => {
    const { communityId } = args
    const { entries, more } = await session.community(communityId).node.ask(core.moderationLog, args)
    return { entries: entries.map((entry) => ({ ...entry, at: session.toPageTime(communityId, entry.at) })), more }
  })
}
