/** Forums: posts with tags, each with a thread of replies. */
import { asyncOperation } from '../operations'
import { list, nothing, optional, record, text, u32, u64, type Value } from '../wire'

export const ForumPostView = record('ForumPostView', {
  id: text,
  title: text, // title; may be empty
  text: text, // preview of the text; may be empty
  kind: text, // what the post has besides text, such as "picture"; empty: the user can't read it
  author: text, // the author's name
  tags: list(u32), // ids of the post's tags
  replies: u32, // number of replies
  created: u64, // time of creation, milliseconds since 1970; no screen shows it
  lastActivity: u64, // time of the last activity, milliseconds since 1970
  callCount: u32, // number of unread mentions of the user, and replies to them, in the post's thread
})
export type ForumPostView = Value<typeof ForumPostView>

export const ForumTagView = record('ForumTagView', {
  id: u32,
  name: text,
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
  // `tagIds` and `tagNames` list all tags, new ones without an id. `known` lists the tags as they were before the user edited
  // them, and so shows what others have changed since.
  {
    communityId: text,
    channelId: text,
    tagIds: list(optional(u32)),
    tagNames: list(text),
    known: list(ForumTagView),
  },
  nothing,
)
