/** The source's side of follows: gives out announcements to the nodes that copy them. */
import { timingSafeEqual } from 'node:crypto'
import { decode, encode } from '../../../src/core_bridge/wire'
import { filesIn } from '../../model/attached'
import { ChannelRight, isPrivate, mayInChannel } from '../../model/community'
import { channelScope, officeScope } from '../../model/kind'
import { mentionedIn } from '../../model/mentions'
import { Content, channel, Message, message, profile } from '../../model/rows'
import { minuteMs } from '../../model/times'
import type { HomeNode } from '../../node/home_node'
import type { HttpPath } from '../../node/http'
import { digestId } from '../../node/signatures'
import { findMessage } from '../messages/writing'
import { follower, Posts, type Source } from './model'

const bytesAtOnce = 1024 ** 2
const requestsAMinute = 120

export type Copied = Pick<Source, 'after' | 'starts'>

/** What a follower has already copied, as the query of its next request. */
export const copiedText = ({ after, starts }: Copied) =>
  `after=${after}&starts=${starts.map(({ id, from }) => `${id}.${from}`).join()}`

const copiedIn = (query: URLSearchParams): Copied => {
  const starts = (query.get('starts') || undefined)?.split(',') ?? []
  return {
    after: Number(query.get('after')) || 0,
    starts: starts.map((start) => ({ id: start.split('.')[0] ?? '', from: Number(start.split('.')[1]) || 0 })),
  }
}

export interface FollowRequest {
  readonly communityId: string
  readonly followId: string
  readonly secret: string
}

/**
 * The followed channel. Undefined if the secret is wrong, if the channel can no longer be followed or has become private, or if the
 * person who set up the follow can no longer see it.
 */
const findFollowed = ({ rows, communities }: HomeNode, { communityId, followId, secret }: FollowRequest) => {
  const registered = rows.read(officeScope(communityId), follower, followId)
  const community = communities.find(communityId)
  if (!registered || !community) return undefined
  if (!timingSafeEqual(Buffer.from(digestId(secret)), Buffer.from(registered.secretDigest))) return undefined
  const row = community.get(channel, registered.channelId)
  const isOpen = row?.kind === 'announcement' && !row.encrypted && !row.isVoice
  const maySee = mayInChannel(community, registered.channelId, registered.by, ChannelRight.view)
  const hasBecomePrivate = row !== undefined && isPrivate(row) && !registered.ofPrivate
  return isOpen && maySee && !hasBecomePrivate
    ? { community, ...registered, scope: channelScope(communityId, registered.channelId) }
    : undefined
}

/** Posts that are new or changed since the follower's last number; undefined if the follow has ended. */
export const postsAfter = (
  node: HomeNode,
  request: FollowRequest,
  { after: copiedUpTo, starts }: Copied,
): Posts | undefined => {
  const { rows } = node
  // a node that was restored from a backup has given some numbers twice: continue from before those
  const after = Math.min(copiedUpTo, node.past.divergedAt({ starts, highestSeen: copiedUpTo }) ?? copiedUpTo)
  const nothing = { upTo: after, isAll: true, posts: [], profiles: [], movedTo: '', starts: node.past.latestStarts }
  const movedTo = node.communities.goneTo(request.communityId)
  if (movedTo !== '') return { ...nothing, movedTo }
  const followed = findFollowed(node, request)
  if (!followed) return undefined
  const changed = rows.changedAfter(followed.scope, after, bytesAtOnce)
  const posts = changed.rows.flatMap(({ kind, id, value, born }) => {
    if (kind !== message.number || !value || born <= followed.since) return []
    const { origin, author, ...post } = decode(Message, value)
    // copies aren't passed on, or two channels that follow each other would copy the same posts for ever
    return origin ? [] : { id, ...post, botKind: author?.botKind ?? '' }
  })
  // pages need the profiles of people who are mentioned to show their names
  const named = posts.flatMap(({ authorId, box, withdrawn }) =>
    withdrawn ? authorId : [authorId, ...mentionedIn(decode(Content, box).text)],
  )
  const profiles = [...new Set(named)].flatMap((id) => followed.community.get(profile, id) ?? [])
  return { ...nothing, posts, profiles, upTo: changed.upTo, isAll: changed.upTo >= rows.latest }
}

/** The content of a file of an announcement; undefined if the follower may not have it. */
export const fileOfPost = (node: HomeNode, request: FollowRequest, messageId: string, fileId: string) => {
  const followed = findFollowed(node, request)
  const found = followed && findMessage(node, followed.scope, messageId)
  if (!found || found.content.withdrawn || found.born <= followed.since) return undefined
  const isAttached = filesIn(decode(Content, found.content.box)).some((file) => file.fileId === fileId)
  const file = isAttached ? node.files.find(request.communityId, fileId) : undefined
  return file && node.files.read(file, 0, file.size)
}

const requestIn = (rest: string): FollowRequest & { readonly more: readonly string[] } => {
  const [communityId = '', followId = '', secret = '', ...more] = rest.split('/')
  return { communityId, followId, secret, more }
}

const gone = { status: 410 }

export const followPaths: readonly HttpPath[] = [
  {
    method: 'GET',
    path: '/follows/',
    answer({ rest, query }, node) {
      const { more, ...request } = requestIn(rest)
      try {
        // only requests with the right secret count, or strangers could use up the follower's limit
        if (findFollowed(node, request))
          node.rates.demand(`${request.followId} follows`, requestsAMinute, minuteMs, 'too many requests; slow down')
      } catch {
        return { status: 429 }
      }
      const [messageId, fileId] = more
      if (messageId !== undefined && fileId !== undefined) {
        const file = fileOfPost(node, request, messageId, fileId)
        return file ? { body: file } : { status: 404 }
      }
      const posts = postsAfter(node, request, copiedIn(query))
      return posts ? { body: encode(Posts, posts) } : gone
    },
  },
  // the follower's node ends the follow
  {
    method: 'POST',
    path: '/follows/',
    async answer({ rest }, node) {
      const { more: _more, ...request } = requestIn(rest)
      if (!findFollowed(node, request)) return gone
      await node.changes.make(() => node.rows.remove(officeScope(request.communityId), follower, request.followId))
      return { status: 204 }
    },
  },
]
