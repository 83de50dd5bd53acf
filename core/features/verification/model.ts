/** That a person compared safety codes with somebody: signed by one of their devices, so that no node can invent it. */
import { bytes, text } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'

const Mark = growing({ device: field(1, text), signature: field(2, bytes) })

/** The row is named after the account that was verified. */
export const verifiedMark = kind(11, 'account', Mark, { isDecided: true })
