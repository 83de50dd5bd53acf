/** The names of the account's communities, for a device that is added while their nodes can't be reached. */
import { bytes } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'

/**
 * The row has the community's id. The name is sealed for the account's devices, since the home node needn't know what its people
 * join elsewhere.
 */
export const sealedName = kind(15, 'account', growing({ box: field(1, bytes) }), { isDecided: true })
/** Enough for any name, in bytes. */
export const longestSealedName = 1000
