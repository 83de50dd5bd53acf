/** Serves friends, friend requests and blocked people. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { isTemporary } from '../../page/delivery_queue'
import type { Session } from '../../page/session'
import { blockedPeople } from '../people/blocked'
import { acquaintance, atAddress, nameOfPerson } from '../people/finding'
import { friendshipsOf } from './friendships'
import { askFriend, friend } from './model'

/**
 * Lists are read from the page's copy of the home node's rows, so they also work offline. Changes
 * go to the home node first.
 */
export const serveFriends = (table: OperationTable<Session>) => {
  table.serve(core.friends, async (_args, session) => {
    const friends = [...session.home.copy.accountRows.all(friend)]
      // blocked people are listed below; the home node may be offline, and then hasn't ended the friendship yet
      .filter(([id, { relation }]) => relation !== 'none' && !session.isBlocked(id))
      .map(([id, { relation }]) => ({ id, name: nameOfPerson(acquaintance(session, id)), relation }))
    const blocked = (await blockedPeople(session)).map((person) => ({ ...person, relation: 'blocked' as const }))
    return [...friends, ...blocked].sort((a, b) => a.name.localeCompare(b.name))
  })

  // Taking the news empties it, so each item is handed out once.
  table.serve(core.friendNews, (_args, session) => friendshipsOf(session).takeNews())

  table.serve(core.addFriend, async ({ address }, session) => {
    const { id, known } = await atAddress(session, address)
    await session.home.change(askFriend, { person: known })
    // The request is already stored at the home node here. If the other node is merely offline,
    // the call succeeds and the request is sent later; a refusal reaches the caller.
    await friendshipsOf(session)
      .settle(id)
      .catch((error) => {
        if (!isTemporary(error)) throw error
      })
  })

  // These don't wait for the other person's node. The changed row comes back to `Friendships`,
  // which then tells it.
  for (const operation of [core.acceptFriend, core.dropFriend]) {
    table.serve(operation, (args, session) => session.home.change(operation, args))
  }
}
