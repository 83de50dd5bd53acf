/** Signals between pages about the game tables of a voice channel. */
import { bool, bytes, list, optional, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { ChannelRight } from '../../model/community'
import { field, growing } from '../../model/growing'
import { signalKind } from '../../protocol/signals'

const TableNotice = growing({
  id: field(1, u32),
  /** New each time that the starter's page is opened. */
  run: field(2, text),
  kind: field(3, text),
  name: field(4, text),
  seats: field(5, u32),
  /** The accounts of players, and of watchers. */
  sitting: field(6, list(text)),
  watching: field(7, list(text)),
  /** The number of changes since the starter's page was opened. A page that has seen fewer has missed some. */
  changes: field(8, u32),
})
export type TableNotice = Value<typeof TableNotice>

/** The tables that a device runs in a channel. Sent when the list changes, when a page asks for it, and as a heartbeat. */
export const tablesHere = signalKind(
  20,
  growing({
    tables: field(1, list(TableNotice)),
    /** True if the sender has just opened the channel, and asks all pages there for their tables. */
    asks: field(2, bool),
  }),
  { right: ChannelRight.connect, sealed: true },
)

/** An encrypted message between the starter's device and a visitor's. */
const TableBox = growing({
  id: field(1, u32),
  /** A random id: the visitor's page makes a new one for each connection to the table. */
  visit: field(2, text),
  /** Counts the messages of a visit in this direction. */
  number: field(3, u32),
  box: field(4, bytes),
})
export type TableBox = Value<typeof TableBox>

export const toTable = signalKind(21, TableBox, { right: ChannelRight.connect })
export const fromTable = signalKind(22, TableBox, { right: ChannelRight.view })

export const TableRequest = growing({
  /** "sit", "watch", "leave", "act", "picture", or "look": the page needs the whole view again. */
  what: field(1, text),
  /** The answer will have this number; 0 if none is wanted. */
  number: field(2, u32),
  /** What the person does, as JSON, and the `seq` of the view that they saw then. */
  intent: field(3, text),
  seen: field(4, u32),
  /** The digest of the wanted picture. `part` is the number of the part. */
  picture: field(5, text),
  part: field(6, u32),
})
export type TableRequest = Value<typeof TableRequest>

const Answer = growing({ number: field(1, u32), refusal: field(2, text) })
export type Answer = Value<typeof Answer>

/** One field of a view, or one object on the table, as JSON. Without a value it was removed. */
const ViewEntry = growing({ name: field(1, text), value: field(2, optional(text)) })
export type ViewEntry = Value<typeof ViewEntry>

/** What a table sends to a device: changes of the person's view, answers to requests, and parts of pictures. */
export const TableUpdate = growing({
  answers: field(1, list(Answer)),
  changed: field(2, list(ViewEntry)),
  /** The view begins again: earlier entries are dropped. */
  isFull: field(3, bool),
  /** More changes of the same moment follow, so the view isn't complete yet. */
  unfinished: field(4, bool),
  /** The number of changes so far, as in `TableNotice`. */
  changes: field(5, u32),
  /** The time of the starter's device, to which all times in the view refer. */
  now: field(6, u64),
  picture: field(7, text),
  part: field(8, u32),
  /** 0 if the starter's device doesn't have the picture. */
  parts: field(9, u32),
  bytes: field(10, bytes),
})
export type TableUpdate = Value<typeof TableUpdate>

export const heartbeatMs = 10_000
/** Without a heartbeat for this time, the starter counts as away. */
export const longestSilenceMs = 25_000
/** In characters. */
export const largestIntent = 64 * 1024
/** Tables that one device may run in a channel. */
export const mostTables = 20
export const newTableId = () => crypto.getRandomValues(new Uint32Array(1))[0] ?? 0
