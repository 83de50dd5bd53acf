/** Deletes an account on all its nodes. */
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { u64 } from '../../../src/core_bridge/wire'
import { dayMs, hourMs } from '../../model/times'
import type { Session } from '../../page/session'
import { put } from '../../page/store'
import { accountDeleted, eraseAccount } from '../../protocol/deletion_operations'
import { communityName } from '../feeds/communities'
import { ownedWithOthers } from './model'

/** A node that hasn't been reached for this time no longer prevents the deletion. */
const longestAwayMs = 30 * dayMs

const reachedKey = (address: string) => `node-reached/${address}`

const noteReached = (session: Session, addresses: readonly string[]) =>
  session.store.write(addresses.map((address) => put(reachedKey(address), u64, Date.now())))

/** Stores for each node when it was last reached. */
export const listenForDeletion = (session: Session) => {
  session.onReturned((node) => noteReached(session, [node.copy.address]).catch(() => {}))
  session.every(hourMs, () =>
    noteReached(
      session,
      [...session.nodes].flatMap(([address, { sync }]) => (sync.isCurrent ? address : [])),
    ),
  )
}

const blockersOf = (session: Session) =>
  session.communities
    .filter(({ community }) => ownedWithOthers(community, session.me))
    .map(({ community }) => communityName(session, community))

/**
 * Whether a node has already deleted the account. Throws if it can't be reached. The page only signs in for this, so no node
 * learns yet that the person wants to delete their account.
 */
const isDeletedAt = async (session: Session, address: string) => {
  try {
    await session.visit(address)
    return false
  } catch (error) {
    if (isRefusal(error, accountDeleted)) return true
    throw error
  }
}

/**
 * What a node still has of the account, and whether it can be asked to delete it. Throws if the node is away but was reached
 * lately: nothing is deleted yet, so the person can try again later.
 */
const stateAt = async (session: Session, address: string): Promise<'deleted' | 'there' | 'unreachable'> => {
  try {
    return (await isDeletedAt(session, address)) ? 'deleted' : 'there'
  } catch (error) {
    // the node is there, but refuses to sign the account in: still ask it to delete the account
    if (!(error instanceof ConnectionLost)) return 'there'
    const reachedAt = await session.store.read(reachedKey(address), u64)
    // this device has never reached the node: count the month from now
    if (reachedAt === undefined) await noteReached(session, [address])
    else if (Date.now() - reachedAt > longestAwayMs) return 'unreachable'
    throw error
  }
}

const eraseAt = async (session: Session, address: string, signature: Uint8Array) => {
  try {
    await session.askAnyNode(address, eraseAccount, { signature })
  } catch (error) {
    // the node may have deleted the account although its answer was lost
    if (!(await isDeletedAt(session, address))) throw error
  }
}

/**
 * Deletes the account at all its nodes, at the home node last, so that everything can be repeated if something fails. Returns
 * the addresses of nodes that didn't delete it.
 */
export const deleteEverywhere = async (session: Session) => {
  const { account, home } = session
  const { address: homeAddress } = home.copy
  if (await isDeletedAt(session, homeAddress)) return []
  await session.movedCommunities.caughtUp()
  const blockers = blockersOf(session)
  if (blockers.length > 0) {
    const names = blockers.join(', ')
    throw new CoreError(
      `You own communities other people are in: ${names}. Hand each one over to someone, or delete it, first.`,
    )
  }
  const signature = await account.signDeletion()
  const others = session.usedNodes.filter((address) => address !== homeAddress)
  const states = await Promise.all(others.map((address) => stateAt(session, address)))
  const notDeletedAt = others.filter((_address, i) => states[i] === 'unreachable')
  for (const address of others.filter((_address, i) => states[i] === 'there')) {
    // all nodes answered a moment ago: if one fails now, continue with the others
    await eraseAt(session, address, signature).catch(() => notDeletedAt.push(address))
  }
  await eraseAt(session, homeAddress, signature)
  return notDeletedAt
}

export const serveDeletion = (table: OperationTable<Session>) => {
  table.serve(core.deleteAccountBlockers, (_args, session) => blockersOf(session).map((reason) => ({ reason })))
}
