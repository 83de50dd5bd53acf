/**
 * Leaves communities and conversations. If the node is offline they are gone from the screen at once, and the node is told when
 * it is back.
 */
import * as core from '../../../src/core_bridge/core'
import { ConnectionLost } from '../../../src/core_bridge/link'
import { CoreError, isRefusal } from '../../../src/core_bridge/native_core'
import { text, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import { communityKeeper } from '../../model/rows'
import { DeliveryQueue } from '../../page/delivery_queue'
import type { NodeClient } from '../../page/node_client'
import type { Session } from '../../page/session'
import { communityMoved } from '../../protocol/moving_operations'

const QueuedLeaving = growing({ address: field(1, text), communityId: field(2, text) })
type QueuedLeaving = Value<typeof QueuedLeaving>

class Leaving {
  readonly #queue: DeliveryQueue<QueuedLeaving>

  constructor(private readonly session: Session) {
    const nameOf = ({ communityId }: QueuedLeaving) => communityId
    this.#queue = new DeliveryQueue(session, 'leaving-owed/', QueuedLeaving, nameOf, (queued) =>
      this.#leaveLate(queued),
    )
    // all devices take part, since the one on which the person has left may never be opened again
    session.onChanged(communityKeeper, ({ id, value }) => {
      if (value) this.#queueIfLeft(id)
      else this.#discardUnsent(id).catch(() => {})
    })
    session.onHomeReturned(() => {
      for (const id of session.home.copy.accountRows.all(communityKeeper).keys()) this.#queueIfLeft(id)
    })
  }

  /** Queues a community that this or another device has left while its keeper was offline: see `leave`. */
  #queueIfLeft(communityId: string) {
    const { node, former: [address] = [] } = this.session.home.copy.accountRows.get(communityKeeper, communityId) ?? {}
    // if this fails, the next connection to the home node tries again
    if (node === '' && address) this.#queue.add({ address, communityId }).catch(() => {})
  }

  /** The account is out of a community: what still waited to be written there mustn't be sent if the person joins again. */
  async #discardUnsent(communityId: string) {
    await this.session.keepers.settled(communityId)
    if (!this.session.nodeOf(communityId)) await this.session.outbox.discardAll(communityId)
  }

  async leave(communityId: string) {
    const { session } = this
    const { node } = session.community(communityId)
    // until the account has followed the community to its new node, `node` is the former one
    const address = session.keepers.addressOf(communityId) ?? node.copy.address
    const hasLeft = address === node.copy.address && (await this.#leaveNow(node, communityId))
    if (hasLeft) return session.decide(communityKeeper, communityId, undefined)
    // an empty address hides the community on all devices, and has them tell the node when it is back
    await session.keepers.note(communityId, { node: '', former: [address] })
  }

  async #leaveNow(node: NodeClient, communityId: string) {
    if (!node.sync.isCurrent) return false
    try {
      await node.change(core.leaveCommunity, { communityId })
      return true
    } catch (error) {
      if (error instanceof ConnectionLost) return false
      throw error
    }
  }

  async #leaveLate({ address, communityId }: QueuedLeaving) {
    const { session } = this
    // another device may have told the node already, and the person may have joined again
    await session.home.sync.caughtUp().catch(() => {})
    if (!(await this.#hasLeft(communityId)) || !(await session.keepers.endedAt(address, communityId))) return
    try {
      await session.movedCommunities.leaveAtKeeper(address, communityId)
      // as long as the copy has a conversation of two, it would be on the screen again
      await session.nodes.get(address)?.sync.caughtUp()
    } catch (error) {
      const isMoving = isRefusal(error, communityMoved)
      if (error instanceof ConnectionLost || !(error instanceof CoreError) || isMoving) throw error
      // the node has refused, as it does for owners: show the community again
      if (!isRefusal(error, 'unknown community'))
        return session.keepers.note(communityId, { node: address, former: [] })
    }
    if (await this.#hasLeft(communityId)) await session.decide(communityKeeper, communityId, undefined)
  }

  /** Whether the person has left, and isn't joining again just now. */
  async #hasLeft(communityId: string) {
    await this.session.keepers.settled(communityId)
    return this.session.keepers.addressOf(communityId) === ''
  }
}

export const leavingOf = part((session: Session) => new Leaving(session))
