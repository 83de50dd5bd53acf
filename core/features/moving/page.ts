/** Moves a community to another node. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { member } from '../../model/rows'
import { nodeAddress } from '../../page/connections'
import type { CommunityPlace, Session } from '../../page/session'
import { packBots } from '../bots/moving'
import { packListing } from '../discovery/moving'
import { packFollows } from '../follows/moving'
import { sendNewNode } from '../invitations/telling'
import { findAcquaintance } from '../people/finding'
import { move } from './carrying'

/** What isn't in the community's own rows, and is made again at the new node. */
const packers = [packBots, packListing, packFollows]

/** How many offline members are sent the new node's address. In a larger community the others may have to be invited again. */
const mostNotified = 200

/**
 * Members who are offline now. If the old node is gone when they come back, they can't learn from it that the community has
 * moved, so their home nodes are told, unless that is the old node itself.
 */
const offlineMembers = (session: Session, { node, community }: CommunityPlace) => {
  const online = new Set([session.me, ...session.presence.statuses.map(({ userId }) => userId)])
  return [...community.all(member)]
    .flatMap(([id, { botKind }]) => (online.has(id) || botKind !== '' ? [] : (findAcquaintance(session, id) ?? [])))
    .filter(({ known }) => known.profile.homeServer !== node.copy.address)
    .slice(0, mostNotified)
}

export const serveMoving = (table: OperationTable<Session>) => {
  table.serve(core.moveCommunity, async ({ communityId, serverAddress }, session) => {
    const place = session.community(communityId)
    const { node: from, community } = place
    const address = nodeAddress(serverAddress)
    if (address === from.copy.address) throw new CoreError('The community is already on that node.')
    if (!community.isOwner(session.me)) throw new CoreError("Only the community's owner can move it.")
    const packed = await Promise.all(packers.map((pack) => pack(from, communityId)))
    const to = await session.addNode(address)
    const offline = offlineMembers(session, place)
    await move(from, to, community)
    await session.movedCommunities.follow(from, communityId).catch((error) => {
      // the old node may be gone by now: what counts is that the community is read from the new one
      if (session.nodeOf(communityId) !== to) throw error
    })
    for (const unpack of packed) await unpack(to)
    await sendNewNode(session, communityId, offline)
  })
}
