/** Comes after communities that moved to another node. */

import { leaveCommunity } from '../../src/core_bridge/core'
import { CoreError } from '../../src/core_bridge/native_core'
import { randomId } from '../model/ids'
import { enteredAt, membership } from '../model/rows'
import { comeAfter, findKeeper, hasMoved, leaveBehind, moveAway } from '../protocol/moving_operations'
import { nodeAddress } from './connections'
import type { NodeClient } from './node_client'
import { rewriteAtKeeper } from './rewriting'
import type { Session } from './session'

/** The owner may still be on the way, or the new node away for a moment. */
const firstRetryMs = 500
const longestRetryMs = 30_000
/** Nobody is led from node to node without end. */
const mostNodes = 20
/** Whoever wants to go waits no longer to arrive elsewhere. */
const timeoutMs = 5000

/**
 * Takes the account after its communities, to the nodes that they moved to. Nodes lead on to where a community has gone; one is
 * believed once it says that it keeps it.
 */
export class Following {
  readonly #running = new Map<string, Promise<void>>()

  constructor(private readonly session: Session) {
    // it takes both a node with a double and the one that keeps the community: either may have been away
    session.onReturned(() => {
      for (const node of session.nodes.values()) this.#leaveRestored(node)
    })
  }

  /** Goes wherever a node says that one of its communities is. */
  followMoved(from: NodeClient, pauseMs = firstRetryMs) {
    for (const { id, about } of from.copy.communities.values()) {
      // a node may lead nowhere with what was never entered there
      const entered = this.session.home.copy.accountRows.get(enteredAt, id)?.node
      if (about?.keptBy && entered) this.follow(from, id, entered, pauseMs).catch(() => {})
    }
  }

  /** `first` is the node that is asked first who keeps it. */
  follow(from: NodeClient, communityId: string, first = from.copy.address, pauseMs = firstRetryMs) {
    const known = this.#running.get(communityId)
    if (known) return known
    const following = this.#follow(from, communityId, first).finally(() => this.#running.delete(communityId))
    this.#running.set(communityId, following)
    const lookAgain = (afterMs: number, nextMs: number) =>
      this.session.after(afterMs, () => this.followMoved(from, nextMs))
    following.then(
      // it may have moved on meanwhile
      () => lookAgain(firstRetryMs, firstRetryMs),
      () => lookAgain(pauseMs, Math.min(pauseMs * 2, longestRetryMs)),
    )
    return following
  }

  /** Ends when the account is where its communities have gone; no node holds it up by never telling. */
  async caughtUp() {
    const known = Promise.allSettled([...this.session.nodes.values()].map(({ sync }) => sync.caughtUp()))
    const there = known.then(() => Promise.allSettled(this.#running.values()))
    await Promise.race([there, this.session.wait(timeoutMs)])
  }

  async #follow(from: NodeClient, communityId: string, first: string) {
    const { session } = this
    const to = await session.addNode(await this.keeperOf(first, communityId))
    await session.setKeeper(to, communityId)
    if (to === from) return
    // a restored node may have let them in when the community had moved away: they come in where it is by the same link
    const { code = '' } = from.copy.accountRows.get(membership, communityId) ?? {}
    await to.change(comeAfter, { communityId, marks: from.copy.decidedIn(communityId), code })
    // nobody is without it in between
    await to.sync.caughtUp()
    await rewriteAtKeeper(session, from, to, communityId)
    // the old node may be gone for good
    await from.change(leaveBehind, { communityId }).finally(() => {
      // not waited for: what waits may be on its way after the community, which moves on already
      session.sendWaiting().catch(() => {})
    })
  }

  /** Asks from node to node until one keeps the community. */
  async keeperOf(first: string, communityId: string) {
    const asked = new Set<string>()
    let coming = ''
    for (let address = first; !asked.has(address); ) {
      asked.add(address)
      const known = await this.session.askAnyNode(address, findKeeper, { communityId })
      if (known.isHere) return address
      if (known.isComing) coming = address
      if (known.address === '' || asked.size === mostNodes) throw new CoreError('unknown community')
      address = nodeAddress(known.address)
    }
    // one names the other: it is on its way, and its owner opens it
    if (coming === '') throw new CoreError(hasMoved)
    await this.session.askAnyNode(coming, comeAfter, { communityId, marks: [], code: '' }, randomId())
    return coming
  }

  /** A node that was restored has people back in what they have left. Where they are in it elsewhere, it has moved. */
  async leaveAgain(node: NodeClient, communityId: string) {
    const entered = this.session.home.copy.accountRows.get(enteredAt, communityId)?.node ?? node.copy.address
    if (entered === node.copy.address) await node.change(leaveCommunity, { communityId })
  }

  /**
   * A node that was restored from before a move has the community again, and its members in it. Those who know better close it
   * there, or leave.
   */
  async #leaveRestored(node: NodeClient) {
    const { session } = this
    const { address } = node.copy
    for (const communityId of node.copy.accountRows.all(membership).keys()) {
      const entered = session.home.copy.accountRows.get(enteredAt, communityId)?.node
      if (!entered || entered === address || this.#running.has(communityId)) continue
      try {
        const keeper = await this.keeperOf(entered, communityId)
        if (keeper === address) {
          await session.setKeeper(node, communityId)
          continue
        }
        const isOwner = session.community(communityId).community.isOwner(session.me)
        const { isHere, isComing } = await node.ask(findKeeper, { communityId })
        if (isOwner && (isHere || isComing))
          await node.change(moveAway, { communityId, address: keeper, upTo: Number.MAX_SAFE_INTEGER })
        await node.change(leaveBehind, { communityId })
      } catch {
        // tried again when the node is back the next time
      }
    }
  }
}
