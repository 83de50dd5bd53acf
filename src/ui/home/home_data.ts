/** What the core knows about the open place, kept through feeds that answer only what changed since their last token. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { onCoreEvent } from '../../core_bridge/core_events'
import { quietly } from '../../core_bridge/quietly'
import { HomePart } from './home_part'
import { pickChannel } from './home_place'

/** The newest lines of the channels that were open last: going back to one shows them at once. */
const rememberedChannels = 8

/** The token of a feed, good only for the thing that it was answered for. */
class Feed {
  #key = ''
  #token = ''

  tokenFor(key: string) {
    return key === this.#key ? this.#token : ''
  }

  keep(key: string, token: string) {
    this.#key = key
    this.#token = token
  }
}

const nothing: readonly never[] = []

export class HomeData extends HomePart {
  @observableRef accessor communities: readonly core.CommunityView[] = nothing
  @observableRef accessor members: readonly core.MemberView[] = nothing
  @observableRef accessor moderation: core.ModerationView | undefined = undefined
  @observableRef accessor blocked: ReadonlySet<string> = new Set()
  /** Ids of the people who are typing in the open channel. */
  @observableRef accessor typers: readonly string[] = nothing
  /** The first fetch has ended: what isn't here now doesn't exist. */
  @observable accessor synced = false
  @observable accessor hasMore = false
  @observable accessor loadingMore = false
  @observableRef private accessor recentLines: ReadonlyMap<string, readonly core.LineView[]> = new Map()
  readonly #feeds = { communities: new Feed(), lines: new Feed(), members: new Feed(), moderation: new Feed() }
  #membersOf: string | undefined
  #typersTimer: (() => void) | undefined

  override start() {
    this.own(onCoreEvent('typing', () => this.refreshTypers()))
  }

  /** The open channel's lines, oldest first. */
  @computed get lines(): readonly core.LineView[] {
    return this.recentLines.get(this.home.place.key ?? '') ?? nothing
  }

  /** The open channel's lines have been read: if there are none, nobody has written yet. */
  @computed get linesKnown() {
    return this.recentLines.has(this.home.place.key ?? '')
  }

  /**
   * Reads the core's copy of the open place and shows it in one step. Reloads may overlap: an answer for a place that was
   * left meanwhile is dropped, and its tokens with it.
   */
  async reload() {
    const { place } = this.home
    const { community: wasCommunity, channel: wasChannel } = place
    await this.#markRead()
    const communities = await this.#readCommunities()
    const community =
      communities.find(({ communityId }) => communityId === wasCommunity) ?? this.#elsewhere(communities)
    const channel = pickChannel(community, wasChannel)
    const answers = await this.#readPlace(community?.communityId, channel, place.pageSize)
    if (this.ended || place.community !== wasCommunity || place.channel !== wasChannel) return
    runInAction(() => {
      place.settle(community?.communityId, channel)
      // a conversation is only found in the list of conversations
      if (community && community.kind !== 'community') place.inDirect = true
      answers()
    })
    this.refreshTypers()
    if (channel !== wasChannel) {
      await this.#markRead()
      await this.#readCommunities()
    }
    if (this.lines.some(({ fromFollowedChannel, authorName }) => fromFollowedChannel && authorName === '')) {
      this.#resolveAuthors(community?.communityId)
    }
  }

  async loadMore() {
    this.loadingMore = true
    try {
      await this.reload()
    } finally {
      this.loadingMore = false
    }
  }

  refreshTypers() {
    this.#typersTimer?.()
    const { community, channel } = this.home.place
    const typers =
      community === undefined || channel === undefined
        ? nothing
        : core.typingNames({ communityId: community, channelId: channel })
    if (typers.join('|') !== this.typers.join('|')) this.typers = typers
    if (typers.length > 0) this.#typersTimer = this.after(1000, () => this.refreshTypers())
  }

  /** A person's name, as far as the open community knows it. */
  nameOf(userId: string) {
    return this.members.find((member) => member.userId === userId)?.name ?? userId.slice(0, 8)
  }

  /** Where the person goes when nothing is open, or when what was open has gone. */
  #elsewhere(communities: readonly core.CommunityView[]) {
    const { inDirect } = this.home.place
    return communities.find(({ kind }) => (kind !== 'community') === inDirect) ?? communities[0]
  }

  /** Tells the core what has been seen; a failure is made good by the next reload. */
  async #markRead() {
    const { community, channel } = this.home.place
    if (!this.home.chatSeen || community === undefined || channel === undefined) return
    await quietly(core.markRead({ communityId: community, channelId: channel }))
  }

  async #readCommunities() {
    const feed = this.#feeds.communities
    const { token, communities } = await core.communitiesUpdate({ token: feed.tokenFor('account') })
    feed.keep('account', token)
    if (communities) this.communities = communities
    return this.communities
  }

  /** Asks all feeds of a place at once; the answer is the step that shows them. */
  async #readPlace(communityId: string | undefined, channelId: string | undefined, pageSize: number) {
    if (communityId === undefined) {
      return () => {
        this.members = nothing
        this.moderation = undefined
      }
    }
    const { lines, members, moderation } = this.#feeds
    const key = `${communityId}/${channelId}`
    const known = this.recentLines.get(key)
    const linesKey = `${key}/${pageSize}`
    const [newLines, newMembers, newModeration, blocked] = await Promise.all([
      channelId === undefined
        ? undefined
        : core.linesUpdate({
            communityId,
            channelId,
            limit: pageSize,
            token: known ? lines.tokenFor(linesKey) : '',
          }),
      core.membersUpdate({ communityId, token: members.tokenFor(communityId) }),
      core.moderationUpdate({ communityId, token: moderation.tokenFor(communityId) }),
      core.blockedIds(),
    ])
    return () => {
      // when more of the past is wanted by now, it is on its way
      if (newLines && pageSize >= this.home.place.pageSize) {
        lines.keep(linesKey, newLines.token)
        if (newLines.lines) this.#rememberLines(key, newLines.lines)
        this.hasMore = this.lines.length >= pageSize
        this.home.outbox.arrived(this.lines)
      }
      members.keep(communityId, newMembers.token)
      if (newMembers.members) this.members = newMembers.members
      else if (this.#membersOf !== communityId) this.members = nothing
      this.#membersOf = communityId
      moderation.keep(communityId, newModeration.token)
      if (newModeration.moderation) this.moderation = newModeration.moderation
      if (blocked.length !== this.blocked.size || blocked.some((id) => !this.blocked.has(id))) {
        this.blocked = new Set(blocked)
      }
    }
  }

  #rememberLines(key: string, lines: readonly core.LineView[]) {
    const others = [...this.recentLines].filter(([other]) => other !== key).slice(1 - rememberedChannels)
    this.recentLines = new Map([...others, [key, lines]])
  }

  /** Copied announcements arrive before the names of those who wrote them. */
  async #resolveAuthors(communityId: string | undefined) {
    if (communityId === undefined) return
    const found = await quietly(core.lazyLines({ communityId }))
    if (found && !this.ended) await this.reload()
  }
}
