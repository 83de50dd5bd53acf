/** Keeps the marks of whom somebody has verified, for all their devices. */
import { isId } from '../../model/ids'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { keepVerifiedMark, verifiedMark } from './model'

export const serveVerification = (node: HomeNode) => {
  node.change(keepVerifiedMark, ({ userId, mark }, { accountId }) => {
    demand(isId(userId) && userId !== accountId, "That's you.")
    if (mark) node.rows.put(accountId, verifiedMark, userId, mark)
    else node.rows.remove(accountId, verifiedMark, userId)
  })
}
