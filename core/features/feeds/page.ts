/**
 * Serves the lists that the application shows and asks for again after each event. An answer has a token; if the next one would
 * be the same as the one with the caller's token, its content is left out.
 */

import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { type Codec, encode, fields, list, optional, text } from '../../../src/core_bridge/wire'
import type { Community } from '../../model/community'
import { channelScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import { blocked, member } from '../../model/rows'
import { threadWith } from '../../model/threads'
import { fingerprint } from '../../page/fingerprint'
import { contentAsText } from '../../page/records/attached'
import { withNames } from '../../page/records/people'
import type { Session } from '../../page/session'
import { isUnread, mentionsMe } from '../../page/unread'
import { newestBefore } from '../../protocol/node_operations'
import { communityName, communityView, inOrder } from './communities'
import { type BuiltLine, linesOf } from './lines'
import { memberViews, moderationView } from './members'

/** A value that is encoded already. */
const encoded: Codec<Uint8Array> = { type: '', write: (out, value) => out.raw(value), read: (from) => from.rest() }
const EncodedLines = fields({ token: text, lines: optional(list(encoded)) })

const tokenOf = <T>(codec: Codec<T>, value: T) => fingerprint(encode(codec, value)).toString(36)

interface MemberFeed {
  /** `community.version` when the list was built. It is cached, since there may be thousands of members. */
  readonly version: number
  readonly members: readonly core.MemberView[]
  readonly token: string
}
const memberFeeds = new WeakMap<Community, MemberFeed>()

const linesAnswer = (lines: readonly BuiltLine[], token: string) => {
  const marks = new Uint8Array(new Float64Array(lines.map((line) => line.fingerprint)).buffer)
  const newToken = fingerprint(marks).toString(36)
  return { token: newToken, lines: newToken === token ? undefined : lines.map(({ bytes }) => bytes) }
}

const communitiesOf = (session: Session) =>
  inOrder(session, session.communities).map((place) => communityView(session, place))

export const serveFeeds = (table: OperationTable<Session>) => {
  table.serve(core.communities, (_args, session) => communitiesOf(session))
  table.serve(core.communitiesUpdate, ({ token }, session) => {
    const communities = communitiesOf(session)
    const newToken = tokenOf(list(core.CommunityView), communities)
    return { token: newToken, communities: newToken === token ? undefined : communities }
  })

  table.serve(
    { ...core.linesUpdate, result: EncodedLines },
    async ({ communityId, channelId, limit, token }, session) => {
      const { node, channel } = session.channel(communityId, channelId)
      const count = limit ?? Number.POSITIVE_INFINITY
      await session.waitBriefly(communityId, node.fetchNewestFirst(channel))
      await session.waitBriefly(communityId, node.copyBack(channel, count))
      const said = channel.latest(count)
      const quotedBirths = said.map(({ content }) => content.replyBorn)
      await session.waitBriefly(communityId, node.copySingle(channel, quotedBirths))
      return linesAnswer(linesOf(session).build(channel, said), token)
    },
  )

  // The node sends a device only messages that it can decrypt. This answers whether there are older ones, and why they are
  // missing.
  table.serve(core.earlierMessages, async ({ communityId, channelId }, session) => {
    const { node, community, channel } = session.channel(communityId, channelId)
    // over a slow connection the copy of the channel may not have arrived yet
    await node.copyBack(channel, 1)
    // the node still has older messages for this device: they are copied when the person scrolls back
    if (channel.copiedRange.from > 0) return 'nothing'
    // messages that are only in the device's store aren't missing: load them before comparing
    await channel.loadSince(0)
    // without any messages here, `before` is beyond all that the node has
    const before = channel.latest()[0]?.born ?? channel.copiedRange.newest + node.copy.latest + 1
    const newestHidden = await node.ask(newestBefore, { communityId, channelId, before })
    if (newestHidden === 0) return 'nothing'
    // Only a device that was added with the recovery words lacks keys of messages that the person could read. On others, a
    // message since the person joined is hidden because they got access to the channel later.
    const wasMember = newestHidden > (community.get(member, session.me)?.since ?? 0)
    return wasMember && session.account.isFromWords ? 'before_device' : 'before_person'
  })

  table.serve(
    { ...core.threadLines, result: EncodedLines },
    async ({ communityId, channelId, threadId, token }, session) => {
      const { node, channel } = session.channel(communityId, channelId)
      await session.waitBriefly(communityId, node.copyBackTo(channel, threadId))
      const root = channel.get(threadId)
      const said = [...(root ? [root] : []), ...channel.thread(threadId)]
      return linesAnswer(linesOf(session).build(channel, said), token)
    },
  )

  table.serve(core.membersUpdate, ({ communityId, token }, session) => {
    const { community } = session.community(communityId)
    let feed = memberFeeds.get(community)
    if (feed?.version !== community.version) {
      const members = memberViews(session, community)
      feed = { version: community.version, members, token: tokenOf(list(core.MemberView), members) }
      memberFeeds.set(community, feed)
    }
    return { token: feed.token, members: feed.token === token ? undefined : feed.members }
  })

  table.serve(core.moderationUpdate, ({ communityId, token }, session) => {
    const moderation = moderationView(session, session.community(communityId).community)
    const newToken = tokenOf(core.ModerationView, moderation)
    return { token: newToken, moderation: newToken === token ? undefined : moderation }
  })

  table.serve(core.blockedIds, (_args, session) => [...session.home.copy.accountRows.all(blocked).keys()])

  table.serve(core.sync, async (_args, session) => {
    const others = [...session.nodes.values()].filter((node) => node !== session.home)
    // only the home node is waited for: another node may be offline for long
    await Promise.all([
      session.home.sync.caughtUp(),
      // without a community's id, the application asks for everything again when a slow node has answered
      ...others.map(({ sync }) => session.waitBriefly('', sync.caughtUp())),
    ])
  })

  table.serve(core.syncCommunity, ({ communityId }, session) => session.sync(communityId))

  table.serve(core.prefetchRecent, async ({ amount }, session) => {
    const copying = [...session.nodes.values()].map(async ({ copy, sync }) => {
      const notPrefetched = [...copy.channels].filter(
        ([, { copiedRange }]) => copiedRange.from > 0 && !copiedRange.ahead,
      )
      for (const [, channel] of notPrefetched) channel.copiedRange = { ...channel.copiedRange, ahead: true }
      if (notPrefetched.length > 0)
        await sync.caughtUp(notPrefetched.map(([scope]) => ({ scope, older: amount, births: [] })))
      return notPrefetched.length
    })
    return (await Promise.all(copying)).reduce((all, count) => all + count, 0)
  })

  // other cores may answer with a part first, and complete it later; answers of this one are always complete
  table.serve(core.cleanUp, () => 0)
  table.serve(core.dataChanged, () => false)
  table.serve(core.lazyLines, () => false)
  table.serve(core.ensureCommunity, () => false)

  table.serve(core.newMessages, (_args, session) =>
    session.arrivals.drain().flatMap(({ channel, said: asArrived }) => {
      // it may have been edited or deleted since
      const said = channel.get(asArrived.id) ?? asArrived
      const { community, channelId } = channel
      const node = session.nodeOf(community.id)
      if (!node || !isUnread(session, node, channel, said)) return []
      return {
        communityId: community.id,
        channelId,
        communityName: communityName(session, community),
        channelName: session.channelName(channel),
        authorName: nameIn(community, said.authorId),
        text: withNames(community, contentAsText(said.content)),
        mentionsMe: mentionsMe(session, channel, said),
        direct: community.about?.kind !== 'community',
        missedCall: said.content.missedCall,
        threadId: threadWith(channel, said),
      }
    }),
  )

  // returns ids, in spite of its name
  table.serve(core.typingNames, ({ communityId, channelId }, session) =>
    session.presence.typing(channelScope(communityId, channelId)).filter((userId) => !session.isBlocked(userId)),
  )
}
