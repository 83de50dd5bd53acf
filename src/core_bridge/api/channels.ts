/** Forums, announcement channels with their followers, and events. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, i64, list, nothing, optional, record, text, u32, u64, type Value } from '../wire'

export const ForumPostView = record('ForumPostView', {
  id: text, // own id of the post
  title: text, // title
  text: text, // preview of the text; may be empty
  unused4: text,
  author: text, // the author's name
  tags: list(u32), // ids of the post's tags
  replies: u32, // number of replies
  created: u64, // time of creation, milliseconds since 1970; not read
  lastActivity: u64, // time of the last activity, milliseconds since 1970
})
export type ForumPostView = Value<typeof ForumPostView>

export const ForumTagView = record('ForumTagView', {
  id: u32, // own id of the tag
  name: text, // name
})
export type ForumTagView = Value<typeof ForumTagView>

export const FollowTargetView = record('FollowTargetView', {
  communityId: text, // community that can receive the announcements
  communityName: text, // its name
  channelId: text, // channel that can receive the announcements
  channelName: text, // its name
})
export type FollowTargetView = Value<typeof FollowTargetView>

export const FollowersView = record('FollowersView', {
  channelId: text, // the community's announcement channel
  count: u32, // number of channels that follow it
})
export type FollowersView = Value<typeof FollowersView>

export const FollowingView = record('FollowingView', {
  id: text, // own id of the follow
  channelId: text, // own channel that receives the announcements
  channelName: text, // that channel's name
  title: text, // name of the followed channel; may be empty
  followedBy: text, // name of who set up the follow
})
export type FollowingView = Value<typeof FollowingView>

export const FollowsView = record('FollowsView', {
  following: list(FollowingView), // announcement channels that this community follows
  followers: list(FollowersView), // follower counts of this community's announcement channels
})
export type FollowsView = Value<typeof FollowsView>

export const deleteEvent = asyncOperation(69, { communityId: text, eventId: text }, nothing)
export const eventCover = asyncOperation(89, { communityId: text, eventId: text }, bytes)
export const followChannel = asyncOperation(
  100,
  { communityId: text, channelId: text, targetCommunityId: text, targetChannelId: text },
  nothing,
)
export const followTargets = asyncOperation(101, { communityId: text }, list(FollowTargetView))
export const follows = asyncOperation(102, { communityId: text }, FollowsView)
export const forumPosts = asyncOperation(
  103,
  { communityId: text, channelId: text, tagId: optional(u32), query: text },
  list(ForumPostView),
)
export const forumTags = asyncOperation(104, { communityId: text, channelId: text }, list(ForumTagView))
export const maxCategoryName = syncOperation(156, {}, u32)
export const maxTopic = syncOperation(164, {}, u32)
export const mayManageEvents = asyncOperation(166, { communityId: text }, bool)
export const postForumThread = asyncOperation(
  208,
  { communityId: text, channelId: text, title: text, text: text, tagIds: list(u32) },
  nothing,
)
export const renameChannel = asyncOperation(229, { communityId: text, channelId: text, name: text }, nothing)
export const saveEvent = asyncOperation(
  242,
  {
    communityId: text,
    eventId: optional(text),
    title: text,
    description: text,
    place: text,
    channelId: optional(text),
    start: i64,
    end: optional(i64),
    cover: optional(bytes),
    coverRemoved: bool,
  },
  text,
)
export const setChannelTopic = asyncOperation(266, { communityId: text, channelId: text, topic: text }, nothing)
export const setEventInterest = asyncOperation(270, { communityId: text, eventId: text, meInterested: bool }, nothing)
export const setForumTags = asyncOperation(
  272,
  { communityId: text, channelId: text, tagIds: list(optional(u32)), tagNames: list(text) },
  nothing,
)
export const unfollow = asyncOperation(368, { communityId: text, channelId: text, followId: text }, nothing)
