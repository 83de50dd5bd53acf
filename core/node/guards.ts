/**
 * Who may ask a node for what. Each operation names a guard. The guard refuses everybody else, and looks up the community,
 * channel or member in question. The handler gets what was found instead of the ids, so that it can't look up anything that the
 * guard hasn't checked.
 *
 * A guard is a function, so bots and other parts of the node can call it too.
 */
import type { Refusal } from '../../src/core_bridge/native_core'
import {
  ChannelRight,
  type Community,
  isInTimeout,
  may,
  mayActOn,
  mayInChannel,
  mayManageChannel,
  type Permission,
} from '../model/community'
import { channelScope } from '../model/kind'
import { type Channel, channel, invited, type Member, member } from '../model/rows'
import { communityMoved } from '../protocol/moving_operations'
import type { SignedIn } from './connection'
import type { HomeNode } from './home_node'
import { demand, inTimeout, noChannel, refuse } from './rules'

export type Guard<Asked, Found> = (node: HomeNode, asked: Asked, who: SignedIn) => Found

export interface OfCommunity {
  readonly communityId: string
}
export interface OfChannel extends OfCommunity {
  readonly channelId: string
}
export interface OfMember extends OfCommunity {
  readonly userId: string
}

export interface Inside {
  readonly community: Community
}
export interface SeenChannel extends Inside {
  readonly channelId: string
  readonly row: Channel
  readonly scope: string
}
export interface OtherMember extends Inside {
  readonly userId: string
  readonly row: Member
}

/**
 * Everybody with an account. This doesn't compile for an operation that names a community: it needs a guard that checks who is
 * in it.
 */
export const anybody: Guard<object & { readonly communityId?: never; readonly conversationId?: never }, SignedIn> = (
  _node,
  _asked,
  who,
) => who

/**
 * Everybody, also those who aren't in the community. A conversation is found only for its own people: its id follows from
 * theirs, so others could otherwise find out who talks with whom.
 */
export const evenStrangers: Guard<OfCommunity, { readonly communityId: string; readonly community?: Community }> = (
  { communities },
  { communityId },
  { accountId },
) => {
  const community = communities.find(communityId)
  const mayFind =
    community?.about?.kind === 'community' || community?.get(member, accountId) || community?.get(invited, accountId)
  return mayFind ? { communityId, community } : { communityId }
}

/**
 * The members of a community or conversation of which this node is the keeper. All others get the same refusal, whether it
 * exists or not.
 */
export const members: Guard<OfCommunity, Inside> = ({ communities }, { communityId }, { accountId }) => {
  const community = communities.find(communityId)
  // another device of the account may have followed the community to its new node already
  if (!community?.get(member, accountId))
    return refuse(communities.goneTo(communityId) ? communityMoved : 'unknown community')
  demand(!community.about?.keptBy, communityMoved)
  return { community }
}

/** A community's members with a permission. */
export const whoMay =
  (permission: Permission, otherwise?: Refusal): Guard<OfCommunity, Inside> =>
  (node, asked, who) => {
    const { community } = members(node, asked, who)
    demand(may(community, who.accountId, permission), otherwise)
    return { community }
  }

/** The owner of a community. In a conversation nobody is the owner, not even the person who started it. */
export const whoOwns =
  (otherwise: Refusal): Guard<OfCommunity, Inside> =>
  (node, asked, who) => {
    const { community } = members(node, asked, who)
    demand(community.about?.kind === 'community' && community.isOwner(who.accountId), otherwise)
    return { community }
  }

/** Members with a permission that lets them act on another member, who must have a lower rank. */
export const whoMayActOn =
  (permission: Permission, otherwise?: Refusal): Guard<OfMember, OtherMember> =>
  (node, asked, who) => {
    const { community } = members(node, asked, who)
    const { userId } = asked
    demand(mayActOn(community, who.accountId, userId, permission), otherwise)
    return { community, userId, row: community.get(member, userId) ?? refuse('not a member') }
  }

export const whoSeesChannel: Guard<OfChannel, SeenChannel> = (node, asked, who) => {
  const { community } = members(node, asked, who)
  const { channelId } = asked
  const row = community.get(channel, channelId)
  if (!row || !mayInChannel(community, channelId, who.accountId, ChannelRight.view)) return refuse(noChannel)
  return { community, channelId, row, scope: channelScope(community.id, channelId) }
}

export const whoManagesChannel: typeof whoSeesChannel = (node, asked, who) => {
  const seen = whoSeesChannel(node, asked, who)
  demand(mayManageChannel(seen.community, seen.channelId, who.accountId))
  return seen
}

/** The same people except those in a timeout. They can't write anything that others see, be it a name, a topic or a picture. */
export const unlessInTimeout =
  <Asked, Found extends Inside>(guard: Guard<Asked, Found>): Guard<Asked, Found> =>
  (node, asked, who) => {
    const found = guard(node, asked, who)
    demand(!isInTimeout(found.community, who.accountId, Date.now()), inTimeout)
    return found
  }
