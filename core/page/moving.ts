/** Carries a community to another node, and comes after those that moved. */

import { CoreError, isRefusal } from '../../src/core_bridge/native_core'
import { type Community, peopleReading } from '../model/community'
import { randomId } from '../model/ids'
import { enteredAt, founderOf, membership, profile } from '../model/rows'
import type { Said } from '../model/said'
import { noFile, readPiece } from '../protocol/file_operations'
import {
  bringFile,
  bringLinks,
  bringRows,
  type CarriedFile,
  comeAfter,
  expectCommunity,
  findKeeper,
  hasMoved,
  leaveBehind,
  listBelongings,
  moveAway,
  type Reached,
  takeLinks,
  takeRows,
} from '../protocol/moving_operations'
import { nodeAddress } from './connections'
import type { NodeClient } from './node_client'
import type { Session } from './session'
import { Pace } from './transfers'

/** Rounds until nothing changes between the last look and the move. */
const mostRounds = 100
/** Where people write all the time, they wait a moment for the last round. */
const quietAfter = 2
/** The owner may still be on the way, or the new node away for a moment. */
const firstPauseMs = 500
const longestPauseMs = 30_000
/** Nobody is led from node to node without end. */
const mostNodes = 20
/** Whoever wants to go waits no longer to arrive elsewhere. */
const arrivalMs = 5000

/** Brings what changed after one number and up to another. */
const carryRows = async (from: NodeClient, to: NodeClient, communityId: string, after: number, upTo: number) => {
  let reached: Reached | undefined
  do {
    const taken = await from.ask(takeRows, { communityId, after, upTo, reached })
    if (taken.carried.length > 0) await to.change(bringRows, { communityId, carried: taken.carried })
    reached = taken.reached
  } while (reached)
}

const carryFile = async (from: NodeClient, to: NodeClient, communityId: string, file: CarriedFile) => {
  try {
    const pace = new Pace()
    for (let at = 0; at < file.size; ) {
      const asked = { communityId, fileId: file.id, from: at, messageId: '' }
      at += await pace.measure(async (most) => {
        const { piece } = await from.ask(readPiece, { ...asked, most })
        await to.call(bringFile, { communityId, file, from: asked.from, piece })
        return piece.length
      })
    }
  } catch (error) {
    // somebody has just deleted it
    if (!isRefusal(error, noFile)) throw error
  }
}

/** Whoever writes there waits no longer than the last round takes, also when it fails. */
export const move = async (from: NodeClient, to: NodeClient, community: Community) => {
  try {
    await carryAll(from, to, community)
  } catch (error) {
    await from.ask(listBelongings, { communityId: community.id, hold: false }).catch(() => {})
    throw error
  }
}

const carryAll = async (from: NodeClient, to: NodeClient, community: Community) => {
  const { id: communityId, about } = community
  if (!about) throw new CoreError('unknown community')
  const owners = [founderOf(about), ...about.handovers.map(({ to }) => to)]
  const profiles = [...new Set(owners)].flatMap((id) => community.get(profile, id) ?? [])
  await to.change(expectCommunity, { about: { ...about, keptBy: from.copy.address }, profiles })
  const carriedFiles = new Set<string>()
  let carriedUpTo = 0
  for (let round = 0; round < mostRounds; round++) {
    const { files, latest } = await from.ask(listBelongings, { communityId, hold: round >= quietAfter })
    for (const file of files) {
      if (!carriedFiles.has(file.id)) await carryFile(from, to, communityId, file)
      carriedFiles.add(file.id)
    }
    await carryRows(from, to, communityId, carriedUpTo, latest)
    carriedUpTo = latest
    // those who were sent a link still find the way
    await to.change(bringLinks, { communityId, links: await from.ask(takeLinks, { communityId }) })
    if (await from.change(moveAway, { communityId, address: to.copy.address, upTo: latest })) return
  }
  throw new CoreError('roster kept changing; gave up')
}

/**
 * Takes the account after its communities, to the nodes that they moved to. Nodes lead on to where a community has gone; one is
 * believed once it says that it keeps it.
 */
export class Following {
  readonly #underWay = new Map<string, Promise<void>>()

  constructor(private readonly session: Session) {
    session.onReturned((node) => this.#leaveDoubles(node))
  }

  /** Goes wherever a node says that one of its communities is. */
  look(from: NodeClient, pauseMs = firstPauseMs) {
    for (const { id, about } of from.copy.communities.values()) {
      if (about?.keptBy) this.follow(from, id, pauseMs).catch(() => {})
    }
  }

  follow(from: NodeClient, communityId: string, pauseMs = firstPauseMs) {
    const known = this.#underWay.get(communityId)
    if (known) return known
    const following = this.#follow(from, communityId).finally(() => this.#underWay.delete(communityId))
    this.#underWay.set(communityId, following)
    const lookAgain = (afterMs: number, nextMs: number) => this.session.after(afterMs, () => this.look(from, nextMs))
    following.then(
      // it may have moved on meanwhile
      () => lookAgain(firstPauseMs, firstPauseMs),
      () => lookAgain(pauseMs, Math.min(pauseMs * 2, longestPauseMs)),
    )
    return following
  }

  /** Ends when the account is where its communities have gone; no node holds it up by never telling. */
  async arrived() {
    const known = Promise.allSettled([...this.session.nodes.values()].map(({ sync }) => sync.caughtUp()))
    const there = known.then(() => Promise.allSettled(this.#underWay.values()))
    await Promise.race([there, new Promise<void>((resolve) => this.session.after(arrivalMs, resolve))])
  }

  async #follow(from: NodeClient, communityId: string) {
    const { session } = this
    const to = await session.deal(await this.keeperOf(from.copy.address, communityId))
    await session.believe(to, communityId)
    if (to === from) return
    await to.change(comeAfter, { communityId, marks: from.copy.decidedIn(communityId) })
    // nobody is without it in between
    await to.sync.caughtUp()
    await this.#giveBack(from, to, communityId)
    await from.change(leaveBehind, { communityId })
    await session.sendWaiting()
  }

  /**
   * A node that was restored from before a move takes messages until somebody comes who knows better. Whoever wrote them there
   * writes them again where the community is; one that is there already stays as it is.
   */
  async #giveBack(from: NodeClient, to: NodeClient, communityId: string) {
    const { me, outbox } = this.session
    for (const [scope, written] of from.copy.channels) {
      const channel = to.copy.channels.get(scope)
      if (!channel || channel.community.id !== communityId) continue
      const { channelId } = channel
      const readers = [...peopleReading(written.community, channelId)]
      const missing: Said[] = []
      for (const said of [...written.latest()].reverse()) {
        if (said.authorId !== me || said.withdrawn) continue
        await to.copySingle(channel, [said.born])
        if (channel.get(said.id)) break
        missing.unshift(said)
      }
      for (const { id: localId, content } of missing)
        await outbox.add({ localId, communityId, channelId, content }, readers)
    }
  }

  /** Asks from node to node until one keeps the community. */
  async keeperOf(first: string, communityId: string) {
    const asked = new Set<string>()
    let coming = ''
    for (let address = first; !asked.has(address); ) {
      asked.add(address)
      const known = await this.session.visit(address, findKeeper, { communityId })
      if (known.isHere) return address
      if (known.isComing) coming = address
      if (known.address === '' || asked.size === mostNodes) throw new CoreError('unknown community')
      address = nodeAddress(known.address)
    }
    // one names the other: it is on its way, and its owner opens it
    if (coming === '') throw new CoreError(hasMoved)
    await this.session.visit(coming, comeAfter, { communityId, marks: [] }, randomId())
    return coming
  }

  /**
   * A node that was restored from before a move has the community again, and its members in it. Those who know better close it
   * there, or leave.
   */
  async #leaveDoubles(node: NodeClient) {
    const { session } = this
    const { address } = node.copy
    for (const communityId of node.copy.own.all(membership).keys()) {
      const entered = session.home.copy.own.get(enteredAt, communityId)?.node
      if (!entered || entered === address || this.#underWay.has(communityId)) continue
      try {
        const keeper = await this.keeperOf(entered, communityId)
        if (keeper === address) {
          await session.believe(node, communityId)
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
