/** How people are shown in a community or conversation. */
import { type Community, everyone } from '../../model/community'
import { mentionToken } from '../../model/mentions'
import { nameIn } from '../../model/names'
import { member, role } from '../../model/rows'

/** The person's roles, highest first. */
export const rolesOf = (community: Community, userId: string) =>
  (community.get(member, userId)?.roleIds ?? [])
    .flatMap((id) => community.get(role, String(id)) ?? [])
    .sort((a, b) => b.rank - a.rank)

export const colorIn = (community: Community, userId: string) => {
  const colored = rolesOf(community, userId).find(({ color }) => color !== undefined)
  return colored?.color ?? community.get(role, String(everyone))?.color
}

/** Replaces ids in mentions by names, for quotes, notifications and search results. */
export const withNames = (community: Community, text: string) =>
  text.replace(mentionToken, (_token, id: string) => `@${id === 'everyone' ? id : nameIn(community, id)}`)

/** Up to two letters, shown for a community without a picture. */
export const initialsOf = (name: string) => {
  const words = name.split(/[^\p{L}\p{N}]+/u).filter(Boolean)
  const letters = words.map((word) => String.fromCodePoint(word.codePointAt(0) ?? 0)).slice(0, 2)
  return letters.join('').toUpperCase() || [...name.trim()][0] || ''
}
