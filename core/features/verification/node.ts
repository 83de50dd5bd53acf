/** Stores an account's marks of verified people, for all its devices. */
import { isId } from '../../model/ids'
import type { HomeNode } from '../../node/home_node'
import { demand } from '../../node/rules'
import { verifiedMark } from './model'

const mostVerified = 10_000

export const serveVerification = (node: HomeNode) => {
  node.decisions.accept(verifiedMark, mostVerified, (userId, _mark, { accountId }) =>
    demand(isId(userId) && userId !== accountId, "That's you."),
  )
}
