/** The posts of a forum that match the present search and tag. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'
import type { ChannelIds } from '../messages/message_ids'

interface ForumContent {
  readonly tags: readonly core.ForumTagView[]
  readonly posts: readonly core.ForumPostView[]
}

export class ForumState extends ViewState {
  @observable accessor query = ''
  /** If undefined, posts are shown whatever their tags. */
  @observable accessor tagId: number | undefined = undefined
  readonly content = new Fetched<ForumContent>(() => this.#fetch())

  constructor(private readonly channel: ChannelIds) {
    super()
  }

  override start() {
    this.content.load()
    this.react(
      () => [this.query, this.tagId],
      () => this.content.load(),
    )
    const { communityId } = this.channel
    const onEvent = (event: string) => {
      // the id of the community in which something has changed, or empty if anything may have
      if (event === communityId || event === '') this.content.refresh()
    }
    this.own(core.eventStream({ onEvent }))
  }

  get isFiltered() {
    return this.query.trim() !== '' || this.tagId !== undefined
  }

  /** Choosing the same tag again shows all posts. */
  chooseTag(tagId: number | undefined) {
    this.tagId = tagId === this.tagId ? undefined : tagId
  }

  async #fetch() {
    const { channel, query, tagId } = this
    const [tags, posts] = await Promise.all([core.forumTags(channel), core.forumPosts({ ...channel, query, tagId })])
    // somebody has removed the tag, so it can't be a filter any more
    if (tagId !== undefined && this.tagId === tagId && !tags.some(({ id }) => id === tagId)) this.tagId = undefined
    return { tags, posts }
  }
}
