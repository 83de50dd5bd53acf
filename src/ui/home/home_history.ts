/** The messages of the open channel: its newest ones, more of the past as somebody reads there, and jumps into it. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { channelKey } from '../messages/message_ids'
import { type MessageListState, markedFor } from '../messages/message_list_state'
import { Feed } from './feed'
import { HomePart } from './home_part'

/** How many are asked for at first. */
const pageOfLines = 100

/** The newest lines of the channels that were open last: going back to one shows them at once. */
const rememberedChannels = 8

const nothing: readonly never[] = []

export class HomeHistory extends HomePart {
  @observable accessor hasMore = false
  @observable accessor loadingMore = false
  /** The message that a jump leads to: the list brings it into view and marks it for a moment. */
  @observableRef accessor highlight: { readonly messageId: string } | undefined = undefined
  @observableRef private accessor recentLines: ReadonlyMap<string, readonly core.LineView[]> = new Map()
  readonly #feed = new Feed()
  /** How many lines are asked for, and of which channel. */
  #page = { key: '', size: pageOfLines }
  @observableRef private accessor list: MessageListState | undefined = undefined
  #fading: (() => void) | undefined
  #jumping = false

  /** The open channel's lines, oldest first. */
  @computed get lines(): readonly core.LineView[] {
    return this.recentLines.get(this.home.place.key ?? '') ?? nothing
  }

  /** The open channel's lines have been read: if there are none, nobody has written yet. */
  @computed get linesKnown() {
    return this.recentLines.has(this.home.place.key ?? '')
  }

  /** Whoever comes back to the newest message has seen what came meanwhile. */
  override start() {
    this.react(
      () => this.home.sight.channel,
      (seen) => seen && this.home.data.reload(),
    )
    this.react(
      () => this.home.data.communities,
      (communities) => this.#forgetGone(communities),
    )
  }

  /** The newest message is in sight, not one further up. */
  @computed get newestSeen() {
    return this.list?.atNewest ?? true
  }

  /** The list on the screen, which tells when it comes and goes. */
  readonly drawnBy = (list: MessageListState | null) => {
    this.list = list ?? undefined
  }

  /** Puts the keyboard on a message. */
  focus() {
    this.list?.focus()
  }

  /** Goes to the newest message, as after sending one. */
  toNewest() {
    this.list?.toNewest()
  }

  /** Reads the core's copy of the open channel. */
  async read(): Promise<void> {
    const { here, key, channel } = this.home.place
    if (!channel || key === undefined) return
    const wantsOlder = this.loadingMore
    const limit =
      this.newestSeen || wantsOlder ? this.#pageSize : Math.max(this.#pageSize, this.lines.length) + pageOfLines
    const page = `${key}/${limit}`
    const answer = await core.linesUpdate({
      ...channel,
      limit,
      token: this.linesKnown ? this.#feed.tokenFor(page) : '',
    })
    // when more of the past is wanted by now, it is on its way
    if (this.ended || here !== this.home.place.here || limit < this.#pageSize) return
    const { lines } = answer
    // whoever reads further up keeps their place: nothing comes or goes at the start while others write
    const shown = new Set(wantsOlder || this.newestSeen ? [] : this.lines.map(({ id }) => id))
    const older = Math.max(0, lines?.findIndex(({ id }) => shown.has(id)) ?? 0)
    const isTooShort = older === 0 && shown.size > 0 && lines?.length === limit && lines[0]?.id !== this.lines[0]?.id
    // they went there, or further, while the answer was on its way
    if (isTooShort) return this.read()
    this.#feed.keep(page, answer.token)
    if (lines) {
      runInAction(() => {
        this.#remember(key, lines.slice(older))
        this.hasMore = older > 0 || lines.length >= limit
      })
    }
    if (this.lines.some(({ fromFollowedChannel, authorName }) => fromFollowedChannel && authorName === '')) {
      this.#resolveAuthors(channel.communityId)
    }
  }

  /** Tells the core what has been seen; a failure is made good by the next reload. */
  async markRead() {
    const { channel } = this.home.sight
    if (channel) await quietly(core.markRead(channel))
  }

  /** Asks for more of the past, when the reader comes near its end. */
  async showOlder() {
    if (this.hasMore && !this.loadingMore) await this.#loadMore()
  }

  /** Back at the newest messages the long page isn't needed any more, unless a jump into the past has just begun there. */
  atNewest() {
    if (!this.#jumping) this.#pageSize = pageOfLines
  }

  /** Brings a message into view and marks it for a moment; false when it isn't there. */
  jumpTo(messageId: string) {
    return this.#jumpTo(({ id }) => id === messageId)
  }

  /** The same for a message that was found by a search, which tells no more than when it was sent. */
  jumpToTime(sentAt: number) {
    return this.#jumpTo((line) => line.sentAt === sentAt)
  }

  get #pageSize() {
    return this.#page.key === this.home.place.key ? this.#page.size : pageOfLines
  }

  set #pageSize(size: number) {
    this.#page = { key: this.home.place.key ?? '', size }
  }

  async #loadMore() {
    // more may be here than was asked for
    this.#pageSize = 2 * Math.max(this.#pageSize, this.lines.length)
    this.loadingMore = true
    try {
      await this.read()
    } finally {
      this.loadingMore = false
    }
  }

  async #jumpTo(isWanted: (line: core.LineView) => boolean) {
    this.#jumping = true
    this.#fading?.()
    const line = await this.#find(isWanted)
    this.highlight = line && { messageId: line.id }
    this.#fading = this.after(markedFor, () => {
      this.highlight = undefined
      this.#jumping = false
    })
    return line !== undefined
  }

  /** Asks for ever more of the past until the message is among it. */
  async #find(isWanted: (line: core.LineView) => boolean) {
    const { place } = this.home
    const { key } = place
    let before = 0
    while (!this.lines.some(isWanted) && this.hasMore && this.lines.length > before && key === place.key) {
      before = this.lines.length
      await this.#loadMore()
    }
    return key === place.key ? this.lines.find(isWanted) : undefined
  }

  #remember(key: string, lines: readonly core.LineView[]) {
    const others = [...this.recentLines].filter(([other]) => other !== key).slice(1 - rememberedChannels)
    this.recentLines = new Map([...others, [key, lines]])
  }

  /** Whoever is let in again reads a channel as if for the first time. */
  #forgetGone(communities: readonly core.CommunityView[]) {
    const there = new Set(
      communities.flatMap(({ communityId, channels }) =>
        channels.map(({ channelId }) => channelKey({ communityId, channelId })),
      ),
    )
    this.recentLines = new Map([...this.recentLines].filter(([key]) => there.has(key)))
  }

  /** Copied announcements arrive before the names of those who wrote them. */
  async #resolveAuthors(communityId: string) {
    const found = await quietly(core.lazyLines({ communityId }))
    if (found && !this.ended) await this.read()
  }
}
