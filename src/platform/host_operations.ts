/** What the page asks of its host, and the host answers. */
import { remoteOperation } from '../core_bridge/link'
import { bool, bytes, fields, list, nothing, oneOf, optional, text, u32, u64, type Value } from '../core_bridge/wire'

/** Replaces one of the start-up files, whole or not at all. */
export const writeStartFile = remoteOperation(1, 'writeStartFile', { name: text, content: text }, nothing)

/** Opens an http or https address in the person's browser. */
export const openAddress = remoteOperation(2, 'openAddress', { address: text }, bool)

/** Writes a line to the terminal that Velwyn was started from. */
export const printLine = remoteOperation(3, 'printLine', { line: text }, nothing)

/** The folder for downloads, which may not be there yet. */
export const downloadsDirectory = remoteOperation(4, 'downloadsDirectory', {}, text)

/** Saves a file from somebody else under the first free name; the answer is its path. */
export const saveNewFile = remoteOperation(5, 'saveNewFile', { directory: text, name: text, content: bytes }, text)

/** Shows a file from somebody else in the program that the system has for it, where that can do no harm. */
export const openHarmlessFile = remoteOperation(6, 'openHarmlessFile', { name: text, content: bytes }, nothing)

/** Fetches a public web address; nothing where that fails. */
export const fetchPublic = remoteOperation(
  7,
  'fetchPublic',
  { address: text, mostBytes: u32 },
  optional(fields({ address: text, type: text, content: bytes, isWhole: bool })),
)

/** Posts somebody's sign-in to the one website that may ask for it; answers why it was refused, or nothing. */
export const bringToLoginSite = remoteOperation(8, 'bringToLoginSite', { content: text }, text)

const storedValue = fields({ key: text, value: bytes })
const storedChange = fields({ key: text, value: optional(bytes) })
const keyRangeFields = { from: text, to: text }
const keyRange = fields(keyRangeFields)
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

/** Refuses what would need more room than there is. */
export const diskFull = "This device's disk is full. Make some room so that Velwyn can store what is new."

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

/** How many bytes the device's store takes on the disk, and gives room back where much of it has become empty. */
export const storeSize = remoteOperation(16, 'storeSize', {}, u64)

/** How many values lie in a range of the store, and how many bytes they take. */
export const storeMeasure = remoteOperation(18, 'storeMeasure', keyRangeFields, fields({ count: u32, bytes: u64 }))

/** Where the store's key lies: "keychain", or "file" where this system has no keychain. */
export const storeKeyPlace = remoteOperation(17, 'storeKeyPlace', {}, oneOf('keychain', 'file'))

/**
 * Whether an address is that of this machine's home node while that isn't running: whoever answers there is somebody else on
 * the machine.
 */
export const isImpostor = remoteOperation(34, 'isImpostor', { address: text }, bool)

/** Links that the person opened with Velwyn, each told once; waits until there is one. */
export const openedLinks = remoteOperation(20, 'openedLinks', {}, list(text))

/** Hears these keys, and no others, while another program is in front; false where the system doesn't let it. */
export const bindGlobalKeys = remoteOperation(21, 'bindGlobalKeys', { keys: list(text) }, bool)

/** What was pressed and let go of the bound keys; waits until there is something. */
export const globalKeyPresses = remoteOperation(22, 'globalKeyPresses', {}, list(fields({ key: text, pressed: bool })))

/**
 * The archive of somebody's data, in three steps: begin it under its whole path (velwyn-export-2026-12-31.zip in the folder
 * for downloads), append what comes, finish it. Only then it replaces one of the same name; a failure leaves none.
 */
export const beginArchive = remoteOperation(25, 'beginArchive', { path: text }, nothing)
export const appendToArchive = remoteOperation(26, 'appendToArchive', { content: bytes }, nothing)
export const finishArchive = remoteOperation(27, 'finishArchive', {}, nothing)
export const discardArchive = remoteOperation(28, 'discardArchive', {}, nothing)

/** The programs that play sound, without Velwyn; nothing where nobody can know. */
export const listPlayingPrograms = remoteOperation(
  30,
  'listPlayingPrograms',
  {},
  optional(list(fields({ programId: u32, name: text }))),
)

/** Records one program, or all but Velwyn; the answer is the recording's number, or nothing where it can't be had. */
export const beginProgramSound = remoteOperation(31, 'beginProgramSound', { programId: optional(u32) }, optional(u32))

/** What was recorded since the last question, in pieces of 20 ms: 48 kHz, two channels, 16 bits. Waits for some. */
export const programSound = remoteOperation(32, 'programSound', { recording: u32 }, list(bytes))

export const endProgramSound = remoteOperation(33, 'endProgramSound', { recording: u32 }, nothing)
