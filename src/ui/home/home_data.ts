/** The person's communities, and the members of the open one, as the core last reported them. */
import { computed, observableRef } from 'mobx'
import { isChannelMuted } from '../../background/mutes'
import * as core from '../../core_bridge/core'
import { HomePart } from './home_part'
import { LastAnswer } from './last_answer'

const nothing: readonly never[] = []

export class HomeData extends HomePart {
  /** With the conversations, which are of another `kind`. */
  @observableRef accessor communities: readonly core.CommunityView[] = nothing
  @observableRef accessor members: readonly core.MemberView[] = nothing
  @observableRef accessor blocked: ReadonlySet<string> = new Set()
  readonly #lastAnswers = { communities: new LastAnswer(), members: new LastAnswer() }

  /**
   * Reads everything that the screen shows from the core. Reloads may overlap. If the person opens something else meanwhile,
   * this one stops: opening it has started another.
   */
  async reload() {
    const { place, history } = this.home
    // first, because it changes the numbers of unread messages
    await history.markRead()
    const { here } = place
    await this.#readCommunities()
    if (this.ended || place.here !== here) return
    // opens another channel if none was open, or if the open one is gone
    place.follow(this.communities)
    const hasOpenedAnother = place.here !== here
    await Promise.all([this.#readBlocked(), history.load(), this.#readMembers()])
    if (!hasOpenedAnother || this.ended) return
    // the newly opened channel isn't marked as read yet
    await history.markRead()
    await this.#readCommunities()
  }

  /**
   * The number of unread messages, invitations and friend requests, without muted channels. Shown while the list of channels is
   * hidden.
   */
  @computed get unreadTotal() {
    const channels = this.communities.flatMap(({ communityId, kind, channels }) =>
      channels
        .filter(({ channelId }) => !isChannelMuted(communityId, channelId))
        .map(({ unreadCount, mentionCount }) => ({
          unread: unreadCount,
          // every message of a conversation is for the person
          mentions: kind === 'community' ? mentionCount : unreadCount,
        })),
    )
    const requests = this.home.sync.invites.length + this.home.friends.pendingFriends
    return channels.reduce(
      (sum, { unread, mentions }) => ({ unread: sum.unread + unread, mentions: sum.mentions + mentions }),
      { unread: requests, mentions: requests },
    )
  }

  /** The name of a member of the open community, or the beginning of their id if nobody there has it. */
  nameOf(userId: string) {
    return this.members.find((member) => member.userId === userId)?.name ?? userId.slice(0, 8)
  }

  async #readCommunities() {
    const lastAnswer = this.#lastAnswers.communities
    const { token, communities } = await core.communitiesUpdate({ token: lastAnswer.tokenFor('account') })
    lastAnswer.keep('account', token)
    if (communities) this.communities = communities
  }

  async #readBlocked() {
    const blocked = await core.blockedIds()
    if (blocked.length !== this.blocked.size || blocked.some((id) => !this.blocked.has(id))) {
      this.blocked = new Set(blocked)
    }
  }

  async #readMembers() {
    const communityId = this.home.place.communityId
    const lastAnswer = this.#lastAnswers.members
    if (communityId === undefined) {
      this.members = nothing
      // `members` is empty now, so the next answer has to contain all of them
      lastAnswer.keep('', '')
      return
    }
    const { token, members } = await core.membersUpdate({ communityId, token: lastAnswer.tokenFor(communityId) })
    if (communityId !== this.home.place.communityId) return
    lastAnswer.keep(communityId, token)
    if (members) this.members = members
  }
}
