/**
 * The emoji, stickers and sounds of the communities that were opened, as the core last told them. Messages read from here
 * and never wait: whoever looked draws again when the answer has come.
 */
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'

/** A burst of changes ends in one question. */
const settleTime = 700

const byName = (a: core.EmojiItemView, b: core.EmojiItemView) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0)

/** In the order of their names. */
export const itemsOfKind = (view: core.CommunityEmojiView | undefined, kind: string) =>
  (view?.items ?? []).filter((item) => item.kind === kind).sort(byName)

class Emojis {
  readonly #fetched = new Map<string, Fetched<core.CommunityEmojiView>>()
  readonly #followed = new Set<string>()
  readonly #soon = new Map<string, ReturnType<typeof setTimeout>>()

  of(communityId: string) {
    const fetched =
      this.#fetched.get(communityId) ??
      new Fetched(
        () => core.communityEmojis({ communityId }),
        () => tr.emojiLoadFailed,
      )
    this.#fetched.set(communityId, fetched)
    return fetched
  }

  view(communityId: string) {
    return this.of(communityId).value
  }

  /** From now on this community's emoji are known. */
  follow(communityId: string) {
    if (this.#followed.has(communityId)) return
    this.#followed.add(communityId)
    this.of(communityId).refresh()
  }

  /** Something may have changed there. */
  refreshSoon(communityId: string) {
    if (!this.#followed.has(communityId)) return
    clearTimeout(this.#soon.get(communityId))
    this.#soon.set(
      communityId,
      setTimeout(() => this.of(communityId).refresh(), settleTime),
    )
  }

  /** Those that can be named. */
  itemsOfKind(communityId: string, kind: string) {
    return itemsOfKind(this.view(communityId), kind).filter(({ name }) => name !== '')
  }
}

export const CommunityEmojis = new Emojis()
