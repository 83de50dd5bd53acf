/** Serves the bans and the log of a community. */
import * as core from '../../../src/core_bridge/core'
import { ChannelRight, type Community, mayInChannel, mayReadLog } from '../../model/community'
import { officeScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import { ban, channel, type LogEntry, logEntry, role } from '../../model/rows'
import { members, whoMay } from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'

/** How many entries are read at most for one page of the log. */
const mostRead = 20_000

export const serveModeration = (node: HomeNode) => {
  const { rows } = node

  node.change(core.unban, whoMay('ban'), ({ userId }, { community }, who) => {
    if (!rows.read(officeScope(community.id), ban, userId)) return
    rows.remove(officeScope(community.id), ban, userId)
    node.log(community.id, who.accountId, { action: 'unban', memberId: userId })
  })

  node.answer(core.bans, whoMay('ban'), (_args, { community }) =>
    rows.list(officeScope(community.id), ban).map(([memberId, { by, at }]) => ({
      memberId,
      name: nameIn(community, memberId),
      bannedBy: nameIn(community, by),
      bannedAt: at,
    })),
  )

  node.answer(core.moderationLog, members, ({ offset, pageSize }, { community }, who) => {
    demand(mayReadLog(community, who.accountId))
    const hidden = new Set(
      [...community.all(channel).keys()].filter((id) => !mayInChannel(community, id, who.accountId, ChannelRight.view)),
    )
    const pageLength = Math.min(pageSize, 100)
    // `offset` doesn't count hidden entries: if there may be any, the earlier pages have to be read too
    const skippedUnread = hidden.size === 0 ? offset : 0
    let leftToSkip = offset - skippedUnread
    let readCount = 0
    // the page's entries, and one more if there are further pages
    const entries: LogEntry[] = []
    for (const entry of rows.newestFirst(officeScope(community.id), logEntry, skippedUnread)) {
      if (entries.length > pageLength || ++readCount > mostRead) break
      if (hidden.has(entry.channelId)) continue
      if (leftToSkip > 0) leftToSkip--
      else entries.push(entry)
    }
    return {
      entries: entries.slice(0, pageLength).map((entry) => logView(entry, community)),
      more: entries.length > pageLength,
    }
  })

  const logView = (entry: LogEntry, community: Community) => {
    const { action, actorId, memberId, channelId, number, at, reason } = entry
    return {
      action,
      actor: nameIn(community, actorId),
      member: memberId && nameIn(community, memberId),
      channel: community.get(channel, channelId)?.name ?? '',
      // if a channel's kind was changed, `role` holds the new kind
      role: action === 'channel_kind' ? entry.role : (community.get(role, entry.role)?.name ?? ''),
      number,
      at,
      reason,
    }
  }
}
