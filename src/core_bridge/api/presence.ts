/** Who is there, and what the user shows of being there. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, list, nothing, optional, record, text, u32, type Value } from '../wire'

export const StatusView = record('StatusView', {
  userId: text, // the person's id
  status: text, // "online", "idle", "dnd" or "invisible"
})
export type StatusView = Value<typeof StatusView>

export const setIdle = asyncOperation(273, { idle: bool }, nothing)
export const setStatus = asyncOperation(289, { status: text }, nothing)
export const statusOwn = asyncOperation(304, {}, text)
export const statuses = asyncOperation(305, {}, list(StatusView))
export const systemIdleMs = syncOperation(357, {}, optional(u32))
