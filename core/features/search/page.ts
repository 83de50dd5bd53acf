/**
 * Serves the search for messages. In encrypted channels the page searches its own copy. Open channels, which aren't encrypted,
 * are searched by their node, which has all messages.
 */

import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { channelScope } from '../../model/kind'
import { channel as channelRow } from '../../model/rows'
import type { Said } from '../../model/said'
import { normalized, searchedText } from '../../model/searched'
import { threadWith } from '../../model/threads'
import type { ChannelCopy } from '../../page/channel_copy'
import { isHiddenByFilter } from '../../page/hidden'
import { contentAsText } from '../../page/records/attached'
import { withNames } from '../../page/records/people'
import type { CommunityPlace, Session } from '../../page/session'
import { mostHits, searchOpen } from './model'

interface Found {
  readonly channel: ChannelCopy
  readonly said: Said
}

/**
 * Each word has to occur somewhere in the text, in any order and also inside a longer word: "tree"
 * finds "street". The words must come normalized, since only the text is normalized here. The
 * limit holds for each channel, so several channels together can give more than mostHits, and the
 * caller cuts the list.
 */
const searchCopy = async (channels: readonly ChannelCopy[], words: readonly string[]): Promise<readonly Found[]> => {
  const found = await Promise.all(
    channels.map(async (channel) => {
      const hits = await channel.search((said) => {
        // Names are put in before the text is normalized, so that a mention is found by the name
        // people see, not by the id in the content.
        const written = normalized(withNames(channel.community, searchedText(said.content)))
        return words.every((word) => written.includes(word))
      }, mostHits)
      return hits.map((said) => ({ channel, said }))
    }),
  )
  return found.flat()
}

/**
 * Sends the query as it was typed, because the node splits and normalizes it itself. Rejects if
 * the node can't answer, which makes the caller search the copy instead.
 */
const askNode = async ({ node, community }: CommunityPlace, query: string): Promise<readonly Found[]> => {
  const hits = await node.ask(searchOpen, { communityId: community.id, query })
  const found = await Promise.all(
    hits.map(async ({ channelId, row }) => {
      // The node answers with rows, which this device's copy of the channel opens. A hit is
      // dropped if there is no copy of its channel here, or if the row doesn't open.
      const channel = node.copy.channels.get(channelScope(community.id, channelId))
      const said = await channel?.open(row)
      return channel && said && { channel, said }
    }),
  )
  return found.filter((one) => one !== undefined)
}

export const serveSearch = (table: OperationTable<Session>) => {
  table.serve(core.searchMessages, async ({ communityId, query }, session) => {
    // Spaces around the query leave empty strings when it is split: " key " gives "", "key" and
    // "". An empty word would be found in every text, so a blank query would match everything.
    const words = normalized(query).split(/\s+/).filter(Boolean)
    if (words.length === 0) return []
    const place = session.community(communityId)
    const { node, community } = place
    const channels = [...node.copy.channels.values()].filter((channel) => channel.community === community)
    // A channel whose row is missing doesn't count as open. It is then searched in the copy, and
    // doesn't by itself cause the query to be sent to the node.
    const isOpen = ({ channelId }: ChannelCopy) => community.get(channelRow, channelId)?.encrypted === false
    const openChannels = channels.filter(isOpen)
    const encryptedChannels = channels.filter((channel) => !isOpen(channel))
    // if the node is offline, this device's copy has to do
    const searchOpenChannels = () => askNode(place, query).catch(() => searchCopy(openChannels, words))
    const found = await Promise.all([
      openChannels.length > 0 ? searchOpenChannels() : [],
      searchCopy(encryptedChannels, words),
    ])
    // Hidden and blocked messages go before the cut, so that they don't take places from others.
    // With 50 hits from the node and 50 from each of two encrypted channels, the newest 50 of the
    // 150 remain.
    return found
      .flat()
      .filter(({ channel, said }) => !isHiddenByFilter(session, channel, said) && !session.isBlocked(said.authorId))
      .sort((a, b) => b.said.sentAt - a.said.sentAt)
      .slice(0, mostHits)
      .map(({ channel, said }) => ({
        channelId: channel.channelId,
        channelName: session.channelName(channel),
        authorName: session.nameOf(communityId, said.authorId),
        text: withNames(community, contentAsText(said.content)),
        sentAt: session.toPageTime(communityId, said.sentAt),
        threadId: threadWith(channel, said),
        // the author of an announcement from another community isn't known here
        authorId: said.isCopied ? '' : said.authorId,
      }))
  })
}
