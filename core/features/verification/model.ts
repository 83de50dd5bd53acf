/** That a person compared safety codes with somebody: signed by one of their devices, so that no node can invent it. */
import { bytes, nothing, optional, text } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'
import { nodeOperation } from '../../protocol/node_operation'

const Mark = growing({ device: field(1, text), signature: field(2, bytes) })

/** The row is named after the account that was verified. */
export const verifiedMark = kind(11, 'account', Mark)

/** Without a mark the one that was there is taken back. */
export const keepVerifiedMark = nodeOperation(
  1309,
  'keepVerifiedMark',
  { userId: field(1, text), mark: field(2, optional(Mark)) },
  nothing,
)
