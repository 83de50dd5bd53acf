/** Friends. Nobody can be befriended yet. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import type { Session } from '../../page/session'

export const serveFriends = (table: OperationTable<Session>) => {
  table.serve(core.friends, () => [])
  table.serve(core.friendNews, () => [])
}
