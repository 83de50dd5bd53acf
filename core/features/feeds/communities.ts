/** Communities and conversations as the application shows them. */

import type { ChannelView, CommunityView } from '../../../src/core_bridge/core'
import {
  ChannelRight,
  type Community,
  categoriesInOrder,
  channelsInOrder,
  directPair,
  isAwayChannel,
  isOnServer,
  isPrivate,
  isSparedSlowMode,
  may,
  mayManageChannel,
  mayReadLog,
  permissionsOf,
  permsOf,
  presentRights,
  serverCanRead,
} from '../../model/community'
import { channelScope } from '../../model/kind'
import { nameIn } from '../../model/names'
import { raidPauseSeconds } from '../../model/protection'
import { awayChannel, type Channel, channel, invited, member } from '../../model/rows'
import type { ChannelCopy } from '../../page/channel_copy'
import type { NodeClient } from '../../page/node_client'
import { initialsOf } from '../../page/records/people'
import type { CommunityPlace, Session } from '../../page/session'
import { groupNames } from '../conversations/group_name'
import { declined } from '../conversations/model'
import { invitationsLastMs } from '../invitations/model'
import { findBot } from '../people/finding'
import { pin } from '../pins/model'

/** Whether a conversation is with a bot on the server that hasn't joined yet: it will read the messages that wait for it. */
const serverWillRead = (session: Session, community: Community) =>
  directPair(community).some((userId) => {
    if (community.get(member, userId)) return false
    const bot = findBot(session, userId)
    return bot !== undefined && isOnServer(bot)
  })

const channelView = (session: Session, node: NodeClient, channel: ChannelCopy, row: Channel): ChannelView => {
  const { community, channelId } = channel
  const { me } = session
  const rights = presentRights(community, channelId, me, session.now(community.id))
  const has = (right: number) => (rights & right) !== 0
  const { unread, calls: mentions, callingThread } = session.unread.of(node, channel)
  const isSlowed = !isSparedSlowMode(community, channelId, me)
  const raidPause = isSlowed ? raidPauseSeconds(community, me, session.now(community.id)) : 0
  const slowModeSeconds = Math.max(row.slowModeSeconds, raidPause)
  return {
    channelId,
    name: row.name,
    encrypted: row.encrypted,
    isPrivate: isPrivate(row),
    // nodes send pages no other channels, and every message is sealed for all devices that may read it
    canView: true,
    hasKeys: true,
    slowModeSeconds,
    slowModeApplies: slowModeSeconds > 0 && isSlowed,
    canManage: mayManageChannel(community, channelId, me),
    unreadCount: unread,
    mentionCount: mentions,
    isVoice: row.isVoice,
    topic: row.topic,
    categoryId: row.categoryId,
    pinCount: channel.rows.all(pin).size,
    canSend: has(ChannelRight.send),
    canReact: has(ChannelRight.react),
    canAttach: has(ChannelRight.attach),
    canConnect: has(ChannelRight.connect),
    canSpeak: has(ChannelRight.speak),
    isAfk: isAwayChannel(community, channelId),
    serverCanRead: serverCanRead(community, channelId) || serverWillRead(session, community),
    kind: row.kind,
    callingThread,
    canMentionEveryone: has(ChannelRight.mentionEveryone),
  }
}

/** All people of a conversation but the user: members first, then those who were only invited. */
const others = (community: Community, me: string) => {
  const people = [...community.all(member).keys(), ...community.all(invited).keys(), ...directPair(community)]
  return [...new Set(people)].filter((userId) => userId !== me)
}

/**
 * Names of invited people who haven't come yet. In a group these are the people that the user has invited, or all if the user
 * is alone there, until their invitations expire.
 */
const pendingNames = (session: Session, community: Community) => {
  const oldest = session.now(community.id) - invitationsLastMs
  const isAlone = community.all(member).size === 1
  return [...community.all(invited)]
    .filter(([, { by, at }]) => community.about?.kind === 'direct' || ((by === session.me || isAlone) && at > oldest))
    .map(([userId]) => nameIn(community, userId))
    .sort()
}

/**
 * Only communities get their names from the node. It could swap the names of two conversations, and people would write to the
 * wrong one.
 */
export const communityName = (session: Session, community: Community) =>
  (community.about?.kind === 'community' && community.about.name) ||
  groupNames(session).of(community) ||
  others(community, session.me)
    .map((userId) => nameIn(community, userId))
    .join(', ')

/** Communities in the order in which the user joined them, then conversations, those with the newest messages first. */
export const inOrder = ({ me }: Session, places: readonly CommunityPlace[]) => {
  const joinedAt = ({ community }: CommunityPlace) => community.get(member, me)?.joinedAt ?? 0
  const latestAt = (place: CommunityPlace) => {
    const { node, community } = place
    const channels = [...community.all(channel).keys()].map((id) => channelScope(community.id, id))
    return Math.max(
      joinedAt(place),
      ...channels.map((scope) => node.copy.channels.get(scope)?.copiedRange.newestAt ?? 0),
    )
  }
  // the numbers of communities are below those of all conversations
  const order = (place: CommunityPlace) =>
    place.community.about?.kind === 'community' ? joinedAt(place) - Number.MAX_SAFE_INTEGER : -latestAt(place)
  return places
    .map((place) => ({ place, order: order(place) }))
    .sort((a, b) => a.order - b.order)
    .map(({ place }) => place)
}

export const communityView = (session: Session, { node, community }: CommunityPlace): CommunityView => {
  const { me } = session
  const kind = community.about?.kind ?? 'community'
  const isCommunity = kind === 'community'
  const name = communityName(session, community)
  const channels = channelsInOrder(community).flatMap(([channelId, row]) => {
    const channel = node.copy.channels.get(channelScope(community.id, channelId))
    return channel ? channelView(session, node, channel, row) : []
  })
  const sum = (count: (channel: ChannelView) => number) => channels.reduce((all, channel) => all + count(channel), 0)
  return {
    communityId: community.id,
    name,
    initials: initialsOf(name),
    serverAddress: node.copy.address,
    memberCount: node.copy.memberCount(community),
    canManage: isCommunity && may(community, me, 'manageChannels'),
    channels,
    kind,
    userIds: isCommunity ? [] : others(community, me),
    pendingNames: isCommunity ? [] : pendingNames(session, community),
    declined: [...community.all(declined)].map(([id, { reason }]) => ({ id, name: nameIn(community, id), reason })),
    isOwner: community.isOwner(me),
    unreadCount: sum(({ unreadCount }) => unreadCount),
    mentionCount: sum(({ mentionCount }) => mentionCount),
    categories: categoriesInOrder(community).map(([id, category]) => ({ categoryId: Number(id), name: category.name })),
    canReadLog: isCommunity && mayReadLog(community, me),
    idleMinutes: community.get(awayChannel, '')?.minutes ?? 0,
    // a timeout ends for somebody who becomes the owner
    timeoutUntil: community.isOwner(me)
      ? 0
      : session.toPageTime(community.id, community.get(member, me)?.timeoutUntil ?? 0),
    perms: permsOf(permissionsOf(community, me)),
  }
}
