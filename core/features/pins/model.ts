/** Pinned messages of a channel. */
import { text, u64 } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'

/** The row has the message's id. */
export const pin = kind(41, 'channel', growing({ by: field(1, text), at: field(2, u64), born: field(3, u64) }))
