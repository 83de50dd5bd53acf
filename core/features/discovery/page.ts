/** Finds communities in the directories of all nodes that the account is connected to. */
import * as core from '../../../src/core_bridge/core'
import { CoreError, isRefusal } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { nodeTooOld } from '../../page/connections'
import { forwardToCommunity } from '../../page/forward'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { isValidListing, mostFound, searchListings } from './model'

/** After the first answer, the other connected nodes have this long. Nodes that are away aren't waited for. */
const timeoutMs = 1000

export const serveDiscovery = (table: OperationTable<Session>) => {
  forwardToCommunity(table, core.myListing, core.setListing, core.setShortLink)

  // A node too old to know this operation simply has no discovery, so the answer is false; other
  // failures go on to the caller.
  table.serve(core.discoveryAvailable, async ({ communityId }, session) => {
    const asked = session.community(communityId).node.ask(core.discoveryAvailable, { communityId })
    return asked.catch((error) => {
      if (isRefusal(error, nodeTooOld)) return false
      throw error
    })
  })

  table.serve(core.discover, async ({ query, tag, language }, session) => {
    const found: core.ListingView[] = []
    const ask = async (node: NodeClient) => {
      const { address } = node.copy
      const listings = await node.ask(searchListings, { query, tag, language })
      // A node cuts and checks its listings itself, but an altered one may not, so the page does
      // both again.
      for (const { communityId, code, ...listing } of listings.slice(0, mostFound)) {
        if (!isValidListing({ ...listing, code })) continue
        found.push({
          ...listing,
          id: communityId,
          node: address,
          // made with the node's own address, so that a node can't list communities of others
          joinAddress: `${address}/join#${code}`,
          shortLink: undefined,
          vanity: undefined,
          joined: session.nodeOf(communityId) === node,
        })
      }
    }
    const nodes = [...session.nodes.values()]
    const answers = nodes.map(ask)
    const fromConnected = answers.filter((_answer, i) => nodes[i]?.sync.isCurrent)
    // One answer is enough to go on. If every node fails, the error of the first in `nodes` is
    // thrown instead of the `AggregateError`.
    await Promise.any(answers).catch(({ errors: [error] }: AggregateError) => {
      throw error
    })
    // `allSettled` keeps a failing node from ending the wait. If one node answers after 50 ms and
    // another connected one needs 3 s, the result comes after about 1050 ms, without the slow
    // one's listings.
    await Promise.race([Promise.allSettled(fromConnected), session.wait(timeoutMs)])
    return found.sort((one, other) => other.members - one.members || one.name.localeCompare(other.name))
  })

  table.serve(core.reportListing, async (report, session) => {
    // The node is looked up by address among those of the session, so a report for any other
    // address is refused.
    const node = session.nodes.get(report.serverAddress)
    if (!node) throw new CoreError("couldn't reach that node")
    await node.change(core.reportListing, report)
  })
}
