/**
 * The node's part in the search for messages. Pages search encrypted channels in their own copy, the node searches the others.
 */
import { list, text } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { nodeOperation } from '../../protocol/node_operation'
import { NewRow } from '../../protocol/node_operations'

export const mostHits = 50

/** The newest messages in open channels that contain every word, or mention somebody with that name. */
export const searchOpen = nodeOperation(
  1811,
  'searchOpen',
  { communityId: field(1, text), query: field(2, text) },
  list(growing({ channelId: field(1, text), row: field(2, NewRow) })),
)
