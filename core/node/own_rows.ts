/** What an account's devices keep for each other: whom the person doesn't want to hear from, and how far they have read. */
import * as core from '../../src/core_bridge/core'
import { isId } from '../ids'
import { keepReadMark } from '../node_operations'
import { blocked, readMark } from '../rows'
import type { HomeNode } from './home_node'
import { demand } from './rules'

export const serveOwnRows = (node: HomeNode) => {
  const { rows, changes } = node

  node.change(core.setBlocked, ({ userId, blocked: wanted }, { accountId }) => {
    demand(isId(userId) && userId !== accountId, "That's you.")
    if (wanted) rows.put(accountId, blocked, userId, {})
    else rows.remove(accountId, blocked, userId)
  })

  node.serve(keepReadMark, ({ scope, upTo }, _connection, { accountId }) =>
    changes.make(() => {
      const known = rows.read(accountId, readMark, scope)
      if (upTo > (known?.upTo ?? 0) && upTo <= rows.latest) rows.put(accountId, readMark, scope, { upTo })
    }),
  )
}
