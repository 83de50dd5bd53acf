/** The messages of the open channel. Loads older ones when the person scrolls up, and jumps to single messages. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { channelKey } from '../messages/message_ids'
import { highlightMs, type MessageListState } from '../messages/message_list_state'
import { HomePart } from './home_part'
import { LastAnswer } from './last_answer'

/** How many messages are loaded at first. */
const pageOfLines = 100

/**
 * How many of the last opened channels keep their messages in memory, so that these are shown at once when the person returns.
 */
const rememberedChannels = 8

const nothing: readonly never[] = []

export class HomeHistory extends HomePart {
  /** The open channel has older messages than those in `lines`. */
  @observable accessor hasOlder = false
  @observable accessor loadingOlder = false
  /** The message that was jumped to. The list scrolls to it, and highlights it for a moment. */
  @observableRef accessor highlight: { readonly messageId: string } | undefined = undefined
  @observableRef private accessor recentLines: ReadonlyMap<string, readonly core.LineView[]> = new Map()
  readonly #lastAnswer = new LastAnswer()
  /** How many lines are asked for, and of which channel. */
  #page = { key: '', size: pageOfLines }
  @observableRef private accessor list: MessageListState | undefined = undefined
  #cancelFading: (() => void) | undefined
  #jumping = false

  /** The open channel's lines, oldest first. */
  @computed get lines(): readonly core.LineView[] {
    return this.recentLines.get(this.home.place.key ?? '') ?? nothing
  }

  /** The open channel's messages are loaded. If there are none, the channel is empty. */
  @computed get linesLoaded() {
    return this.recentLines.has(this.home.place.key ?? '')
  }

  override start() {
    // when the newest message comes into view, a reload marks the channel as read
    this.react(
      () => this.home.sight.channel,
      (visible) => visible && this.home.data.reload(),
    )
    this.react(
      () => this.home.data.communities,
      (communities) => this.#forgetGone(communities),
    )
  }

  /** The newest message is in view: the list isn't scrolled up. */
  @computed get isAtNewest() {
    return this.list?.atNewest ?? true
  }

  /** Called by the list on the screen when it appears, and with null when it disappears. */
  readonly onListChange = (list: MessageListState | null) => {
    this.list = list ?? undefined
  }

  /** Moves the focus to a message. */
  focus() {
    this.list?.focus()
  }

  /** Scrolls to the newest message, as after sending one. */
  toNewest() {
    this.list?.toNewest()
  }

  /** Loads the open channel's messages from the core. */
  async load(): Promise<void> {
    const { here, key, channel } = this.home.place
    if (!channel || key === undefined) return
    const wantsOlder = this.loadingOlder
    // while the list is scrolled up, new messages must not push older ones out of the answer
    const limit =
      this.isAtNewest || wantsOlder ? this.#pageSize : Math.max(this.#pageSize, this.lines.length) + pageOfLines
    const page = `${key}/${limit}`
    const answer = await core.linesUpdate({
      ...channel,
      limit,
      token: this.linesLoaded ? this.#lastAnswer.tokenFor(page) : '',
    })
    // stale: another channel was opened, or more messages were asked for since
    if (this.ended || here !== this.home.place.here || limit < this.#pageSize) return
    const { lines } = answer
    // while the list is scrolled up, it keeps its first message, so that nothing moves when others write
    const keptIds = new Set(wantsOlder || this.isAtNewest ? [] : this.lines.map(({ id }) => id))
    const firstKept = Math.max(0, lines?.findIndex(({ id }) => keptIds.has(id)) ?? 0)
    // the person has scrolled up since the request, which therefore asked for too few messages
    const lacksFirst = keptIds.size > 0 && firstKept === 0 && lines?.[0]?.id !== this.lines[0]?.id
    if (lacksFirst && lines?.length === limit) return this.load()
    this.#lastAnswer.keep(page, answer.token)
    if (lines) {
      runInAction(() => {
        this.#remember(key, lines.slice(firstKept))
        this.hasOlder = firstKept > 0 || lines.length >= limit
      })
    }
    if (this.lines.some(({ fromFollowedChannel, authorName }) => fromFollowedChannel && authorName === '')) {
      this.#resolveAuthors(channel.communityId)
    }
  }

  /** Marks the channel as read if the person sees it. If that fails, the next reload tries again. */
  async markRead() {
    const { channel } = this.home.sight
    if (channel) await quietly(core.markRead(channel))
  }

  /** Loads older messages. Called when the person scrolls near the first one. */
  async showOlder() {
    if (this.hasOlder && !this.loadingOlder) await this.#loadOlder()
  }

  /** Called when the list is back at the newest message: fewer messages are loaded from now on, unless a jump has just begun. */
  resetPageSize() {
    if (!this.#jumping) this.#pageSize = pageOfLines
  }

  /** Scrolls to a message, and highlights it for a moment. Returns false if it isn't there. */
  jumpTo(messageId: string) {
    return this.#jumpTo(({ id }) => id === messageId)
  }

  /** Does the same for a search result, of which only the time is known. */
  jumpToTime(sentAt: number) {
    return this.#jumpTo((line) => line.sentAt === sentAt)
  }

  get #pageSize() {
    return this.#page.key === this.home.place.key ? this.#page.size : pageOfLines
  }

  set #pageSize(size: number) {
    this.#page = { key: this.home.place.key ?? '', size }
  }

  async #loadOlder() {
    // the list may be longer than a page, if messages came while it was scrolled up
    this.#pageSize = 2 * Math.max(this.#pageSize, this.lines.length)
    this.loadingOlder = true
    try {
      await this.load()
    } finally {
      this.loadingOlder = false
    }
  }

  async #jumpTo(isWanted: (line: core.LineView) => boolean) {
    this.#jumping = true
    this.#cancelFading?.()
    const line = await this.#find(isWanted)
    this.highlight = line && { messageId: line.id }
    this.#cancelFading = this.after(highlightMs, () => {
      this.highlight = undefined
      this.#jumping = false
    })
    return line !== undefined
  }

  /** Loads older messages until the wanted one is among them, or there are no more. */
  async #find(isWanted: (line: core.LineView) => boolean) {
    const { place } = this.home
    const { key } = place
    let before = 0
    while (!this.lines.some(isWanted) && this.hasOlder && this.lines.length > before && key === place.key) {
      before = this.lines.length
      await this.#loadOlder()
    }
    return key === place.key ? this.lines.find(isWanted) : undefined
  }

  #remember(key: string, lines: readonly core.LineView[]) {
    const others = [...this.recentLines].filter(([other]) => other !== key)
    this.recentLines = new Map([...others.slice(-(rememberedChannels - 1)), [key, lines]])
  }

  /** Forgets channels that are gone: if the person is let in again, they are loaded as if for the first time. */
  #forgetGone(communities: readonly core.CommunityView[]) {
    const existing = new Set(
      communities.flatMap(({ communityId, channels }) =>
        channels.map(({ channelId }) => channelKey({ communityId, channelId })),
      ),
    )
    this.recentLines = new Map([...this.recentLines].filter(([key]) => existing.has(key)))
  }

  /** Loads the missing names of authors. Announcements from followed channels arrive without them. */
  async #resolveAuthors(communityId: string) {
    const found = await quietly(core.lazyLines({ communityId }))
    if (found && !this.ended) await this.load()
  }
}
