/** Which nodes there are, and moving a community to one of them. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { profile } from '../../model/rows'
import { nodeAddress, openLink } from '../../page/connections'
import { move } from '../../page/moving'
import type { Session } from '../../page/session'
import { hello, protocolVersion } from '../../protocol/node_operations'
import { packBots } from '../bots/moving'
import { packListing } from '../discovery/moving'
import { packFollows } from '../follows/moving'

const mostNodes = 20
const patienceMs = 3000

/** The nodes that the account deals with, and the homes of those who are in a community of its own. */
const knownNodes = (session: Session) => {
  const homes = session.communities
    .filter(({ community }) => community.isOwner(session.me))
    .flatMap(({ community }) => [...community.all(profile).values()].map((known) => known.profile.homeServer))
  return [...new Set([...session.nodes.keys(), ...homes])].slice(0, mostNodes)
}

/** Without signing in: a node needn't know who asks. */
const latency = async (address: string) => {
  const link = await openLink(address)
  const start = performance.now()
  await link.call(hello, { version: protocolVersion }).finally(() => link.close())
  return Math.round(performance.now() - start)
}

export const serveMoving = (table: OperationTable<Session>) => {
  table.serve(core.nodeLatencies, (_args, session) =>
    Promise.all(
      knownNodes(session).map(async (address) => {
        const late = new Promise<undefined>((resolve) => setTimeout(resolve, patienceMs))
        const latencyMs = await Promise.race([latency(address).catch(() => undefined), late])
        return { address, latencyMs }
      }),
    ),
  )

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
    await session.following.follow(from, communityId, address)
    await unpackBots(to)
    await unpackListing(to)
    await unpackFollows(to)
  })
}
