/** Deletes an account on all its nodes. */
import * as core from '../../../src/core_bridge/core'
import { CoreError, isRefusal } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { u64 } from '../../../src/core_bridge/wire'
import type { Session } from '../../page/session'
import { put } from '../../page/store'
import { accountDeleted, eraseAccount } from '../../protocol/deletion_operations'
import { communityName } from '../feeds/communities'
import { ownedWithOthers } from './model'

const hourMs = 3_600_000
/** A node that wasn't there for so long holds nobody back. */
const longestAwayMs = 30 * 24 * hourMs

const reachedKey = (address: string) => `node-reached/${address}`

/** Notes now and then which nodes are there. */
export const attendDeletion = (session: Session) => {
  session.every(hourMs, () => {
    const there = [...session.nodes.values()].filter(({ sync }) => sync.isCurrent)
    return session.store.write(there.map(({ copy }) => put(reachedKey(copy.address), u64, Date.now())))
  })
}

const blockersOf = (session: Session) =>
  session.communities
    .filter(({ community }) => ownedWithOthers(community, session.me))
    .map(({ community }) => communityName(session, community))

/** Fails where the node can't be reached. */
const isDeletedAt = async ({ account }: Session, address: string) => {
  try {
    await account.connections.renew(address)
    return false
  } catch (error) {
    if (isRefusal(error, accountDeleted)) return true
    throw error
  }
}

/** Whether a node takes part; one that is only away for now stops everything while nothing is deleted yet. */
const takesPart = async (session: Session, address: string) => {
  try {
    return !(await isDeletedAt(session, address))
  } catch (error) {
    const reachedAt = await session.store.read(reachedKey(address), u64)
    if (reachedAt !== undefined && Date.now() - reachedAt > longestAwayMs) return false
    throw error
  }
}

/** The home node comes last: where something breaks, it can all be done again. */
export const deleteEverywhere = async (session: Session) => {
  const { account } = session
  const home = account.view.serverAddress
  if (await isDeletedAt(session, home)) return
  const blockers = blockersOf(session)
  if (blockers.length > 0) {
    const names = blockers.join(', ')
    throw new CoreError(
      `You own communities other people are in: ${names}. Hand each one over to someone, or delete it, first.`,
    )
  }
  const signature = await account.signDeletion()
  const others = [...session.nodes.keys()].filter((address) => address !== home)
  const taking = await Promise.all(others.map((address) => takesPart(session, address)))
  for (const address of [...others.filter((_address, i) => taking[i]), home]) {
    try {
      await account.connections.ask(address, eraseAccount, { signature })
    } catch (error) {
      // the answer may be lost with the connection
      if (!(await isDeletedAt(session, address))) throw error
    }
  }
}

export const serveDeletion = (table: OperationTable<Session>) => {
  table.serve(core.deleteAccountBlockers, (_args, session) => blockersOf(session).map((reason) => ({ reason })))
}
