/** Serves what the page itself knows about members. Changes are forwarded to the community's node. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { nameIn } from '../../model/names'
import { handoverPurpose, handoverText, member } from '../../model/rows'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { serveVerdict } from '../../page/verdicts'
import { handOver } from '../../protocol/moving_operations'
import { moderationView } from '../feeds/members'
import { leavingOf } from './leaving'
import { longestNickname, timeoutChoices } from './model'

/** A ban and its end have the same name here, so that only the later one is repeated at a restored node. */
export const nameOfBan = ({ userId }: { readonly userId: string }) => `ban ${userId}`

export const serveMembers = (table: OperationTable<Session>) => {
  table.serve(core.maxNickname, () => longestNickname)
  table.serve(core.timeoutChoices, () => timeoutChoices)

  forwardToCommunity(table, core.endTimeout, core.setNickname)

  // A ban isn't repeated if the community has the person as a member.
  serveVerdict(table, core.removeMember, {
    about: nameOfBan,
    // only bans are repeated: people who were just removed may come back, and their own page leaves a restored node again
    repeatAfterRestore: (args, community) => (args.banned && !community.get(member, args.userId) ? args : undefined),
    // Gives the node's bans the same names that `about` gives to the verdicts, so that the two can
    // be matched.
    askWhichHold: async (node, communityId) =>
      (await node.ask(core.bans, { communityId })).map(({ memberId }) => nameOfBan({ userId: memberId })),
  })
  serveVerdict(table, core.setTimeout, {
    about: ({ userId }) => `timeout ${userId}`,
    repeatAfterRestore: (args, community, now) => {
      // Only what is left of the timeout is repeated: with 250.4 seconds to go it is 251. A
      // timeout that was ended has `timeoutUntil` 0, and a missing member counts the same, so the
      // result is negative and nothing is repeated.
      const seconds = Math.ceil(((community.get(member, args.userId)?.timeoutUntil ?? 0) - now) / 1000)
      // Never longer than the moderator had chosen, even if a later timeout of the same member
      // runs for longer.
      return seconds > 0 ? { ...args, seconds: Math.min(seconds, args.seconds) } : undefined
    },
  })
  serveVerdict(table, core.setMemberRole, {
    about: ({ userId, roleId }) => `role ${userId} ${roleId}`,
    repeatAfterRestore: (args, community) => {
      const { roleIds = [] } = community.get(member, args.userId) ?? {}
      // Only the taking of a role is repeated, and only while the member is still without it.
      // Roles that were given are not given again by the page.
      return args.given || roleIds.includes(args.roleId) ? undefined : args
    },
  })

  table.serve(core.moderation, ({ communityId, userId }, session) =>
    moderationView(session, session.community(communityId).community, userId),
  )

  table.serve(core.memberTimeout, ({ communityId, userId }, session) => {
    const known = session.community(communityId).community.get(member, userId)
    // `timeoutUntil` is in the node's time, so it is compared with the community's clock. Only the
    // result is converted to the page's time, in which a screen can count down.
    if (!known || known.timeoutUntil <= session.now(communityId)) return undefined
    return { until: session.toPageTime(communityId, known.timeoutUntil), reason: known.timeoutReason }
  })

  table.serve(core.transferOwnership, async ({ communityId, userId }, session) => {
    const { community } = session.community(communityId)
    // The signed text contains the number of handovers so far, which ties the signature to its
    // place in the row: after two handovers it names 2. If another handover arrives in between,
    // the number no longer fits.
    const text = handoverText(communityId, userId, community.about?.handovers.length ?? 0)
    const signature = await session.account.device.signer.sign(handoverPurpose, text)
    // Only the new owner and the signature are sent. The node adds the time, the signing device
    // and its own mark, and checks the signature before it accepts the handover.
    await session.keeper(communityId).change(handOver, { communityId, userId, signature })
  })

  table.serve(core.leaveCommunity, ({ communityId }, session) => leavingOf(session).leave(communityId))

  // Sorted by the names that are shown in this community, in the order of the reader's language,
  // not by id.
  table.serve(core.memberNames, ({ communityId }, session) => {
    const { community } = session.community(communityId)
    return [...community.all(member).keys()]
      .map((id) => ({ id, name: nameIn(community, id) }))
      .sort((a, b) => a.name.localeCompare(b.name))
  })
}
