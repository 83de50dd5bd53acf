/** Remembers which categories are folded in each community's channel list, also over restarts. */
import { observableShallow } from 'mobx'
import { recall, remember } from '../../core_bridge/memory'
import { HomePart } from '../home/home_part'

const settingOf = (communityId: string) => `collapsed:${communityId}`

export class ChannelCollapse extends HomePart {
  /** The ids of folded categories, by community. Communities whose setting isn't read yet are missing. */
  @observableShallow private accessor collapsed = new Map<string, ReadonlySet<number>>()

  override start() {
    this.react(
      () => this.home.place.communityId,
      (communityId) => {
        if (communityId !== undefined && !this.collapsed.has(communityId)) this.#read(communityId)
      },
      { fireImmediately: true },
    )
  }

  /** The community's folded categories. Undefined until the setting is read. */
  foldedIn(communityId: string) {
    return this.collapsed.get(communityId)
  }

  setFolded(communityId: string, categoryId: number, folded: boolean) {
    const others = [...(this.foldedIn(communityId) ?? [])].filter((id) => id !== categoryId)
    const now = folded ? [...others, categoryId] : others
    this.collapsed.set(communityId, new Set(now))
    remember(settingOf(communityId), now.join(','))
  }

  async #read(communityId: string) {
    const stored = await recall(settingOf(communityId))
    const ids = stored.split(',').filter(Boolean).map(Number)
    if (!this.collapsed.has(communityId)) this.collapsed.set(communityId, new Set(ids))
  }
}
