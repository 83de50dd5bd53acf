/** Moving a community to another node. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { nodeAddress } from '../../page/connections'
import { move } from '../../page/moving'
import type { Session } from '../../page/session'
import { packBots } from '../bots/moving'
import { packListing } from '../discovery/moving'
import { packFollows } from '../follows/moving'

export const serveMoving = (table: OperationTable<Session>) => {
  table.serve(core.moveCommunity, async ({ communityId, serverAddress }, session) => {
    const { node: from, community } = session.community(communityId)
    const address = nodeAddress(serverAddress)
    if (address === from.copy.address) throw new CoreError('The community is already on that node.')
    if (!community.isOwner(session.me)) throw new CoreError("Only the community's owner can move it.")
    const unpackBots = await packBots(from, communityId)
    const unpackListing = await packListing(from, communityId)
    const unpackFollows = await packFollows(from, communityId)
    const to = await session.deal(address)
    await move(from, to, community)
    await session.following.follow(from, communityId)
    await unpackBots(to)
    await unpackListing(to)
    await unpackFollows(to)
  })
}
