/** Serves people's statuses, the user's own name, picture and status, and blocking and reporting people. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { isOnServer } from '../../model/community'
import { chosenStatus, member } from '../../model/rows'
import type { Session } from '../../page/session'
import { setBlocked } from './blocked'

const chosenBy = ({ home }: Session) => home.copy.accountRows.get(chosenStatus, '')?.status ?? 'online'

/** The user's own status. What they chose shows at once, also while the node is offline. */
const shownBy = (session: Session, atNode: core.Status) => {
  const chosen = chosenBy(session)
  return chosen === 'online' && atNode === 'idle' ? atNode : chosen
}

export const servePeople = (table: OperationTable<Session>) => {
  table.serve(core.statuses, (_args, session) => [
    ...session.presence.statuses.map(({ userId, status }) => ({
      userId,
      status: userId === session.me ? shownBy(session, status) : status,
    })),
    // bots that run on the node itself have no connection: they count as online while it is, unless they are switched off
    ...session.communities
      .filter(({ node }) => session.presence.isReached(node.copy.address))
      .flatMap(({ community }) =>
        [...community.all(member)].flatMap(([userId, row]) =>
          isOnServer(row) && !row.isAsleep ? { userId, status: 'online' as const } : [],
        ),
      ),
  ])
  table.serve(core.statusOwn, (_args, session) => chosenBy(session))

  /** Each node shows the status to its own communities. One that is offline gets it when it is back. */
  table.serve(core.setStatus, async (args, session) => {
    await Promise.all([...session.nodes.values()].map((node) => session.decide(chosenStatus, '', args, node)))
  })
  table.serve(core.setIdle, ({ idle }, session) => session.setIdle(idle))

  // the operations that return `[]` have no result: the contract still declares a list
  table.serve(core.avatar, ({ userId }, { portraits }) => portraits.of(userId))
  table.serve(core.setAvatar, async ({ picture }, { portraits }) => {
    await portraits.choose('portrait', picture)
    return []
  })
  table.serve(core.removeAvatar, async (_args, { portraits }) => {
    await portraits.choose('portrait', undefined)
    return []
  })
  table.serve(core.setDisplayName, async ({ name }, { account }) => {
    await account.changeProfile({ name: name.trim() })
    return []
  })

  /** Reports go to the operator of the community's node, or of the home node if no community is named. */
  table.serve(core.report, (args, session) => {
    const node = args.communityId === undefined ? session.home : session.community(args.communityId).node
    return node.change(core.report, args)
  })

  table.serve(core.setBlocked, ({ userId, blocked }, session) => setBlocked(session, userId, blocked))
  table.serve(core.blockPerson, ({ userId }, session) => setBlocked(session, userId, true))
}
