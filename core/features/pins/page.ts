/** Lists the pinned messages of a channel, the newest pins first. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { threadWith } from '../../model/threads'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { linesOf } from '../feeds/lines'
import { pin } from './model'

export const servePins = (table: OperationTable<Session>) => {
  forwardToCommunity(table, core.pinMessage)

  table.serve(core.pinnedMessages, async ({ communityId, channelId }, session) => {
    const { node, channel } = session.channel(communityId, channelId)
    // Sorted by the time of pinning, not by the age of the message: an old message that was pinned
    // last comes first.
    const pins = [...channel.rows.all(pin)].sort(([, a], [, b]) => b.at - a.at)
    // Pinned messages may be far older than what the page has loaded, so their times tell the node
    // which ones to copy.
    const births = pins.map(([, { born }]) => born)
    // This has to come before the lines are built, which read the messages from the channel's
    // copy. A message that still isn't there gives an entry without `line` and with an empty
    // `threadId`.
    await session.waitBriefly(communityId, node.copySingle(channel, births))
    return pins.map(([messageId, { by, at }]) => {
      const said = channel.get(messageId)
      const line = said && linesOf(session).view(channel, said)
      return {
        messageId,
        pinnedBy: session.nameOf(communityId, by),
        pinnedAt: session.toPageTime(communityId, at),
        line,
        threadId: said ? threadWith(channel, said) : '',
      }
    })
  })
}
