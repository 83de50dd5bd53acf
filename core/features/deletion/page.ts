/** Deletes an account on all its nodes. */
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { u64 } from '../../../src/core_bridge/wire'
import { dayMs, hourMs } from '../../model/times'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { put } from '../../page/store'
import { accountDeleted, eraseAccount } from '../../protocol/deletion_operations'
import { communityName } from '../feeds/communities'
import { ownedWithOthers } from './model'

/** A node that wasn't there for so long holds nobody back. */
const longestAwayMs = 30 * dayMs

const reachedKey = (address: string) => `node-reached/${address}`

const noteReached = (session: Session, nodes: readonly NodeClient[]) =>
  session.store.write(nodes.map(({ copy }) => put(reachedKey(copy.address), u64, Date.now())))

/** Notes which nodes are there. */
export const listenForDeletion = (session: Session) => {
  session.onReturned((node) => noteReached(session, [node]).catch(() => {}))
  session.every(hourMs, () =>
    noteReached(
      session,
      [...session.nodes.values()].filter(({ sync }) => sync.isCurrent),
    ),
  )
}

const blockersOf = (session: Session) =>
  session.communities
    .filter(({ community }) => ownedWithOthers(community, session.me))
    .map(({ community }) => communityName(session, community))

/** Fails where the node can't be reached. It is asked as at any start: no node knows that its person wants to go. */
const isDeletedAt = async ({ account: { connections } }: Session, address: string) => {
  try {
    await connections.leave(address)
    await connections.to(address)
    return false
  } catch (error) {
    if (isRefusal(error, accountDeleted)) return true
    throw error
  }
}

/** Whether a node takes part. One that is only away for now stops everything while nothing is deleted yet. */
const takesPart = async (session: Session, node: NodeClient) => {
  const { address } = node.copy
  try {
    return !(await isDeletedAt(session, address))
  } catch (error) {
    // it refuses to be asked as well
    if (!(error instanceof ConnectionLost)) return true
    const reachedAt = await session.store.read(reachedKey(address), u64)
    if (reachedAt === undefined) await noteReached(session, [node])
    else if (Date.now() - reachedAt > longestAwayMs) return false
    throw error
  }
}

const eraseAt = async (session: Session, node: NodeClient, signature: Uint8Array) => {
  try {
    await node.ask(eraseAccount, { signature })
  } catch (error) {
    // the answer may be lost with the connection
    if (!(await isDeletedAt(session, node.copy.address))) throw error
  }
}

/** The home node comes last: where something breaks, it can all be done again. Answers the others that didn't. */
export const deleteEverywhere = async (session: Session) => {
  const { account, home } = session
  const { address: homeAddress } = home.copy
  if (await isDeletedAt(session, homeAddress)) return []
  await session.following.caughtUp()
  const blockers = blockersOf(session)
  if (blockers.length > 0) {
    const names = blockers.join(', ')
    throw new CoreError(
      `You own communities other people are in: ${names}. Hand each one over to someone, or delete it, first.`,
    )
  }
  const signature = await account.signDeletion()
  const others = [...session.nodes.values()].filter((node) => node !== home)
  const taking = await Promise.all(others.map((node) => takesPart(session, node)))
  const keeping: string[] = []
  for (const node of others.filter((_node, i) => taking[i])) {
    // all were there a moment ago: none holds the others up by going now
    await eraseAt(session, node, signature).catch(() => keeping.push(node.copy.address))
  }
  await eraseAt(session, home, signature)
  return keeping
}

export const serveDeletion = (table: OperationTable<Session>) => {
  table.serve(core.deleteAccountBlockers, (_args, session) => blockersOf(session).map((reason) => ({ reason })))
}
