/**
 * Removes a device from the account. Nodes where the account has nothing any more have to learn it too, although the page
 * doesn't sign in there: otherwise somebody who has the device could still use it there in its owner's name.
 */
import { text, u64 } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import { dayMs } from '../../model/times'
import { DeliveryQueue, isTemporary } from '../../page/delivery_queue'
import type { Session } from '../../page/session'

const giveUpAfterMs = 30 * dayMs

const QueuedRemoval = growing({ address: field(1, text), at: field(2, u64) })

export const queuedRemovals = part(
  (session: Session) =>
    new DeliveryQueue(
      session,
      'removals-owed/',
      QueuedRemoval,
      ({ address }) => address,
      async ({ address, at }) => {
        if (Date.now() > at + giveUpAfterMs) return
        // signing in brings the list of devices
        await session.visit(address).catch((error) => {
          if (isTemporary(error)) throw error
        })
      },
    ),
)

export const removeDevice = async (session: Session, deviceId: string) => {
  await session.account.removeDevice(deviceId)
  const others = session.usedNodes.filter((address) => !session.nodes.has(address))
  await queuedRemovals(session).add(...others.map((address) => ({ address, at: Date.now() })))
}
