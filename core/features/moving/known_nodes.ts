/** Lists the nodes that the account knows, and how fast they answer. */
import type { NodeLatencyView } from '../../../src/core_bridge/core'
import { profile } from '../../model/rows'
import { openLink } from '../../page/connections'
import type { Session } from '../../page/session'
import { hello, protocolVersion } from '../../protocol/node_operations'

const mostNodes = 20
const timeoutMs = 3000

/** Measured without signing in, so that the node doesn't learn who asks. */
const latencyOf = async (address: string) => {
  const link = await openLink(address)
  const start = performance.now()
  await link.call(hello, { version: protocolVersion }).finally(() => link.close())
  return Math.round(performance.now() - start)
}

const timed = async (address: string): Promise<NodeLatencyView> => {
  const late = new Promise<undefined>((resolve) => setTimeout(resolve, timeoutMs))
  return { address, latencyMs: await Promise.race([latencyOf(address).catch(() => undefined), late]) }
}

/** Measures nodes and sorts them: the fastest first, those that don't answer last. */
export const nodesTimed = async (addresses: Iterable<string>) => {
  const nodes = await Promise.all([...new Set(addresses)].slice(0, mostNodes).map(timed))
  const slowness = ({ latencyMs = Number.MAX_VALUE }: NodeLatencyView) => latencyMs
  return nodes.sort((a, b) => slowness(a) - slowness(b))
}

/** The account's nodes, and the home nodes of people in the communities that it owns. */
export const knownNodes = (session: Session) => {
  const homes = session.communities
    .filter(({ community }) => community.isOwner(session.me))
    .flatMap(({ community }) => [...community.all(profile).values()].map((known) => known.profile.homeServer))
  return [...session.nodes.keys(), ...homes]
}
