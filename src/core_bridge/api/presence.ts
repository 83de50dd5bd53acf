/** Who is online, and the status that the user has chosen. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, oneOf, optional, record, text, u32, type Value } from '../wire'

/** Other people see an invisible person as offline. */
export const Status = oneOf('online', 'idle', 'dnd', 'invisible')
export type Status = Value<typeof Status>

export const StatusView = record('StatusView', {
  userId: text,
  status: Status,
})
export type StatusView = Value<typeof StatusView>

export const setIdle = asyncOperation(273, { idle: bool }, nothing)
export const setStatus = asyncOperation(289, { status: Status }, nothing)
export const statusOwn = asyncOperation(304, {}, Status)
/** People who aren't in this list look offline. */
export const statuses = asyncOperation(305, {}, list(StatusView))
/** How long nobody has touched keyboard or mouse, in any program; absent: the system doesn't tell. */
export const systemIdleMs = syncOperation(357, {}, optional(u32))
