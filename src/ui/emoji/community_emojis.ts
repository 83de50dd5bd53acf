/**
 * The emoji, stickers and sounds of the communities that were opened, as the core last reported them. Messages read from here
 * without waiting, and are redrawn when the core's answer arrives.
 */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'

/** How long to wait after a change, so that a burst of changes leads to a single request. */
const settleMs = 700

const byName = (a: core.EmojiItemView, b: core.EmojiItemView) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0)

/** In the order of their names. Those whose name can't be decrypted have an empty one. */
export const itemsOfKind = (view: core.CommunityEmojiView | undefined, kind: string) =>
  (view?.items ?? []).filter((item) => item.kind === kind).sort(byName)

class Emojis {
  readonly #fetched = new Map<string, Fetched<core.CommunityEmojiView>>()
  readonly #followed = new Set<string>()
  readonly #refreshTimers = new Map<string, ReturnType<typeof setTimeout>>()

  fetchedFor(communityId: string) {
    const fetched =
      this.#fetched.get(communityId) ??
      new Fetched(
        () => core.communityEmojis({ communityId }),
        () => tr.emojiLoadFailed,
      )
    this.#fetched.set(communityId, fetched)
    return fetched
  }

  /** Undefined until the core has answered. */
  view(communityId: string) {
    return this.fetchedFor(communityId).value
  }

  /** Loads this community's emoji, and from now on updates them after changes. */
  follow(communityId: string) {
    if (this.#followed.has(communityId)) return
    this.#followed.add(communityId)
    this.fetchedFor(communityId).refresh()
  }

  /** To be called when something in the community may have changed. */
  refreshSoon(communityId: string) {
    if (!this.#followed.has(communityId)) return
    clearTimeout(this.#refreshTimers.get(communityId))
    this.#refreshTimers.set(
      communityId,
      setTimeout(() => this.fetchedFor(communityId).refresh(), settleMs),
    )
  }

  /** Items that can be used in messages: those whose name could be decrypted. */
  usableItems(communityId: string, kind: string) {
    return itemsOfKind(this.view(communityId), kind).filter(({ name }) => name !== '')
  }
}

export const CommunityEmojis = new Emojis()
