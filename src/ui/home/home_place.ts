/** What is open on the home screen: a community or conversation, its channel, and a thread. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import type { ChannelView, CommunityView, LineView } from '../../core_bridge/core'
import { CommunityEmojis } from '../emoji/community_emojis'
import { emojiDrawer } from '../emoji/emoji_picture'
import type { MessageListState } from '../message/message_list_state'
import { HomePart } from './home_part'

const pageOfLines = 100

export class HomePlace extends HomePart {
  @observable accessor community: string | undefined = undefined
  @observable accessor channel: string | undefined = undefined
  /** The panel lists conversations instead of a community's channels. */
  @observable accessor inDirect = false
  /** The message whose thread is open. */
  @observable accessor thread: string | undefined = undefined
  /** What keeps news from coming, in the channel's header. */
  @observable accessor notice: string | undefined = undefined
  /** How many of the channel's newest lines are asked for. */
  @observable accessor pageSize = pageOfLines
  /** The message that a jump leads to: the list brings it into view and marks it for a moment. */
  @observableRef accessor highlight: { readonly messageId: string } | undefined = undefined
  /** The message list while it is on the screen, set by itself. */
  list: MessageListState | undefined
  #fading: (() => void) | undefined
  #jumping = false

  @computed get currentCommunity(): CommunityView | undefined {
    return this.home.data.communities.find(({ communityId }) => communityId === this.community)
  }

  @computed get currentChannel(): ChannelView | undefined {
    return this.currentCommunity?.channels.find(({ channelId }) => channelId === this.channel)
  }

  /** Draws the open community's own emoji. */
  @computed get emojiOf() {
    const { community = '' } = this
    const view = CommunityEmojis.view(community)
    return view && emojiDrawer(community, view)
  }

  /** Names the open channel among all channels. */
  @computed get key() {
    return this.community !== undefined && this.channel !== undefined ? `${this.community}/${this.channel}` : undefined
  }

  /** Lists the conversations; the open chat stays. */
  showDirect() {
    this.inDirect = true
  }

  async openConversation(conversationId: string) {
    await this.open(conversationId, undefined, { inDirect: true })
  }

  async openCommunity(communityId: string) {
    await this.open(communityId, undefined, { inDirect: false })
  }

  async openChannel(channelId: string) {
    if (this.community !== undefined) await this.open(this.community, channelId, { inDirect: this.inDirect })
  }

  /**
   * Everything that belongs to the open channel changes with it at once; what the core knows follows. Without a channel the
   * one that is open there stays, or the community's first is opened.
   */
  async open(community: string, channel: string | undefined, { inDirect }: { inDirect: boolean }) {
    const known = this.home.data.communities.find(({ communityId }) => communityId === community)
    const open = community === this.community ? this.channel : undefined
    runInAction(() => {
      this.inDirect = inDirect
      this.settle(community, channel ?? pickChannel(known, open))
      if (channel !== undefined || inDirect) this.home.closeDrawers()
    })
    await this.home.data.reload()
  }

  /** Where the screen is after a reload, which picks a channel where none is open or the open one has gone. */
  settle(community: string | undefined, channel: string | undefined) {
    if (community === this.community && channel === this.channel) return
    this.community = community
    this.channel = channel
    this.thread = undefined
    this.pageSize = pageOfLines
  }

  openThread(messageId: string) {
    this.thread = messageId
  }

  /** The chat that it stood in place of is seen again, with what came meanwhile. */
  closeThread() {
    this.thread = undefined
    this.home.data.reload()
  }

  /** Asks for more of the past, when the reader comes near its end. */
  async showOlder() {
    const { data } = this.home
    if (!data.hasMore || data.loadingMore) return
    this.pageSize *= 2
    await data.loadMore()
  }

  /** Back at the newest messages the long page isn't needed any more, unless a jump into the past has just begun there. */
  atNewest() {
    if (!this.#jumping) this.pageSize = pageOfLines
  }

  /** Brings a message into view and marks it for a moment; false when it isn't there. */
  jumpTo(messageId: string) {
    return this.#jumpTo(({ id }) => id === messageId)
  }

  /** The same for a message that was found by a search, which tells no more than when it was sent. */
  jumpToTime(sentAt: number) {
    return this.#jumpTo((line) => line.sentAt === sentAt)
  }

  async #jumpTo(isWanted: (line: LineView) => boolean) {
    this.#jumping = true
    this.#fading?.()
    const line = await this.#load(isWanted)
    this.highlight = line && { messageId: line.id }
    this.#fading = this.after(1600, () => {
      this.highlight = undefined
      this.#jumping = false
    })
    return line !== undefined
  }

  /** Asks for ever more of the past until the message is among it. */
  async #load(isWanted: (line: LineView) => boolean) {
    const { key } = this
    const { data } = this.home
    let before = 0
    while (!data.lines.some(isWanted) && data.hasMore && data.lines.length > before && key === this.key) {
      before = data.lines.length
      this.pageSize *= 2
      await data.loadMore()
    }
    return key === this.key ? data.lines.find(isWanted) : undefined
  }
}

/** The open channel, or where a community is entered: "general", else the first that the person sees. */
export const pickChannel = (community: CommunityView | undefined, open: string | undefined) => {
  if (!community) return undefined
  if (community.channels.some(({ channelId }) => channelId === open)) return open
  const seen = community.channels.filter(({ canView }) => canView)
  return (seen.find(({ name }) => name === 'general') ?? seen[0])?.channelId
}
