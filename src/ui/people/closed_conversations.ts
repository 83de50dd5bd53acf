/**
 * Conversations that the person has closed on this device. They aren't listed until they have unread messages or are opened.
 */
import { HomePart } from '../home/home_part'
import { StoredIds } from '../parts/stored_ids'

export class ClosedConversations extends HomePart {
  readonly #closed = new StoredIds('closed_conversations')

  override start() {
    this.react(
      () => this.home.data.communities.filter((one) => this.has(one.communityId) && this.#isBack(one)),
      (back) => back.length > 0 && this.#closed.drop(back.map(({ communityId }) => communityId)),
    )
  }

  load() {
    return this.#closed.load()
  }

  has(communityId: string) {
    return this.#closed.has(communityId)
  }

  async close(communityId: string) {
    this.home.friends.showInsteadOf(communityId)
    await this.#closed.add(communityId)
  }

  #isBack({ communityId, unreadCount }: { readonly communityId: string; readonly unreadCount: number }) {
    const { place, friends } = this.home
    return unreadCount > 0 || (place.communityId === communityId && !friends.friendsOpen)
  }
}
