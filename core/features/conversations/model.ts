/** What conversations have that communities don't. */
import { oneOf } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'

/** Somebody was asked to come and won't, as bots may; the row has their id. Without a reason they didn't answer. */
export const declined = kind(30, 'community', growing({ reason: field(1, oneOf('', 'no_dms', 'busy')) }))
