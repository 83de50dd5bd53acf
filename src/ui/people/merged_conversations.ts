/**
 * Merges the person's conversations for the list: each person has one entry, even if there are several conversations with them.
 */
import type { CommunityView } from '../../core_bridge/core'

export interface Conversation {
  /** The conversation that a click opens. */
  readonly view: CommunityView
  /** The other person's id; undefined for a group. */
  readonly person: string | undefined
  /** Unread messages in all conversations with this person. */
  readonly unread: number
}

const isPending = ({ pendingNames }: CommunityView) => pendingNames.length > 0

/** Prefers conversations that everybody has accepted, then the smallest id, so that all devices choose the same. */
const isBetter = (a: CommunityView, b: CommunityView) =>
  isPending(a) === isPending(b) ? a.communityId < b.communityId : isPending(b)

/** In the core's order. A person's entry is at the position of their first conversation. */
export const conversationsOf = (communities: readonly CommunityView[]): readonly Conversation[] => {
  const found = new Map<string, Conversation>()
  for (const view of communities) {
    if (view.kind === 'community') continue
    const [person] = view.kind === 'direct' ? view.userIds : []
    const key = person ?? view.communityId
    const earlier = found.get(key)
    found.set(key, {
      view: earlier && isBetter(earlier.view, view) ? earlier.view : view,
      person,
      unread: (earlier?.unread ?? 0) + view.unreadCount,
    })
  }
  return [...found.values()]
}
