/** The person's conversations as they are listed: each person once, whatever number of conversations there is with them. */
import type { CommunityView } from '../../core_bridge/core'

export interface Conversation {
  /** The one that opens. */
  readonly view: CommunityView
  /** Who it is with; a group has none. */
  readonly person: string | undefined
  /** In all conversations with them. */
  readonly unread: number
}

/** What everybody has accepted goes first. */
const isBetter = (a: CommunityView, b: CommunityView) => {
  const waiting = Math.sign(a.pendingNames.length) - Math.sign(b.pendingNames.length)
  return waiting < 0 || (waiting === 0 && a.communityId < b.communityId)
}

/** In the core's order, a person at the place of their first conversation. */
export const conversationsOf = (communities: readonly CommunityView[]): readonly Conversation[] => {
  const found = new Map<string, Conversation>()
  for (const view of communities) {
    if (view.kind === 'community') continue
    const [person] = view.kind === 'direct' ? view.userIds : []
    const key = person ?? view.communityId
    const known = found.get(key)
    found.set(key, {
      view: known && isBetter(known.view, view) ? known.view : view,
      person,
      unread: (known?.unread ?? 0) + view.unreadCount,
    })
  }
  return [...found.values()]
}
