/** Forums: posts under tags, each with its thread. */
import { asyncOperation } from '../operations'
import { list, nothing, optional, record, text, u32, u64, type Value } from '../wire'

export const ForumPostView = record('ForumPostView', {
  id: text, // own id of the post
  title: text, // title; may be empty
  text: text, // preview of the text; may be empty
  kind: text, // what it is besides its text, such as "picture"; empty: the person can't read the post
  author: text, // the author's name
  tags: list(u32), // ids of the post's tags
  replies: u32, // number of replies
  created: u64, // time of creation, milliseconds since 1970; not read
  lastActivity: u64, // time of the last activity, milliseconds since 1970
  callCount: u32, // number of unread messages there that call the user
})
export type ForumPostView = Value<typeof ForumPostView>

export const ForumTagView = record('ForumTagView', {
  id: u32, // own id of the tag
  name: text, // name
})
export type ForumTagView = Value<typeof ForumTagView>

export const forumPosts = asyncOperation(
  103,
  { communityId: text, channelId: text, tagId: optional(u32), query: text },
  list(ForumPostView),
)
export const forumTags = asyncOperation(104, { communityId: text, channelId: text }, list(ForumTagView))
export const postForumThread = asyncOperation(
  208,
  { communityId: text, channelId: text, title: text, text: text, tagIds: list(u32) },
  nothing,
)
export const setForumTags = asyncOperation(
  272,
  // the whole set, new tags without an id; "known" are the tags as they were when somebody began to edit them
  {
    communityId: text,
    channelId: text,
    tagIds: list(optional(u32)),
    tagNames: list(text),
    known: list(ForumTagView),
  },
  nothing,
)
