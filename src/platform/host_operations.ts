/** The operations that the page calls at its host. */
import { remoteOperation } from '../core_bridge/link'
import { bool, bytes, fields, list, nothing, oneOf, optional, text, u32, u64, type Value } from '../core_bridge/wire'

/** Replaces one of the start-up files, completely or not at all. */
export const writeStartFile = remoteOperation(1, 'writeStartFile', { name: text, content: text }, nothing)

/** Opens an http or https address in the person's browser. */
export const openAddress = remoteOperation(2, 'openAddress', { address: text }, bool)

/** Writes a line to the terminal that Velwyn was started from. */
export const printLine = remoteOperation(3, 'printLine', { line: text }, nothing)

/** The person's folder for downloads. It may not exist yet. */
export const downloadsDirectory = remoteOperation(4, 'downloadsDirectory', {}, text)

/** Saves a file from another person under the first free name. Returns its path. */
export const saveNewFile = remoteOperation(5, 'saveNewFile', { directory: text, name: text, content: bytes }, text)

/** Opens a file from another person with the system's program for it, if that can do no harm. */
export const openHarmlessFile = remoteOperation(6, 'openHarmlessFile', { name: text, content: bytes }, nothing)

/**
 * Fetches a public web address: its first `mostBytes` with their content type, and whether that is all. Returns nothing if it
 * fails.
 */
export const fetchPublic = remoteOperation(
  7,
  'fetchPublic',
  { address: text, mostBytes: u32 },
  optional(fields({ address: text, type: text, content: bytes, isWhole: bool })),
)

/** Sends the person's sign-in to the one website that may ask for it. Returns why the site refused it, or an empty text. */
export const bringToLoginSite = remoteOperation(8, 'bringToLoginSite', { content: text }, text)

const storedValue = fields({ key: text, value: bytes })
const storedChange = fields({ key: text, value: optional(bytes) })
const keyRangeFields = { from: text, to: text }
const keyRange = fields(keyRangeFields)
export type StoredValue = Value<typeof storedValue>
export type StoredChange = Value<typeof storedChange>
export type KeyRange = Value<typeof keyRange>

/** The device's encrypted store. Keys are texts and are sorted, values are bytes. */
export const storeRead = remoteOperation(10, 'storeRead', { keys: list(text) }, list(optional(bytes)))

/** Reads the entries with keys from `from` up to, but not including, `to`. With `backwards` the last ones come first. */
export const storeRange = remoteOperation(
  11,
  'storeRange',
  { from: text, to: text, limit: u32, backwards: bool },
  list(storedValue),
)

/** The error if there is no room for new data. */
export const diskFull = "This device's disk is full. Make some room so that Velwyn can store what is new."

/**
 * Erases the ranges, then writes the changes; a change without a value erases its key. If anything fails, nothing is changed.
 */
export const storeWrite = remoteOperation(
  12,
  'storeWrite',
  { changes: list(storedChange), erased: list(keyRange) },
  nothing,
)

/** Stores a copy of the store's key that only `secret` can decrypt. */
export const storeLockCopy = remoteOperation(13, 'storeLockCopy', { secret: bytes }, nothing)

/** Restores a lost or damaged key of the store from that copy. */
export const storeUnlock = remoteOperation(14, 'storeUnlock', { secret: bytes }, nothing)

/** Erases everything on this device. */
export const storeErase = remoteOperation(15, 'storeErase', {}, nothing)

/** How many bytes the device's store takes on the disk. If much of its file is empty, the file is made smaller first. */
export const storeSize = remoteOperation(16, 'storeSize', {}, u64)

/** The number of values in a range of the store, and their size. */
export const storeMeasure = remoteOperation(18, 'storeMeasure', keyRangeFields, fields({ count: u32, bytes: u64 }))

/** Where the store's key is: "keychain", or "file" if this system has no keychain. */
export const storeKeyPlace = remoteOperation(17, 'storeKeyPlace', {}, oneOf('keychain', 'file'))

/**
 * Whether an address is that of this machine's home node while the node isn't running, so that another program may answer
 * there.
 */
export const isImpostor = remoteOperation(34, 'isImpostor', { address: text }, bool)

/** Waits for links that the person opens with Velwyn, and returns each of them once. */
export const openedLinks = remoteOperation(20, 'openedLinks', {}, list(text))

/**
 * Listens to these keys, instead of those before, while another program is in front. Returns false if the system doesn't allow
 * it.
 */
export const bindGlobalKeys = remoteOperation(21, 'bindGlobalKeys', { keys: list(text) }, bool)

/** Waits for presses and releases of the bound keys. */
export const globalKeyPresses = remoteOperation(22, 'globalKeyPresses', {}, list(fields({ key: text, pressed: bool })))

/**
 * Writes the archive of a data export in three steps: begin it with its full path (velwyn-export-2026-12-31.zip in the folder
 * for downloads), append the content, finish it. Only `finishArchive` replaces an archive of the same name. After a failure
 * nothing is left of the new one.
 */
export const beginArchive = remoteOperation(25, 'beginArchive', { path: text }, nothing)
export const appendToArchive = remoteOperation(26, 'appendToArchive', { content: bytes }, nothing)
export const finishArchive = remoteOperation(27, 'finishArchive', {}, nothing)
export const discardArchive = remoteOperation(28, 'discardArchive', {}, nothing)

/** The programs that play sound, without Velwyn. Returns nothing if the system can't tell. */
export const listPlayingPrograms = remoteOperation(
  30,
  'listPlayingPrograms',
  {},
  optional(list(fields({ programId: u32, name: text }))),
)

/**
 * Records the sound of one program, or of all but Velwyn. Returns the recording's number, or nothing if the system doesn't
 * allow it.
 */
export const beginProgramSound = remoteOperation(31, 'beginProgramSound', { programId: optional(u32) }, optional(u32))

/**
 * Waits for recorded sound, and returns what has come since the last call, in pieces of 20 ms: 48 kHz, two channels, 16 bits.
 * Returns none after the recording has ended.
 */
export const programSound = remoteOperation(32, 'programSound', { recording: u32 }, list(bytes))

export const endProgramSound = remoteOperation(33, 'endProgramSound', { recording: u32 }, nothing)
