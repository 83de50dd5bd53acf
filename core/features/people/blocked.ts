/**
 * Blocks people, and lists those who are blocked. Their names are stored on this device, since they may be in no community any
 * more that the account can see.
 */
import { CoreError } from '../../../src/core_bridge/native_core'
import { text } from '../../../src/core_bridge/wire'
import { shownName } from '../../model/names'
import { blocked } from '../../model/rows'
import type { Session } from '../../page/session'
import { put, under } from '../../page/store'
import { findAcquaintance, nameOfPerson } from './finding'

const folder = 'blocked:'

export const setBlocked = async (session: Session, userId: string, isBlocked: boolean) => {
  const person = findAcquaintance(session, userId)
  if (userId === session.me) throw new CoreError("That's you.")
  await session.decide(blocked, userId, isBlocked ? {} : undefined)
  if (isBlocked && person) await session.store.write([put(folder + userId, text, nameOfPerson(person))])
}

export const blockedPeople = async (session: Session) => {
  const storedNames = new Map((await session.store.range(under(folder), text)).map(({ key, value }) => [key, value]))
  return [...session.home.copy.accountRows.all(blocked).keys()].map((id) => {
    const person = findAcquaintance(session, id)
    return { id, name: person ? nameOfPerson(person) : shownName(storedNames.get(folder + id) ?? '', id) }
  })
}
