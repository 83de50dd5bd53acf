/** Members as the page's copy knows them, and how one leaves. Everything else is the node's. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { nameIn } from '../../model/names'
import { handoverPurpose, handoverText, member } from '../../model/rows'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { handOver } from '../../protocol/moving_operations'
import { moderationView } from '../feeds/members'
import { leavingOf } from './leaving'
import { longestNickname, timeoutChoices } from './model'

export const serveMembers = (table: OperationTable<Session>) => {
  table.serve(core.maxNickname, () => longestNickname)
  table.serve(core.timeoutChoices, () => timeoutChoices)

  forwardToCommunity(table, core.removeMember, core.setTimeout, core.endTimeout, core.setMemberRole, core.setNickname)

  table.serve(core.moderation, ({ communityId, userId }, session) =>
    moderationView(session, session.community(communityId).community, userId),
  )

  table.serve(core.memberTimeout, ({ communityId, userId }, session) => {
    const known = session.community(communityId).community.get(member, userId)
    if (!known || known.timeoutUntil <= session.now(communityId)) return undefined
    return { until: session.shownTime(communityId, known.timeoutUntil), reason: known.timeoutReason }
  })

  table.serve(core.transferOwnership, async ({ communityId, userId }, session) => {
    const { node, community } = session.community(communityId)
    const text = handoverText(communityId, userId, community.about?.handovers.length ?? 0)
    const signature = await session.account.device.signer.sign(handoverPurpose, text)
    await node.change(handOver, { communityId, userId, signature })
  })

  table.serve(core.leaveCommunity, ({ communityId }, session) => leavingOf(session).leave(communityId))

  table.serve(core.memberNames, ({ communityId }, session) => {
    const { community } = session.community(communityId)
    return [...community.all(member).keys()]
      .map((id) => ({ id, name: nameIn(community, id) }))
      .sort((a, b) => a.name.localeCompare(b.name))
  })
}
