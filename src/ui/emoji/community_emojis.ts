/**
 * The emoji, stickers and sounds of the communities that were opened, as the core last told them. Messages read from here
 * and never wait: whoever looked draws again when the answer has come.
 */
import { observableShallow } from 'mobx'
import * as core from '../../core_bridge/core'

/** A burst of changes ends in one question. */
const settleTime = 700

const byName = (a: core.EmojiItemView, b: core.EmojiItemView) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0)

/** In the order of their names. */
export const itemsOfKind = (view: core.CommunityEmojiView | undefined, kind: string) =>
  (view?.items ?? []).filter((item) => item.kind === kind).sort(byName)

class Emojis {
  @observableShallow private accessor views = new Map<string, core.CommunityEmojiView>()
  readonly #followed = new Set<string>()
  readonly #loading = new Map<string, Promise<core.CommunityEmojiView>>()
  readonly #soon = new Map<string, ReturnType<typeof setTimeout>>()

  view(communityId: string) {
    return this.views.get(communityId)
  }

  /** From now on this community's emoji are known. */
  follow(communityId: string) {
    if (this.#followed.has(communityId)) return
    this.#followed.add(communityId)
    this.#refresh(communityId)
  }

  /** Something may have changed there. */
  refreshSoon(communityId: string) {
    if (!this.#followed.has(communityId)) return
    clearTimeout(this.#soon.get(communityId))
    this.#soon.set(
      communityId,
      setTimeout(() => this.#refresh(communityId), settleTime),
    )
  }

  /** Asks the core anew. Of several questions only the last one's answer is kept. */
  load(communityId: string) {
    const loading = core.communityEmojis({ communityId }).then((view) => {
      if (this.#loading.get(communityId) === loading) this.views.set(communityId, view)
      return view
    })
    this.#loading.set(communityId, loading)
    return loading
  }

  /** Without an answer what was known stays, until the next change there. */
  #refresh(communityId: string) {
    this.load(communityId).catch(() => {})
  }

  /** Those that can be named. */
  itemsOfKind(communityId: string, kind: string) {
    return itemsOfKind(this.view(communityId), kind).filter(({ name }) => name !== '')
  }
}

export const CommunityEmojis = new Emojis()
