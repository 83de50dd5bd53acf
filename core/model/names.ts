/** What people, and what they make, are called wherever a name stands among other texts. */
import type { Community } from './community'
import { member, profile } from './rows'

/** Breaks lines, or turns around what stands beside the name. */
const unruly = /[\p{Cc}\p{Zl}\p{Zp}\p{Bidi_Control}]/gu
const visible = /[^\p{M}\p{Z}\p{C}\p{Default_Ignorable_Code_Point}\u2800]/u

/** What somebody wrote, as it may stand in a line with other texts. */
export const inLine = (written: string) => written.replace(unruly, '')

/** A name that somebody gave, as it may stand among other texts. Where nothing of it can be seen, it is the start of their id. */
export const shownName = (given: string, userId: string) => {
  const name = inLine(given)
  return visible.test(name) ? name : userId.slice(0, 8)
}

/**
 * Somebody whom the community has never known by name is called by the start of their id. Nicknames are for communities: in a
 * conversation nobody but the person says what they are called.
 */
export const nameIn = (community: Community, userId: string) => {
  const nickname = community.about?.kind === 'community' && community.get(member, userId)?.nickname
  return shownName(nickname || (community.get(profile, userId)?.profile.name ?? ''), userId)
}
