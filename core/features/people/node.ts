/** Stores what an account's devices share: blocked people, and how far the person has read. */

import { isId } from '../../model/ids'
import { channelScope, parseScope } from '../../model/kind'
import { blocked, channel, invitation, membership, readMark } from '../../model/rows'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { endWithBlocked } from '../friends/node'

const mostBlocked = 10_000

export const serveOwnRows = (node: HomeNode) => {
  const { rows, communities } = node

  node.decisions.accept(blocked, mostBlocked, (userId, wanted, { accountId }) => {
    demand(isId(userId) && userId !== accountId, "That's you.")
    if (!wanted) return
    endWithBlocked(rows, accountId, userId)
    // their invitations go too, since they would take up room in the inbox
    for (const [communityId, { inviterId }] of rows.list(accountId, invitation)) {
      if (inviterId === userId) rows.remove(accountId, invitation, communityId)
    }
  })

  node.decisions.accept(readMark, Number.POSITIVE_INFINITY, (scope, mark, { accountId }) => {
    const { communityId, channelId = '' } = parseScope(scope)
    demand(scope === channelScope(communityId, channelId), 'bad id')
    demand(communities.find(communityId)?.get(channel, channelId) !== undefined, 'That channel no longer exists.')
    demand(rows.read(accountId, membership, communityId) !== undefined, 'unknown community')
    // another device may have read further
    const { upTo: before = 0 } = rows.read(accountId, readMark, scope) ?? {}
    demand(mark !== undefined && mark.upTo > before && mark.upTo <= rows.latest, 'bad message id')
  })
}
