/** What the page asks of its host, and the host answers. */
import { remoteOperation } from '../core_bridge/link'
import { bool, bytes, fields, list, nothing, optional, text, u32, type Value } from '../core_bridge/wire'

/** Replaces one of the start-up files, whole or not at all. */
export const writeStartFile = remoteOperation(1, 'writeStartFile', { name: text, content: text }, nothing)

/** Opens an http or https address in the person's browser. */
export const openAddress = remoteOperation(2, 'openAddress', { address: text }, bool)

/** Writes a line to the terminal that Velwyn was started from. */
export const printLine = remoteOperation(3, 'printLine', { line: text }, nothing)

/** The folder for downloads, which may not be there yet. */
export const downloadsDirectory = remoteOperation(4, 'downloadsDirectory', {}, text)

const storedValue = fields({ key: text, value: bytes })
const storedChange = fields({ key: text, value: optional(bytes) })
const keyRange = fields({ from: text, to: text })
export type StoredValue = Value<typeof storedValue>
export type StoredChange = Value<typeof storedChange>
export type KeyRange = Value<typeof keyRange>

/** The device's encrypted store: texts as keys, in their order, and bytes as values. */
export const storeRead = remoteOperation(10, 'storeRead', { keys: list(text) }, list(optional(bytes)))

/** Keys from `from` up to, but without, `to`; the last ones first when `backwards`. */
export const storeRange = remoteOperation(
  11,
  'storeRange',
  { from: text, to: text, limit: u32, backwards: bool },
  list(storedValue),
)

/** Erases the ranges, then writes the changes (an absent value erases its key), all or nothing. */
export const storeWrite = remoteOperation(
  12,
  'storeWrite',
  { changes: list(storedChange), erased: list(keyRange) },
  nothing,
)

/** Keeps a copy of the store's key that only `secret` opens. */
export const storeLockCopy = remoteOperation(13, 'storeLockCopy', { secret: bytes }, nothing)

/** Opens a store whose key is lost or damaged with the copy of its key. */
export const storeUnlock = remoteOperation(14, 'storeUnlock', { secret: bytes }, nothing)

/** Erases everything on this device. */
export const storeErase = remoteOperation(15, 'storeErase', {}, nothing)
