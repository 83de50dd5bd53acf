/**
 * Marks people with whom somebody has compared safety codes. One of the account's devices signs the mark, so that no node can
 * forge it.
 */
import { text } from '../../../src/core_bridge/wire'
import { field, growing, Signature } from '../../model/growing'
import { kind } from '../../model/kind'

const Mark = growing({ device: field(1, text), signature: field(2, Signature) })

/** The row has the id of the verified account. */
export const verifiedMark = kind(11, 'account', Mark, { isDecided: true })
