/** Finds communities, channels and conversations by a few letters, the best match first. */
import type { CommunityView, FriendView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { channelTitle } from '../channels/channel_context'

export interface SwitchItem {
  readonly kind: 'community' | 'channel' | 'conversation' | 'friend'
  readonly title: string
  /** Shown below the title, and searched too. */
  readonly subtitle: string
  /** Undefined for a friend. */
  readonly community?: string
  readonly channel?: string
  readonly voice?: boolean
  /** The friend's id. */
  readonly person?: string
}

export const switchItems = (communities: readonly CommunityView[]): readonly SwitchItem[] =>
  communities.flatMap(({ communityId: community, name, kind, channels }): readonly SwitchItem[] => {
    if (kind !== 'community') {
      return [{ kind: 'conversation', title: name, subtitle: tr.switcherConversation, community }]
    }
    const visible = channels.filter(({ canView }) => canView)
    return [
      { kind: 'community', title: name, subtitle: '', community },
      ...visible.map((channel) => ({
        kind: 'channel' as const,
        title: channelTitle(channel),
        subtitle: name,
        community,
        channel: channel.channelId,
        voice: channel.isVoice,
      })),
    ]
  })

/** Friends with whom there is no conversation yet. */
export const friendItems = (
  friends: readonly FriendView[],
  communities: readonly CommunityView[],
): readonly SwitchItem[] => {
  const partners = new Set(communities.filter(({ kind }) => kind === 'direct').map(({ userIds: [partner] }) => partner))
  return friends
    .filter(({ relation, id }) => relation === 'friend' && !partners.has(id))
    .map(({ id, name }) => ({ kind: 'friend', title: name, subtitle: tr.switcherFriend, person: id }))
}

const startsWord = (text: string, at: number) => at === 0 || ' #-_.'.includes(text.charAt(at - 1))

/**
 * How well the text matches; undefined if it doesn't. It has to contain all letters of the query in their order. Letters next
 * to each other, at the start of words or at the start of the text count more. Shorter texts win.
 */
export const switchScore = (query: string, text: string): number | undefined => {
  const letters = query.toLowerCase().replace(/\s/g, '')
  if (letters === '') return 0
  const searched = text.toLowerCase()
  let points = searched.startsWith(letters) ? 10 : 0
  // not -1, so that the first letter of the text doesn't count as next to another one
  let previous = -2
  for (const letter of letters.split('')) {
    const at = searched.indexOf(letter, Math.max(0, previous + 1))
    if (at < 0) return undefined
    points += 1 + (at === previous + 1 ? 5 : 0) + (startsWord(searched, at) ? 3 : 0)
    previous = at
  }
  return points * 100 - searched.length
}

/** A match that needs the subtitle counts a little less. */
const itemScore = (query: string, { title, subtitle }: SwitchItem) => {
  const inTitle = switchScore(query, title)
  const inBoth = subtitle === '' ? undefined : switchScore(query, `${title} ${subtitle}`)
  if (inTitle === undefined && inBoth === undefined) return undefined
  return Math.max(inTitle ?? Number.NEGATIVE_INFINITY, (inBoth ?? Number.NEGATIVE_INFINITY) - 50)
}

export const rankSwitchItems = (query: string, items: readonly SwitchItem[]): readonly SwitchItem[] => {
  if (query.trim() === '') return items
  return items
    .flatMap((item) => {
      const score = itemScore(query, item)
      return score === undefined ? [] : [{ item, score }]
    })
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item)
}
