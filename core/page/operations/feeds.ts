/** The feeds: complete answers, but only where something is different from the one that the token belongs to. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { type Codec, encode, fields, list, optional, text } from '../../../src/core_bridge/wire'
import { keepReadMark } from '../../node_operations'
import { blocked, channel as channelKind, channelScope, readMark } from '../../rows'
import { fingerprint } from '../fingerprint'
import { callsMe, communityName, communityView, inOrder, isUnread } from '../records/communities'
import type { BuiltLine } from '../records/lines'
import { memberViews, moderationView } from '../records/members'
import { nameIn } from '../records/people'
import type { Session } from '../session'

/** A read waits so long for what the copy lacks, then answers with what is there. */
const patienceMs = 1000

const waited = (work: Promise<unknown>) =>
  Promise.race([work.catch(() => {}), new Promise((resolve) => setTimeout(resolve, patienceMs))])

/** A value that is there in the bytes it travels in. */
const encoded: Codec<Uint8Array> = { type: '', write: (out, value) => out.raw(value), read: (from) => from.rest() }
const EncodedLines = fields({ token: text, lines: optional(list(encoded)) })

const tokenOf = <T>(codec: Codec<T>, value: T) => fingerprint(encode(codec, value)).toString(36)

const linesAnswer = (lines: readonly BuiltLine[], token: string) => {
  const marks = new Uint8Array(new Float64Array(lines.map((line) => line.fingerprint)).buffer)
  const fresh = fingerprint(marks).toString(36)
  return { token: fresh, lines: fresh === token ? undefined : lines.map(({ bytes }) => bytes) }
}

export const serveFeeds = (table: OperationTable<Session>) => {
  table.serve(core.communitiesUpdate, ({ token }, session) => {
    const communities = inOrder(session, session.communities).map((place) => communityView(session, place))
    const fresh = tokenOf(list(core.CommunityView), communities)
    return { token: fresh, communities: fresh === token ? undefined : communities }
  })

  table.serve(
    { ...core.linesUpdate, result: EncodedLines },
    async ({ communityId, channelId, limit, token }, session) => {
      const { node, channel } = session.channel(communityId, channelId)
      const count = limit ?? Number.POSITIVE_INFINITY
      if (!(await channel.reach(count))) {
        const scope = channelScope(communityId, channelId)
        const missing = Math.min(count - channel.latest(count).length, 0xffffffff)
        await waited(node.sync.caughtUp([{ scope, count: missing }]))
      }
      const said = channel.latest(count)
      await channel.reachQuoted(said)
      return linesAnswer(
        said.map((one) => session.lines.build(channel, one)),
        token,
      )
    },
  )

  table.serve(
    { ...core.threadLines, result: EncodedLines },
    async ({ communityId, channelId, threadId, token }, session) => {
      const { channel } = session.channel(communityId, channelId)
      const root = channel.get(threadId)
      const said = [...(root ? [root] : []), ...channel.thread(threadId)]
      return linesAnswer(
        said.map((one) => session.lines.build(channel, one)),
        token,
      )
    },
  )

  table.serve(core.membersUpdate, ({ communityId, token }, session) => {
    const members = memberViews(session, session.community(communityId).community)
    const fresh = tokenOf(list(core.MemberView), members)
    return { token: fresh, members: fresh === token ? undefined : members }
  })

  table.serve(core.moderationUpdate, ({ communityId, token }, session) => {
    const moderation = moderationView(session, session.community(communityId).community)
    const fresh = tokenOf(core.ModerationView, moderation)
    return { token: fresh, moderation: fresh === token ? undefined : moderation }
  })

  table.serve(core.blockedIds, (_args, session) => [...session.home.copy.own.all(blocked).keys()])

  table.serve(core.sync, async (_args, session) => {
    const others = [...session.nodes.values()].filter((node) => node !== session.home)
    // another node that is away keeps nobody from the rest
    await Promise.all([session.home.sync.caughtUp(), ...others.map(({ sync }) => waited(sync.caughtUp()))])
  })

  table.serve(core.syncCommunity, ({ communityId }, session) =>
    (session.nodeOf(communityId) ?? session.home).sync.caughtUp(),
  )

  table.serve(core.markRead, ({ communityId, channelId }, session) => {
    const { node, channel } = session.channel(communityId, channelId)
    const upTo = channel.run.newest
    if (upTo <= node.copy.readUpTo(channel)) return
    const scope = channelScope(communityId, channelId)
    node.copy.own.put(readMark, scope, { upTo })
    // the badge goes at once; a mark that is lost on the way is made again with the next message
    session.account.connections.call(node.copy.address, keepReadMark, { scope, upTo }).catch(() => {})
  })

  table.serve(core.newMessages, (_args, session) => {
    const arrived = session.arrived
    session.arrived = []
    return arrived.flatMap(({ channel, said: first }) => {
      const said = channel.get(first.id) ?? first
      const { community, channelId } = channel
      const node = session.nodeOf(community.id)
      if (!node || !isUnread(session, node, channel, said)) return []
      return {
        communityId: community.id,
        channelId,
        communityName: communityName(community, session.me),
        channelName: community.get(channelKind, channelId)?.name ?? '',
        authorName: nameIn(community, said.authorId),
        text: said.content.text,
        mentionsMe: callsMe(session, channel, said),
        direct: community.about?.kind === 'direct',
        missedCall: said.content.missedCall,
      }
    })
  })

  table.serve(core.typingNames, ({ communityId, channelId }, session) =>
    session.presence.typing(channelScope(communityId, channelId)).filter((userId) => !session.isBlocked(userId)),
  )
}
