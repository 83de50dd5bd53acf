/** Finds people's profiles: in communities and conversations, among friends, or at their home node. */
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError } from '../../../src/core_bridge/native_core'
import { isId } from '../../model/ids'
import { shownName } from '../../model/names'
import { type KnownProfile, openProfile, type Profile, toKnownProfile } from '../../model/profile'
import { member, profile } from '../../model/rows'
import { nodeAddress, openLink } from '../../page/connections'
import type { Session } from '../../page/session'
import { findProfile } from '../../protocol/node_operations'
import { friend } from '../friends/model'

export interface Person {
  readonly id: string
  readonly known: KnownProfile
  /** A conversation with a bot is always at the bot's home node. */
  readonly isBot?: boolean
}

/** Gets a person's profile from their home node. */
export const lookUp = async (userId: string, server: string): Promise<Person> => {
  const link = await openLink(server)
  const found = await link.call(findProfile, { accountId: userId }).finally(() => link.close())
  if (!found) throw new CoreError('There is no such account on that node.')
  const { id } = await openProfile(found)
  if (id !== userId) throw new CoreError('There is no such account on that node.')
  return { id, known: toKnownProfile(found) }
}

/** The address by which others add a person. */
export const addressOf = (userId: string, { homeServer }: Profile) =>
  `${userId}::${homeServer.replace(/^https:\/\//, '')}`

/**
 * A bot's row as a member. It counts only at the bot's home node, since any other node could claim of a person that they are a
 * bot.
 */
export const findBot = (session: Session, userId: string) => {
  for (const { node, community } of session.communities) {
    const row = community.get(member, userId)
    const isAtHome = community.get(profile, userId)?.profile.homeServer === node.copy.address
    if (row && row.botKind !== '' && isAtHome) return row
  }
  return undefined
}

/**
 * A person's newest known profile; undefined if the account has no community or conversation with them, and no friendship or
 * request.
 */
export const findAcquaintance = (session: Session, userId: string): Person | undefined => {
  const ofFriend = session.home.copy.accountRows.get(friend, userId)
  let known = ofFriend && toKnownProfile(ofFriend.person)
  for (const { community } of session.communities) {
    const here = community.get(profile, userId)
    if (here && here.profile.number >= (known?.profile.number ?? 0)) known = here
  }
  return known && { id: userId, known, isBot: findBot(session, userId) !== undefined }
}

export const acquaintance = (session: Session, userId: string): Person => {
  const found = findAcquaintance(session, userId)
  if (!found) throw new CoreError("That account isn't known here yet.")
  return found
}

/** Gets a person's profile from their home node. If that is offline, uses the one that is known here. */
export const personAt = async (session: Session, userId: string, server: string) => {
  try {
    return await lookUp(userId, server)
  } catch (error) {
    const known = findAcquaintance(session, userId)
    if (!known || !(error instanceof ConnectionLost)) throw error
    return known
  }
}

export const atAddress = async (session: Session, address: string) => {
  const [userId = '', server] = address.trim().split('::')
  if (!isId(userId) || !server) {
    throw new CoreError('Use a whole Velwyn address, like account::home.velwyn.example')
  }
  return personAt(session, userId, nodeAddress(server))
}

export const nameOfPerson = ({ id, known }: Person) => shownName(known.profile.name, id)
