/** Which categories are folded in each community's channel list, kept over restarts. */
import { observableShallow } from 'mobx'
import { recall, remember } from '../../core_bridge/memory'
import { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'

const settingOf = (communityId: string) => `collapsed:${communityId}`

export class ChannelCollapse extends ViewState {
  /** By community; one that isn't here hasn't been read yet. */
  @observableShallow private accessor collapsed = new Map<string, ReadonlySet<number>>()

  constructor(private readonly home: HomeScreenState) {
    super()
  }

  override start() {
    // Also runs at once for the community that is open at the start. One that is in the map
    // already isn't read again when the person returns to it.
    this.react(
      () => this.home.place.community,
      (communityId) => {
        if (communityId !== undefined && !this.collapsed.has(communityId)) this.#read(communityId)
      },
      { fireImmediately: true },
    )
  }

  /** Nothing until it is known. */
  of(communityId: string) {
    return this.collapsed.get(communityId)
  }

  set(communityId: string, categoryId: number, collapsed: boolean) {
    // The id is taken out first, so folding twice can't store it twice. With 3 and 7 folded,
    // unfolding 3 stores "7".
    const others = [...(this.of(communityId) ?? [])].filter((id) => id !== categoryId)
    const now = collapsed ? [...others, categoryId] : others
    // The map is observed only shallowly, so a new set is needed; changing the old one would not
    // update the views.
    this.collapsed.set(communityId, new Set(now))
    remember(settingOf(communityId), now.join(','))
  }

  async #read(communityId: string) {
    const stored = await recall(settingOf(communityId))
    // Splitting an empty text gives one empty part, which `Number` would turn into category 0, so
    // it is dropped first. "3,7" becomes 3 and 7.
    const ids = stored.split(',').filter(Boolean).map(Number)
    // Checked again because `set` may have run during the wait, and its newer choice must not be
    // overwritten.
    if (!this.collapsed.has(communityId)) this.collapsed.set(communityId, new Set(ids))
  }
}
