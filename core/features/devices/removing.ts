/**
 * Tells nodes that a device was removed at which the account has nothing any more, and so doesn't sign in: whoever has the device
 * could go on there as its owner.
 */
import { text, u64 } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import { dayMs } from '../../model/times'
import { DeliveryQueue, isTemporary } from '../../page/delivery_queue'
import type { Session } from '../../page/session'

/** A node that is away for so long is given up. */
const longestMs = 30 * dayMs

const OwedRemoval = growing({ address: field(1, text), at: field(2, u64) })

export const owedRemovals = part(
  (session: Session) =>
    new DeliveryQueue(
      session,
      'removals-owed/',
      OwedRemoval,
      ({ address }) => address,
      async ({ address, at }) => {
        if (Date.now() > at + longestMs) return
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
  await owedRemovals(session).add(...others.map((address) => ({ address, at: Date.now() })))
}
