/** Serves a community's protection settings, and warns its managers if many people join at once. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { part } from '../../../src/platform/part'
import { may } from '../../model/community'
import { filtersOf, protectionOf } from '../../model/protection'
import { member } from '../../model/rows'
import { minuteMs } from '../../model/times'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'

/**
 * Works out the warning from the member rows whenever it is asked for. Only the dismissals are
 * remembered, in memory and for this session, so another session of the same person still warns.
 */
class Surges {
  /** When the person last dismissed the warning, by community. */
  readonly #dismissed = new Map<string, number>()

  constructor(private readonly session: Session) {}

  find(communityId: string): core.JoinSurgeView | undefined {
    const { community } = this.session.community(communityId)
    const { alertJoins, alertMinutes: minutes, raid: isInRaidMode } = protectionOf(community)
    const mayTurnRaidModeOn = may(community, this.session.me, 'manageChannels')
    // An `alertJoins` of 0 turns the warning off. In raid mode it would be pointless, as nobody
    // can join, and people who can't turn raid mode on aren't bothered with it.
    if (alertJoins === 0 || isInRaidMode || !mayTurnRaidModeOn) return undefined
    const windowBegan = this.session.now(communityId) - minutes * minuteMs
    // The later start wins. With a window of 5 minutes and a dismissal 2 minutes ago, only joins
    // of the last 2 minutes count; after 5 minutes the dismissal no longer matters.
    const since = Math.max(windowBegan, this.#dismissed.get(communityId) ?? 0)
    let joinCount = 0
    // Bots don't count, and neither does somebody who joined exactly at `since`.
    for (const { joinedAt, botKind } of community.all(member).values()) if (joinedAt > since && !botKind) joinCount++
    // The number has to be exceeded: with `alertJoins` 10, the eleventh person brings the warning.
    return joinCount > alertJoins ? { joinCount, minutes } : undefined
  }

  dismiss(communityId: string) {
    // Uses the same clock as `find`, since the two times are compared there.
    this.#dismissed.set(communityId, this.session.now(communityId))
  }
}

const surgesOf = part((session: Session) => new Surges(session))

export const serveProtection = (table: OperationTable<Session>) => {
  table.serve(core.joinSurge, ({ communityId }, session) => surgesOf(session).find(communityId))
  table.serve(core.dismissJoinSurge, ({ communityId }, session) => surgesOf(session).dismiss(communityId))

  table.serve(core.protection, ({ communityId }, session) => protectionOf(session.community(communityId).community))
  table.serve(core.filters, ({ communityId }, session) => {
    const { community } = session.community(communityId)
    // Only decides what the page offers; the node checks the owner itself when filters are set.
    return { ...filtersOf(community), canEdit: community.isOwner(session.me) }
  })
  forwardToCommunity(table, core.setProtection, core.setRaidMode, core.setFilters)
}
