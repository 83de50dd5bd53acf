/** Finding messages: devices look through what they hold of encrypted channels, nodes through open ones. */
import { list, text } from '../../../src/core_bridge/wire'
import { field, growing } from '../../model/growing'
import { nodeOperation } from '../../protocol/node_operation'
import { NewRow } from '../../protocol/node_operations'

export const mostHits = 50

/** The newest messages that hold every word, or name somebody who is called so. */
export const searchOpen = nodeOperation(
  1811,
  'searchOpen',
  { communityId: field(1, text), query: field(2, text) },
  list(growing({ channelId: field(1, text), row: field(2, NewRow) })),
)
