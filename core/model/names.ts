/** Names of people and of what they create, as they may be shown within other texts. */
import type { Community } from './community'
import { member, profile } from './rows'

/** Characters that break a line, or change the direction of the text beside the name. */
const unsafeInLine = /[\p{Cc}\p{Zl}\p{Zp}\p{Bidi_Control}]/gu
/** U+2800, a braille character without dots, looks empty too. */
const visible = /[^\p{M}\p{Z}\p{C}\p{Default_Ignorable_Code_Point}\u2800]/u

/** Makes a text safe to show in one line with others. */
export const inLine = (written: string) => written.replace(unsafeInLine, '')

/**
 * Makes a name safe to show within other texts. A name without any visible character is replaced by the start of the person's
 * id.
 */
export const shownName = (given: string, userId: string) => {
  const name = inLine(given)
  return visible.test(name) ? name : userId.slice(0, 8)
}

/**
 * What a person is called in a community: their nickname, else the name in their profile, else the start of their id. Nicknames
 * don't count in conversations: there each person alone decides what they are called.
 */
export const nameIn = (community: Community, userId: string) => {
  const nickname = community.about?.kind === 'community' && community.get(member, userId)?.nickname
  return shownName(nickname || (community.get(profile, userId)?.profile.name ?? ''), userId)
}
