/** Announcement channels that other communities follow. */
import { asyncOperation } from '../operations'
import { bool, list, nothing, record, text, u32, type Value } from '../wire'

export const FollowTargetView = record('FollowTargetView', {
  communityId: text, // community that can receive the announcements
  communityName: text,
  channelId: text, // channel that can receive the announcements
  channelName: text,
})
export type FollowTargetView = Value<typeof FollowTargetView>

export const FollowersView = record('FollowersView', {
  channelId: text, // the community's announcement channel
  count: u32, // number of channels that follow it
})
export type FollowersView = Value<typeof FollowersView>

export const FollowingView = record('FollowingView', {
  id: text,
  channelId: text, // this community's channel that receives the announcements
  channelName: text,
  title: text, // name of the followed channel; may be empty
  followedBy: text, // name of the person who set up the follow
  hasEnded: bool, // the followed channel sends no more announcements
})
export type FollowingView = Value<typeof FollowingView>

export const FollowsView = record('FollowsView', {
  following: list(FollowingView), // announcement channels that this community follows
  followers: list(FollowersView), // follower counts of this community's announcement channels
})
export type FollowsView = Value<typeof FollowsView>

export const followChannel = asyncOperation(
  100,
  { communityId: text, channelId: text, targetCommunityId: text, targetChannelId: text },
  nothing,
)
export const followTargets = asyncOperation(101, { communityId: text }, list(FollowTargetView))
export const follows = asyncOperation(102, { communityId: text }, FollowsView)
export const unfollow = asyncOperation(368, { communityId: text, channelId: text, followId: text }, nothing)
