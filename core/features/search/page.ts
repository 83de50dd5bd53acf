/** Finding messages again: nodes can't read them, so the page looks through its own copy. */

import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { isHidden } from '../../page/hidden'
import { withNames } from '../../page/records/people'
import { threadWith } from '../../page/records/threads'
import type { Session } from '../../page/session'

const mostHits = 50

export const serveFinding = (table: OperationTable<Session>) => {
  table.serve(core.searchMessages, async ({ communityId, query }, session) => {
    const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean)
    if (words.length === 0) return []
    const { node, community } = session.community(communityId)
    const channels = [...node.copy.channels.values()].filter((channel) => channel.community === community)
    const found = await Promise.all(
      channels.map(async (channel) => {
        const hits = await channel.search((said) => {
          const text = withNames(community, said.content.text).toLocaleLowerCase()
          return words.every((word) => text.includes(word)) && !isHidden(session, channel, said)
        }, mostHits)
        return hits.map((said) => ({ channel, said }))
      }),
    )
    return found
      .flat()
      .sort((a, b) => b.said.sentAt - a.said.sentAt)
      .slice(0, mostHits)
      .map(({ channel, said }) => ({
        channelId: channel.channelId,
        channelName: session.channelName(channel),
        authorName: session.nameOf(communityId, said.authorId),
        text: withNames(channel.community, said.content.text),
        sentAt: session.shownTime(communityId, said.sentAt),
        threadId: threadWith(channel, said),
        authorId: said.isCopied ? '' : said.authorId,
      }))
  })
}
