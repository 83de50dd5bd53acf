/**
 * Lists mentions of the person, and replies to them, from all channels. The page searches its own copy, since nodes can't read
 * messages.
 */

import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { mentionedIn } from '../../model/mentions'
import { nameIn } from '../../model/names'
import { threadWith } from '../../model/threads'
import { isHiddenByFilter } from '../../page/hidden'
import { contentAsText } from '../../page/records/attached'
import { withNames } from '../../page/records/people'
import type { Session } from '../../page/session'
import { mentionsMe } from '../../page/unread'
import { communityName } from '../feeds/communities'

export const serveInbox = (table: OperationTable<Session>) => {
  table.serve(core.mentions, async ({ limit }, session) => {
    // The copy of a node holds the channels of all communities it keeps, so they are narrowed to
    // the one at hand.
    const channels = session.communities.flatMap(({ node, community }) =>
      [...node.copy.channels.values()].filter((channel) => channel.community === community),
    )
    const found = await Promise.all(
      channels.map(async (channel) => {
        // Each channel is asked for the full `limit`, since the newest messages may all be in one
        // of them: with a limit of 100 and three channels, up to 300 are gathered and 100 remain.
        const mentions = await channel.search(
          (said) =>
            !said.withdrawn &&
            mentionsMe(session, channel, said) &&
            !session.isBlocked(said.authorId) &&
            !isHiddenByFilter(session, channel, said),
          limit,
        )
        return mentions.map((said) => ({ channel, said }))
      }),
    )
    // Sorting has to come before cutting, or newer messages of later channels would be lost. Names
    // and texts are worked out only for what remains.
    return found
      .flat()
      .sort((a, b) => b.said.sentAt - a.said.sentAt)
      .slice(0, limit)
      .map(({ channel, said }) => {
        const { community, channelId } = channel
        const { id, authorId, content, sentAt } = said
        const isNamed = mentionedIn(content.text).includes(session.me)
        // `direct` is also true while `about` is missing.
        return {
          communityId: community.id,
          channelId,
          place: communityName(session, community),
          channelName: session.channelName(channel),
          direct: community.about?.kind !== 'community',
          messageId: id,
          authorId,
          authorName: nameIn(community, authorId),
          text: withNames(community, contentAsText(content)),
          at: session.toPageTime(community.id, sentAt),
          kind: content.replyAuthorId === session.me && !isNamed ? 'reply' : 'mention',
          threadId: threadWith(channel, said),
        }
      })
  })
}
