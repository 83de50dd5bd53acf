/** What pages tell each other about the tables of a voice channel. */
import { bool, bytes, list, optional, text, u32, u64, type Value } from '../../../src/core_bridge/wire'
import { ChannelRight } from '../../model/community'
import { field, growing } from '../../model/growing'
import { signalKind } from '../../protocol/signals'

const TableNotice = growing({
  id: field(1, u32),
  /** Another one whenever its starter's page takes it up again. */
  run: field(2, text),
  kind: field(3, text),
  name: field(4, text),
  seats: field(5, u32),
  /** Accounts of those who sit there, and of those who watch. */
  sitting: field(6, list(text)),
  watching: field(7, list(text)),
  /** How many changes there were: whoever has seen fewer missed something. */
  changes: field(8, u32),
})
export type TableNotice = Value<typeof TableNotice>

/** The tables that a device runs in a channel: told when the list changes, when somebody asks, and as a sign of life. */
export const tablesHere = signalKind(
  20,
  growing({
    tables: field(1, list(TableNotice)),
    /** Its sender has just come and wants to know everybody's. */
    asks: field(2, bool),
  }),
  { right: ChannelRight.connect, sealed: true },
)

/** A box between the starter's device and another one; `visit` is chosen by whoever comes to the table. */
const TableBox = growing({
  id: field(1, u32),
  visit: field(2, text),
  number: field(3, u32),
  box: field(4, bytes),
})
export type TableBox = Value<typeof TableBox>

export const toTable = signalKind(21, TableBox, { right: ChannelRight.connect })
export const fromTable = signalKind(22, TableBox, { right: ChannelRight.view })

/** What somebody asks of a table: "look", "sit", "watch", "leave", "act" or "picture". */
export const Asked = growing({
  what: field(1, text),
  /** Answered under this number; 0 wants no answer. */
  number: field(2, u32),
  intent: field(3, text),
  seen: field(4, u32),
  /** A part of a picture by the picture's digest. */
  picture: field(5, text),
  part: field(6, u32),
})
export type Asked = Value<typeof Asked>

const Answer = growing({ number: field(1, u32), refusal: field(2, text) })
export type Answer = Value<typeof Answer>

/** One member of a view, or one object on the table, as JSON. One without a value has gone. */
const ViewEntry = growing({ name: field(1, text), value: field(2, optional(text)) })
export type ViewEntry = Value<typeof ViewEntry>

/** What a table tells a device: what has changed in its person's view. */
export const Told = growing({
  answers: field(1, list(Answer)),
  changed: field(2, list(ViewEntry)),
  /** Forget what came before. */
  anew: field(3, bool),
  /** More of the same view follows. */
  unfinished: field(4, bool),
  changes: field(5, u32),
  /** The starter's clock: times in the view are meant from here. */
  now: field(6, u64),
  picture: field(7, text),
  part: field(8, u32),
  parts: field(9, u32),
  bytes: field(10, bytes),
})
export type Told = Value<typeof Told>

export const signEveryMs = 10_000
/** After so long without a sign the starter is away. */
export const longestSilenceMs = 25_000
export const largestIntent = 64 * 1024
/** Tables that one device runs in a channel. */
export const mostTables = 20
export const newTableId = () => crypto.getRandomValues(new Uint32Array(1))[0] ?? 0
