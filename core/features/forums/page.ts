/**
 * Serves forums: posts with a title and tags, each with its own replies. A post is a message whose first line is the title.
 * Nodes can't read it, so the page copies the whole forum, and lists, filters and searches it itself.
 */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { encode } from '../../../src/core_bridge/wire'
import { nameIn } from '../../model/names'
import { Content, message, textContent } from '../../model/rows'
import type { Said } from '../../model/said'
import { threadWith } from '../../model/threads'
import type { ChannelCopy } from '../../page/channel_copy'
import { forwardToCommunity } from '../../page/forward'
import { contentAsText, quotedKind } from '../../page/records/attached'
import { withNames } from '../../page/records/people'
import type { Session } from '../../page/session'
import { mentionsMe, unreadIn } from '../../page/unread'
import { checkText } from '../messages/page'
import { forumTag, longestTitle } from './model'

interface Thread {
  /** Undefined if this person can't read the first message: somebody who joined later may see only its replies. */
  post: Said | undefined
  /**
   * Counts the replies that this page has a copy of, withdrawn ones and those of blocked people
   * included.
   */
  replies: number
  newest: Said
}

/**
 * Groups the channel's messages by thread in one pass. The order of `after(0)` matters: `newest`
 * is set only when a thread is first met, and isn't compared by time.
 */
const threadsIn = (channel: ChannelCopy): ReadonlyMap<string, Thread> => {
  const threads = new Map<string, Thread>()
  // newest first, so a thread begins here with its newest message
  for (const said of channel.after(0)) {
    // A post has an empty `threadId` and gives the thread its id; a reply names that id. Both
    // therefore end up in the same entry, whichever is met first.
    const isPost = said.threadId === ''
    const id = isPost ? said.id : said.threadId
    const thread = threads.get(id) ?? { post: undefined, replies: 0, newest: said }
    if (isPost) thread.post = said
    else thread.replies++
    threads.set(id, thread)
  }
  return threads
}

/**
 * A thread with replies stays in the list even if its post is withdrawn, missing or from somebody
 * who is blocked; `postView` then leaves the title and text empty. Without replies, there has to
 * be a post that may be shown.
 */
const isShown = (session: Session, { post, replies }: Thread) =>
  replies > 0 || (post !== undefined && !post.withdrawn && !session.isBlocked(post.authorId))

type Post = Omit<core.ForumPostView, 'callCount'>

const postView = (session: Session, { community }: ChannelCopy, id: string, thread: Thread): Post => {
  const { post, replies, newest } = thread
  const isReadable = post && !post.withdrawn && !post.unreadable && !session.isBlocked(post.authorId)
  // The first line is the title and the others are the text. If the post can't be shown, both stay
  // empty, and so do the tags, which means that a search for a word or a tag leaves the thread
  // out.
  const [title = '', ...lines] = isReadable ? withNames(community, contentAsText(post.content)).trim().split('\n') : []
  return {
    id,
    title,
    text: lines.join('\n').trim(),
    kind: isReadable ? quotedKind(post.content) : '',
    author: nameIn(community, (post ?? newest).authorId),
    tags: isReadable ? post.content.tags : [],
    replies,
    created: session.toPageTime(community.id, (post ?? newest).sentAt),
    lastActivity: session.toPageTime(community.id, newest.sentAt),
  }
}

/** About two lines in a wide window. */
const longestPreview = 400

/**
 * The first line break in a message ends its title, so breaks in a typed title have to become
 * spaces: "  Two\nlines " becomes "Two lines".
 */
const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

export const serveForums = (table: OperationTable<Session>) => {
  forwardToCommunity(table, core.setForumTags)

  table.serve(core.forumTags, ({ communityId, channelId }, session) => {
    const { channel } = session.channel(communityId, channelId)
    // Rows have their ids as text. They are sorted as numbers, since as text 10 would come before
    // 2.
    return [...channel.rows.all(forumTag)]
      .map(([id, { name }]) => ({ id: Number(id), name }))
      .sort((a, b) => a.id - b.id)
  })

  table.serve(core.forumPosts, async ({ communityId, channelId, tagId, query }, session) => {
    const { node, channel } = session.channel(communityId, channelId)
    // The search below sees only what has been copied to this page, so the older messages are
    // asked for without a limit first.
    await session.waitBriefly(communityId, node.copyBack(channel, Number.POSITIVE_INFINITY))
    // An empty query leaves no words, and `every` is then true for each post.
    const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean)
    const isWanted = ({ title, text, tags }: Post) => {
      const searched = `${title}\n${text}`.toLocaleLowerCase()
      return (tagId === undefined || tags.includes(tagId)) && words.every((word) => searched.includes(word))
    }
    // Unread messages that mention this person are counted under the post they belong to, by the
    // same ids as in `threadsIn`, so that the two can be joined below.
    const callCounts = new Map<string, number>()
    for (const said of unreadIn(session, node, channel)) {
      const postId = threadWith(channel, said)
      if (mentionsMe(session, channel, said)) callCounts.set(postId, (callCounts.get(postId) ?? 0) + 1)
    }
    // The order of steps matters: posts are filtered by their whole text and only then cut to the
    // preview, so a word after the first 400 characters is still found. The latest activity comes
    // first, so a reply moves an old post up.
    return [...threadsIn(channel)]
      .filter(([, thread]) => isShown(session, thread))
      .map(([id, thread]) => postView(session, channel, id, thread))
      .filter(isWanted)
      .sort((a, b) => b.lastActivity - a.lastActivity)
      .map((post) => ({
        ...post,
        text: post.text.slice(0, longestPreview),
        callCount: callCounts.get(post.id) ?? 0,
      }))
  })

  table.serve(core.postForumThread, async ({ communityId, channelId, title, text, tagIds }, session) => {
    const place = session.channel(communityId, channelId)
    const heading = oneLine(title)
    if (heading === '' || heading.length > longestTitle) throw new CoreError("A post's title is 1 to 100 characters.")
    // The second `trim` removes the line break that would be left after the title when there is no
    // text.
    const whole = `${heading}\n${text.trim()}`.trim()
    checkText(session, place, { text: whole })
    // Repeated tags are kept once, and tags without a row in this forum are dropped, such as one
    // that was removed while the dialog was open: [1, 7, 1] becomes [1] if there is no tag 7.
    const tags = [...new Set(tagIds)].filter((id) => place.channel.rows.get(forumTag, String(id)))
    const content = encode(Content, { ...textContent(whole), tags })
    const post = { community: place.community, channelId, belongsTo: '', kind: message.number, content }
    // The key is made of the channel, the tags and the whole text. Sending the same post again
    // gives the same key, while a change to the title, text or tags gives another.
    await place.node.writeOnce(`post/${channelId}/${tags}/${whole}`, post)
  })
}
