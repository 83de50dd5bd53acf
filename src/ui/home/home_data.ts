/** What the core knows of the person's communities, and of the members of the open one. */
import { computed, observableRef } from 'mobx'
import { isChannelMuted } from '../../background/mutes'
import * as core from '../../core_bridge/core'
import { Feed } from './feed'
import { HomePart } from './home_part'

const nothing: readonly never[] = []

export class HomeData extends HomePart {
  @observableRef accessor communities: readonly core.CommunityView[] = nothing
  @observableRef accessor members: readonly core.MemberView[] = nothing
  @observableRef accessor blocked: ReadonlySet<string> = new Set()
  readonly #feeds = { communities: new Feed(), members: new Feed() }

  /**
   * Reads the core's copy of everything that the screen shows. Reloads may overlap: whoever goes elsewhere meanwhile has
   * asked for that place.
   */
  async reload() {
    const { place, history } = this.home
    await history.markRead()
    const { here } = place
    await this.#readCommunities()
    if (this.ended || place.here !== here) return
    place.follow(this.communities)
    const moved = place.here !== here
    await Promise.all([this.#readBlocked(), history.read(), this.#readMembers()])
    if (!moved || this.ended) return
    await history.markRead()
    await this.#readCommunities()
  }

  /** What waits behind the list of channels where that is out of sight; muted places stay quiet. */
  @computed get waiting() {
    const channels = this.communities.flatMap(({ communityId, kind, channels }) =>
      channels
        .filter(({ channelId }) => !isChannelMuted(communityId, channelId))
        .map(({ unreadCount, mentionCount }) => ({
          unread: unreadCount,
          mentions: kind === 'community' ? mentionCount : unreadCount,
        })),
    )
    const length = this.home.sync.invites.length + this.home.friends.pendingFriends
    return channels.reduce(
      (sum, { unread, mentions }) => ({ unread: sum.unread + unread, mentions: sum.mentions + mentions }),
      { unread: length, mentions: length },
    )
  }

  /** A person's name, as far as the open community knows it. */
  nameOf(userId: string) {
    return this.members.find((member) => member.userId === userId)?.name ?? userId.slice(0, 8)
  }

  async #readCommunities() {
    const feed = this.#feeds.communities
    const { token, communities } = await core.communitiesUpdate({ token: feed.tokenFor('account') })
    feed.keep('account', token)
    if (communities) this.communities = communities
  }

  async #readBlocked() {
    const blocked = await core.blockedIds()
    if (blocked.length !== this.blocked.size || blocked.some((id) => !this.blocked.has(id))) {
      this.blocked = new Set(blocked)
    }
  }

  async #readMembers() {
    const communityId = this.home.place.community
    const feed = this.#feeds.members
    if (communityId === undefined) {
      this.members = nothing
      // whoever comes back there needs them all
      feed.keep('', '')
      return
    }
    const { token, members } = await core.membersUpdate({ communityId, token: feed.tokenFor(communityId) })
    if (communityId !== this.home.place.community) return
    feed.keep(communityId, token)
    if (members) this.members = members
  }
}
