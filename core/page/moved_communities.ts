import { deleteCommunity, leaveCommunity } from '../../src/core_bridge/core'
import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { randomId } from '../model/ids'
import { about, membership, noAbout } from '../model/rows'
import { dayMs, minuteMs } from '../model/times'
import { comeAfter, communityMoved, findKeeper, leaveBehind, moveAway, reopen } from '../protocol/moving_operations'
import { nodeAddress } from './connections'
import { giveHandovers } from './handovers'
import type { NodeClient } from './node_client'
import { rewriteAtKeeper } from './rewriting'
import type { Session } from './session'

/** A failed attempt is repeated after this time, then after twice as long, and so on: the new node may be offline. */
const firstRetryMs = 500
const longestRetryMs = 30_000
/** Altered nodes could name each other for ever. */
const mostNodes = 20
/** How long `caughtUp` waits for nodes that don't answer. */
const timeoutMs = 5000
const checkEveryMs = 50
/** How often the page asks whether a node has lost a community for good. */
const checkLostMs = 10 * minuteMs
/**
 * If a node has a community again that it had lost, because somebody has found a better backup or the right folder, the community
 * returns there for this long. Later more would be lost by that than comes back.
 */
const mayReturnMs = 7 * dayMs

/**
 * Finds communities that have moved to another node, and joins them there.
 *
 * Each node that a community has left names the next one. The account changes over only when a node says that it is the keeper:
 * an altered node can name any address, but it can't answer for another node.
 */
export class MovedCommunities {
  /** By community: two attempts at once would join twice. */
  readonly #running = new Map<string, Promise<void>>()
  /** By community: cancels the next attempt. Each has one at most, although any news of a node begins another attempt. */
  readonly #cancelRetries = new Map<string, () => void>()
  /** Communities that the account has left, and still owns at a restored node, until that hears of the new owner. */
  readonly #toLeave = new Set<string>()

  constructor(private readonly session: Session) {
    // all nodes, not only the one that is back: to leave a restored node the page also has to reach the keeper
    session.onReturned(() => {
      for (const node of session.nodes.values()) this.#leaveRestored(node)
    })
    session.onReturned((node) => this.#returnFrom(node))
    session.every(checkLostMs, () => {
      for (const node of session.nodes.values()) this.#returnFrom(node)
    })
    session.onChanged(about, ({ node, id }) => {
      if (this.#toLeave.delete(id)) this.leaveAgain(node, id).catch(() => {})
    })
  }

  /** Follows all communities that have left a node, by what the node says. */
  followMoved(from: NodeClient, pauseMs = firstRetryMs) {
    for (const { id, keeper } of this.#movedFrom(from)) this.follow(from, id, keeper, pauseMs).catch(() => {})
  }

  /** The communities that have left a node while the account is still in them there, with the last keeper that is known. */
  #movedFrom(node: NodeClient) {
    return [...node.copy.communities.values()].flatMap(({ id, about }) => {
      // an altered node could name any community: only those that the account has entered are followed
      const keeper = this.session.keepers.addressOf(id)
      // The community may be back here already, while the account was following it to the noted keeper. As soon as that one's copy
      // has it, this node was restored from a backup, and its owner's page closes it here.
      const isElsewhere = about?.keptBy || (keeper !== node.copy.address && this.session.nodeOf(id) === node)
      return about && keeper && isElsewhere ? { id, keeper } : []
    })
  }

  /**
   * Follows one community, starting with the question to the node `first`. Tries again later by itself, also after success, since
   * the community may have moved on meanwhile. This ends when `from` no longer has the account in the community. If it was
   * restored from a backup, that lasts until the owner's page has closed the community there.
   */
  follow(from: NodeClient, communityId: string, first = from.copy.address, pauseMs = firstRetryMs) {
    const running = this.#running.get(communityId)
    if (running) return running
    this.#cancelRetries.get(communityId)?.()
    const arrival = this.#followToKeeper(from, communityId, first).finally(() => this.#running.delete(communityId))
    this.#running.set(communityId, arrival)
    const retry = () => {
      const nextMs = Math.min(pauseMs * 2, longestRetryMs)
      const cancel = this.session.after(pauseMs, () => this.followMoved(from, nextMs))
      this.#cancelRetries.set(communityId, cancel)
    }
    arrival.then(retry, retry)
    return arrival
  }

  /**
   * Returns to the former keepers of communities that a node has lost, because it was restored from a backup from before they
   * moved there.
   */
  async #returnFrom(node: NodeClient) {
    for (const { communityId, former } of this.session.keepers.lostAt(node)) {
      const answer = await node.ask(findKeeper, { communityId }).catch(() => undefined)
      if (answer?.isLost) this.follow(node, communityId, former).catch(() => {})
    }
  }

  /** Resolves when all moves have been followed, or after a timeout. */
  async caughtUp() {
    const { session } = this
    const until = performance.now() + timeoutMs
    const nodes = () => [...session.nodes.values()]
    await Promise.race([Promise.allSettled(nodes().map(({ sync }) => sync.caughtUp())), session.wait(timeoutMs)])
    // attempts that fail are repeated by themselves
    const isDone = () => nodes().every((node) => node.sync.isCurrent && this.#movedFrom(node).length === 0)
    while (!isDone() && performance.now() < until) await session.wait(checkEveryMs)
  }

  async #followToKeeper(from: NodeClient, communityId: string, first: string) {
    const { session } = this
    const to = await session.addNode(await this.keeperOf(first, communityId))
    await session.keepers.moveTo(to, communityId, [first, from.copy.address])
    if (to === from) return
    // The account may have joined at a restored node, after the community had left it. The new node doesn't know this member
    // yet, and lets them in by the same invite link.
    const { code = '' } = from.copy.accountRows.get(membership, communityId) ?? {}
    await to.change(comeAfter, { communityId, marks: from.copy.decidedIn(communityId), code })
    // leave the old node only when the copy of the new one has the community: the person sees it all the time
    await to.sync.caughtUp()
    await rewriteAtKeeper(session, from, to, communityId)
    await session.verdicts.repeat(from)
    // the old node may be offline for ever: messages are sent all the same
    await from.change(leaveBehind, { communityId }).finally(() => {
      // not awaited: a queued message may itself wait until the community has moved on to yet another node
      session.sendWaiting().catch(() => {})
    })
  }

  /** Asks one node after the other who keeps the community, and returns the keeper's address. */
  async keeperOf(first: string, communityId: string) {
    const askedNodes = new Set<string>()
    let openingAt = ''
    /** The node that has named `address`. */
    let former = ''
    for (let address = first; !askedNodes.has(address); ) {
      askedNodes.add(address)
      const answer = await this.session.askAnyNode(address, findKeeper, { communityId })
      if (answer.isHere) return address
      if (answer.isComing) openingAt = address
      if (answer.isLost && former) {
        // the owner's page opens it with this call; other members' calls are refused and tried again later
        await this.session.askAnyNode(former, reopen, { communityId, address })
        return former
      }
      if (answer.address === '' || askedNodes.size === mostNodes) throw new CoreError('unknown community')
      former = address
      address = nodeAddress(answer.address)
    }
    // Two nodes name each other: the community was copied to the new node, but not opened there yet. Its owner's page opens it
    // with this call; other members' calls are refused and tried again later.
    if (openingAt === '') throw new CoreError(communityMoved)
    await this.session.askAnyNode(openingAt, comeAfter, { communityId, marks: [], code: '' })
    return openingAt
  }

  /**
   * A node that was restored from a backup lists the account in a community that it isn't in there. Leaves or deletes it once
   * more, if the person has done so.
   */
  async leaveAgain(node: NodeClient, communityId: string) {
    const { home, keepers, me } = this.session
    // another device may have joined again, which only the home node knows
    await home.sync.caughtUp().catch(() => {})
    const keeper = keepers.addressOf(communityId)
    if (keeper !== undefined && keeper !== node.copy.address) return
    if (await this.#hasDeleted(node, communityId)) {
      await node.change(deleteCommunity, { communityId })
      return
    }
    await node.sync.caughtUp()
    const community = node.copy.communities.get(communityId)
    // An owner who has left has handed it over before. If they were alone in it, the node would delete it before the page of the
    // new owner has come.
    if (community?.about?.kind === 'community' && community.isOwner(me)) this.#toLeave.add(communityId)
    // with a keeper, the account is in it again or about to follow it here, which this device had missed
    else if (keeper === undefined) await this.leaveAtKeeper(node.copy.address, communityId)
  }

  /** Leaves a community at its present keeper, since it may have moved on from the node where the account was in it. */
  async leaveAtKeeper(address: string, communityId: string) {
    const { session } = this
    const keeper = await this.keeperOf(address, communityId)
    await session.askAnyNode(keeper, leaveCommunity, { communityId }, randomId()).catch((error) => {
      if (!isRefusal(error, 'unknown community')) throw error
    })
    if (keeper !== address) await session.askAnyNode(address, leaveBehind, { communityId }, randomId())
  }

  /** Whether the person has deleted the community at this node, with this device. */
  async #hasDeleted(node: NodeClient, communityId: string) {
    return (await this.session.verdicts.decidedAbout(node, communityId, deleteCommunity)).size > 0
  }

  /**
   * A node that was restored from before a move has the community a second time. The owner's page closes it there, the others
   * leave it. If the owner has deleted it since, it is deleted there too. If that node had only lost the community for a while,
   * the owner's page closes it at the present keeper instead, and all follow it back. Runs whenever a node can be reached again.
   */
  async #leaveRestored(node: NodeClient) {
    const { session } = this
    const { address } = node.copy
    for (const communityId of node.copy.accountRows.all(membership).keys()) {
      const notedKeeper = session.keepers.addressOf(communityId)
      if (!notedKeeper || notedKeeper === address || this.#running.has(communityId)) continue
      try {
        const lastNode = session.nodes.get(notedKeeper)
        if (lastNode && (await this.#hasDeleted(lastNode, communityId))) {
          await node.change(deleteCommunity, { communityId })
          continue
        }
        const keeper = await this.keeperOf(notedKeeper, communityId)
        if (keeper === address) {
          await session.keepers.moveTo(node, communityId, [notedKeeper])
          continue
        }
        const ended = await session.keepers.endedAt(address, communityId)
        if (!ended) continue
        const { community } = session.community(communityId)
        const { isHere, isComing } = await node.ask(findKeeper, { communityId })
        const closes = community.mayCountAsOwner(session.me) && (isHere || isComing)
        if (closes) await giveHandovers(session.account.connections, address, community)
        const { lostBy, stay } = community.about ?? noAbout
        const returns = isHere && lostBy === address && session.now(communityId) < Number(stay) + mayReturnMs
        const upTo = Number.MAX_SAFE_INTEGER
        if (returns) {
          if (closes) await session.keeper(communityId).change(moveAway, { communityId, address, upTo })
          continue
        }
        // closes it whatever was written there since: the authors' pages write that again at the keeper
        if (closes) await node.change(moveAway, { communityId, address: keeper, upTo, ...ended })
        await node.change(leaveBehind, { communityId })
      } catch {
        // tried again with the node's next connection
      }
    }
  }
}
