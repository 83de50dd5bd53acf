/** What an account's devices keep for each other: whom the person doesn't want to hear from, and how far they have read. */

import * as core from '../../../src/core_bridge/core'
import { isId } from '../../model/ids'
import { placeOf } from '../../model/kind'
import { blocked, channel, invitation, membership, readMark } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { keepReadMark } from '../../protocol/node_operations'
import { endWithBlocked } from '../friends/node'

export const serveOwnRows = (node: HomeNode) => {
  const { rows, communities } = node

  node.change(core.setBlocked, ({ userId, blocked: wanted }, { accountId }) => {
    demand(isId(userId) && userId !== accountId, "That's you.")
    if (!wanted) {
      rows.remove(accountId, blocked, userId)
      return
    }
    rows.put(accountId, blocked, userId, {})
    endWithBlocked(rows, accountId, userId)
    // what they sent before goes too: it would take the place of others' invitations
    for (const [communityId, { inviterId }] of rows.list(accountId, invitation)) {
      if (inviterId === userId) rows.remove(accountId, invitation, communityId)
    }
  })

  node.change(keepReadMark, ({ scope, upTo }, { accountId }) => {
    const { communityId, channelId = '' } = placeOf(scope)
    demand(communities.find(communityId)?.get(channel, channelId) !== undefined, 'That channel no longer exists.')
    demand(rows.read(accountId, membership, communityId) !== undefined, 'unknown community')
    const known = rows.read(accountId, readMark, scope)
    if (upTo > (known?.upTo ?? 0) && upTo <= rows.latest) rows.put(accountId, readMark, scope, { upTo })
  })
}
