/** Conversations that the person put away on this device: they aren't listed until something new comes or they are opened. */
import { observableRef } from 'mobx'
import { recall, remember, valuesIn } from '../../core_bridge/memory'
import { HomePart } from '../home/home_part'

const setting = 'closed_conversations'

export class ClosedConversations extends HomePart {
  @observableRef private accessor ids: ReadonlySet<string> = new Set()

  override start() {
    this.react(
      () => this.home.data.communities.filter((view) => this.has(view.communityId) && this.#isBack(view)),
      (back) =>
        back.length > 0 && this.#keep([...this.ids].filter((id) => !back.some((view) => view.communityId === id))),
    )
  }

  async load() {
    const { ids } = valuesIn(await recall(setting))
    if (Array.isArray(ids)) this.ids = new Set(ids.map(String))
  }

  has(communityId: string) {
    return this.ids.has(communityId)
  }

  async close(communityId: string) {
    this.home.friends.openInsteadOf(communityId)
    await this.#keep([...this.ids, communityId])
  }

  #isBack({ communityId, unreadCount }: { readonly communityId: string; readonly unreadCount: number }) {
    const { place, friends } = this.home
    return unreadCount > 0 || (place.community === communityId && !friends.friendsOpen)
  }

  #keep(ids: readonly string[]) {
    this.ids = new Set(ids)
    return remember(setting, JSON.stringify({ ids }))
  }
}
