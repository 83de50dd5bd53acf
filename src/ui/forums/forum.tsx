/** The posts of a forum, which can be searched, and filtered by their tags. Posts with the latest activity come first. */
import AddIcon from '@mui/icons-material/AddRounded'
import TagsIcon from '@mui/icons-material/LabelOutlined'
import Button from '@mui/material/Button'
import { observer } from 'mobx-react-lite'
import { useEffect, useId, useRef } from 'react'
import { Virtualizer } from 'virtua'
import type { ForumPostView, ForumTagView } from '../../core_bridge/core'
import { whenWithinText } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { listKeys } from '../../toolkit/list_keys'
import { useViewState } from '../../toolkit/view_state'
import type { ChannelContext } from '../channels/channel_context'
import { kindText } from '../messages/content_kind'
import { plainTextOf } from '../messages/plain_text'
import { ChoiceChip } from '../parts/choice_chip'
import { IconAction } from '../parts/icon_action'
import { SearchField } from '../parts/search_field'
import { UnreadBadge } from '../parts/unread_badge'
import { WhenFetched } from '../parts/when_fetched'
import { TimeoutNotice } from '../people/timeout_notice'
import style from './forum.module.css'
import { ForumState } from './forum_state'

/**
 * Draws a forum from one `ForumState`: the search field is bound to its `query`, the chips set its
 * tag, and its `content` holds posts and tags together. The rows get the tags as well, because a
 * post has only their ids. The dialogs for a new post and for editing tags are imported when they
 * are opened, and lead to a new fetch of `content` only if their result is truthy. Opening a post
 * goes through `home.place`, whose `thread` in turn marks the open row.
 */
const newPost = async (context: ChannelContext, tags: readonly ForumTagView[], done: () => void) => {
  const { showNewPostDialog } = await import('./new_post_dialog')
  if (await showNewPostDialog(context, tags)) done()
}

const editTags = async ({ community, channel }: ChannelContext, done: () => void) => {
  const { showTagsDialog } = await import('./tags_dialog')
  const { communityId } = community
  const { channelId, name } = channel
  if (await showTagsDialog({ communityId, channelId, name })) done()
}

const OpenForum = observer((context: ChannelContext) => {
  const { home, community, channel } = context
  const state = useViewState(() => new ForumState({ communityId: community.communityId, channelId: channel.channelId }))
  const l = useL()
  const { content, tagId, isFiltered } = state
  // A post's id is also the id of its thread, so comparing the two finds the row that is open.
  const { thread } = home.place
  // Empty until the first content is there. The row of chips is then left out, and a new post's
  // dialog that is opened this early gets no tags.
  const tags = content.value?.tags ?? []
  // Only for a forum without search or tag. With a filter, an empty result says that nothing
  // matches, since there may well be other posts.
  const emptyText = channel.canSend ? l.forumEmpty : l.chatEmptyReadOnly
  return (
    <div data-key="forum" className={style.forum}>
      <div className={style.bar}>
        <SearchField
          data-key="forum-search"
          size="small"
          hint={l.forumSearch}
          className={style.search}
          {...bindText(state, 'query')}
        />
        {channel.canManage && (
          <IconAction
            data-key="forum-tags"
            size="medium"
            label={l.forumEditTags}
            onClick={() => editTags(context, () => content.refresh())}
          >
            <TagsIcon />
          </IconAction>
        )}
        {channel.canSend && (
          <Button
            data-key="forum-new-post"
            variant="contained"
            startIcon={<AddIcon />}
            onClick={() => newPost(context, tags, () => content.refresh())}
          >
            {l.forumNewPost}
          </Button>
        )}
      </div>
      {tags.length > 0 && (
        <div className={style.tags}>
          <ChoiceChip
            data-key="forum-tag-all"
            label={l.forumAllTags}
            chosen={tagId === undefined}
            choose={() => state.chooseTag(undefined)}
          />
          {tags.map(({ id, name }) => (
            <ChoiceChip
              key={id}
              data-key={`forum-tag-${id}`}
              label={name}
              chosen={tagId === id}
              choose={() => state.chooseTag(id)}
            />
          ))}
        </div>
      )}
      <WhenFetched fetched={content}>
        {({ posts }) =>
          posts.length === 0 ? (
            <p role="status" className={style.empty}>
              {isFiltered ? l.forumNoMatch : emptyText}
            </p>
          ) : (
            <div className={style.posts} {...listKeys}>
              <Virtualizer as="ul" item="li" data={posts}>
                {(post) => (
                  <div key={post.id} className={style.row}>
                    <Post
                      post={post}
                      tags={tags}
                      isOpen={thread === post.id}
                      onOpen={() => home.place.openThread(post.id)}
                    />
                  </div>
                )}
              </Virtualizer>
            </div>
          )
        }
      </WhenFetched>
      {community.timeoutUntil > Date.now() && (
        <div className={style.timeout}>
          <TimeoutNotice home={home} communityId={community.communityId} until={community.timeoutUntil} />
        </div>
      )}
    </div>
  )
})

interface PostProps {
  readonly post: ForumPostView
  readonly tags: readonly ForumTagView[]
  readonly isOpen: boolean
  readonly onOpen: () => void
}

/**
 * One row of the list. It is a single button with a label of its own, which replaces its content
 * for screen readers; tags, replies and last activity are therefore tied to it as a description,
 * through an id that is unique to each row.
 */
const Post = ({ post, tags, isOpen, onOpen }: PostProps) => {
  const l = useL()
  const { id, text, kind, author, replies, lastActivity, callCount: unreadMentions } = post
  // An empty `kind` marks a post whose content can't be shown; its title gets a different style.
  const canRead = kind !== ''
  // Takes the first text that isn't empty: the title without formatting, then the name of the kind
  // of content, then the words for a missing message.
  const title = plainTextOf(post.title) || kindText(l, kind) || l.pinsMessageMissing
  // Ids without a matching tag, or whose tag has an empty name, disappear, because `flatMap` drops
  // the empty array. With only 1 'Roses' known, the ids [1, 3] give ['Roses'].
  const tagNames = post.tags.flatMap((tagId) => tags.find((tag) => tag.id === tagId)?.name || [])
  const row = useRef<HTMLButtonElement>(null)
  const facts = useId()
  // The work is in the cleanup, which runs when `isOpen` turns from true to false, and also when
  // an open row is removed. Rows that aren't open return early and so have nothing to clean up.
  useEffect(() => {
    if (!isOpen) return undefined
    // Kept in a variable because React may already have set the ref to null when the cleanup runs.
    const button = row.current
    // The body is the active element when the focused one has been removed from the page. If the
    // person has moved the focus elsewhere, it stays there. The check waits for a timeout so that
    // the closing thread can leave the page first; checked at once, the focus could still be
    // inside it.
    const focusIfNothingElse = () => document.activeElement === document.body && button?.focus()
    // runs when the post's thread is closed: its row gets the focus back
    return () => void setTimeout(focusIfNothingElse)
  }, [isOpen])
  return (
    <button
      ref={row}
      type="button"
      data-row
      data-key={`forum-post-${id}`}
      tabIndex={-1}
      aria-current={isOpen || undefined}
      aria-label={l.forumOpenPost(title)}
      aria-describedby={facts}
      className={style.post}
      onClick={onOpen}
    >
      <span className={style.heading}>
        <span className={canRead ? style.title : style.missing}>{title}</span>
        <UnreadBadge count={unreadMentions} mentions={unreadMentions} />
      </span>
      {text !== '' && <span className={style.text}>{plainTextOf(text)}</span>}
      <span id={facts} className={style.facts}>
        {tagNames.map((name) => (
          <span key={name} className={style.tag}>
            {name}
          </span>
        ))}
        <span>{l.forumReplies(replies)}</span>
        <span>{l.forumLastActivity({ lead: author, time: whenWithinText(l, lastActivity) })}</span>
      </span>
    </button>
  )
}

/** The `key` makes a new view for each forum, so that the search in the last one doesn't stay. */
export const Forum = observer((context: ChannelContext) => <OpenForum key={context.home.place.key} {...context} />)
