/** Sets up and ends follows, on the source's node and on the follower's. */
import * as core from '../../../src/core_bridge/core'
import { ChannelRight, isPrivate, mayInChannel } from '../../model/community'
import { isId } from '../../model/ids'
import { channelScope, officeScope } from '../../model/kind'
import { followPurpose, followText, member, profile } from '../../model/rows'
import {
  evenStrangers,
  type Guard,
  members,
  type OfChannel,
  type SeenChannel,
  unlessInTimeout,
  whoManagesChannel,
  whoOwns,
  whoSeesChannel,
} from '../../node/guards'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { isSigned, openProfile } from '../../node/signatures'
import { copyingOf, indexedSources, putSource } from './copying'
import {
  countFollowers,
  endLending,
  follow,
  follower,
  lendChannel,
  listSources,
  longestTitle,
  mostFollowersOfOne,
  mostFollows,
  mostFollowsOfOne,
  receive,
  type Source,
  source,
  sourcesScope,
} from './model'

const noMore = "There can't be any more of these. Remove one first."

/** Checks the rights in the channel that gets the copies: `source` names it. */
const whoReceives: Guard<{ readonly source: OfChannel }, SeenChannel> = (node, { source }, who) =>
  whoManagesChannel(node, source, who)

export const serveFollows = (node: HomeNode) => {
  const { rows } = node
  const copying = copyingOf(node)

  node.change(lendChannel, whoSeesChannel, ({ followId, secretDigest }, { community, channelId, row }, who) => {
    demand(row.kind === 'announcement' && !row.isVoice, 'Only announcement channels can be followed.')
    demand(!row.encrypted, "Only announcement channels that aren't end-to-end encrypted can be followed.")
    const scope = officeScope(community.id)
    demand(isId(followId) && isId(secretDigest) && !rows.find(scope, follower, followId), 'bad follow')
    const fromAccount = rows.list(scope, follower).filter(([, { by }]) => by === who.accountId)
    demand(fromAccount.length < mostFollowersOfOne, noMore)
    const since = rows.latest
    const registered = { channelId, by: who.accountId, secretDigest, since, ofPrivate: isPrivate(row) }
    rows.put(scope, follower, followId, registered)
    return since
  })

  node.change(endLending, evenStrangers, ({ followId }, { communityId }, { accountId }) => {
    const scope = officeScope(communityId)
    if (rows.read(scope, follower, followId)?.by === accountId) rows.remove(scope, follower, followId)
  })

  // when a member has left, the follows end that they set up for channels of this community
  node.onCommitted(member, ({ scope: communityId, id, value }) => {
    const scope = officeScope(communityId)
    const followers = value ? [] : rows.list(scope, follower).filter(([, { by }]) => by === id)
    if (followers.length === 0) return
    node.changes.make(() => followers.map(([followId]) => rows.remove(scope, follower, followId))).catch(console.error)
  })

  node.change(receive, unlessInTimeout(whoReceives), ({ followId, title, source: wanted }, seen, who) => {
    const { community, channelId, row, scope } = seen
    const { origin } = wanted
    demand(row.kind !== 'forum' && !row.isVoice, 'announcements can only go into a text or announcement channel')
    // the rows of a community that was moved here may be forged: check that the profile belongs to the account
    const signer = community.get(profile, origin.followedBy)
    const isGenuine = signer && openProfile(signer).id === origin.followedBy
    const device = isGenuine ? signer.profile.devices.find(({ id }) => id === origin.device) : undefined
    const text = followText(channelScope(origin.communityId, origin.channelId), scope)
    const isOwn = origin.followedBy === who.accountId && origin.device === who.deviceId
    // the owner of a community that moves here also brings follows that other members have set up
    const mayBring = isOwn || community.isOwner(who.accountId)
    const signed = device && isSigned(device.signKey, followPurpose, text, origin.signature)
    demand(mayBring && signed === true, 'a follow must be signed by this device')
    // the ids become part of the address that this node requests
    const areIds = [followId, wanted.secret, origin.communityId, origin.channelId].every(isId)
    demand(areIds && !rows.read(sourcesScope, source, followId) && title.length <= longestTitle, 'bad follow')
    const sources = indexedSources(node)
    const isSameFollow = ({ channelId: into, origin: from }: Source) =>
      into === channelId && from.communityId === origin.communityId && from.channelId === origin.channelId
    demand(!sources.of(community.id).some(([, other]) => isSameFollow(other)), 'This channel follows that one already.')
    // follows that have ended have no source any more, only a row in their channel
    const isFree = sources.of(community.id).length < mostFollows && rows.list(scope, follow).length < mostFollows
    demand(isFree, 'a community can follow at most 50 channels')
    demand(sources.of(origin.followedBy).length < mostFollowsOfOne, noMore)
    rows.put(scope, follow, followId, { title, by: origin.followedBy, hasEnded: false })
    putSource(node, followId, { ...wanted, address: new URL(wanted.address).origin })
  })

  node.remove(core.unfollow, whoManagesChannel, ({ followId }, { scope }) => {
    demand(rows.read(scope, follow, followId) !== undefined, "this channel doesn't follow that one")
    rows.remove(scope, follow, followId)
    const { communityId = '', channelId = '' } = rows.read(sourcesScope, source, followId) ?? {}
    // this one may have ended, and another community may have got the same id since
    if (channelScope(communityId, channelId) === scope) copying.end(followId)
  })

  node.answer(listSources, whoOwns("Only the community's owner can move it."), (_args, { community }) =>
    indexedSources(node)
      .of(community.id)
      .flatMap(([followId, followed]) => {
        const title = rows.read(channelScope(community.id, followed.channelId), follow, followId)?.title
        return title !== undefined ? { followId, title, source: followed } : []
      }),
  )

  node.answer(countFollowers, members, (_args, { community }, who) => {
    const counts = new Map<string, number>()
    for (const [, { channelId }] of rows.list(officeScope(community.id), follower)) {
      counts.set(channelId, (counts.get(channelId) ?? 0) + 1)
    }
    return [...counts]
      .filter(([channelId]) => mayInChannel(community, channelId, who.accountId, ChannelRight.view))
      .map(([channelId, count]) => ({ channelId, count }))
  })
}
