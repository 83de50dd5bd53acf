/** The AFK channel of a community, and how long the person has been away from their computer. */
import * as core from '../../../src/core_bridge/core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { part } from '../../../src/platform/part'
import { may } from '../../model/community'
import { awayChannel } from '../../model/rows'
import { forwardToCommunity } from '../../page/forward'
import type { Session } from '../../page/session'
import { minuteChoices } from './model'

interface IdleDetector extends EventTarget {
  readonly userState: 'active' | 'idle' | null
  start(options: { readonly threshold: number }): Promise<void>
}

declare const IdleDetector: (new () => IdleDetector) | undefined

/** The shortest time that browsers allow. */
const thresholdMs = 60_000

/** Measures how long the person has touched neither keyboard nor mouse, in any program. */
class Idleness {
  #detector: IdleDetector | undefined
  #since: number | undefined

  constructor() {
    if (typeof IdleDetector === 'undefined') return
    const detector = new IdleDetector()
    detector.addEventListener('change', () => {
      this.#since = detector.userState === 'idle' ? performance.now() - thresholdMs : undefined
    })
    detector.start({ threshold: thresholdMs }).then(
      () => {
        this.#detector = detector
      },
      () => {}, // not allowed: then only activity in this window counts
    )
  }

  /** Undefined if the browser doesn't tell. */
  get ms() {
    if (!this.#detector) return undefined
    return this.#since === undefined ? 0 : Math.round(performance.now() - this.#since)
  }
}

const idlenessOf = part((_session: Session) => new Idleness())

export const serveAway = (table: OperationTable<Session>) => {
  table.serve(core.afkSettings, ({ communityId }, session) => {
    const { community } = session.community(communityId)
    const chosen = community.get(awayChannel, '')
    return {
      afkChannel: chosen?.channelId ?? '',
      idleMinutes: chosen?.minutes ?? 0,
      minuteChoices,
      canEdit: may(community, session.me, 'manageChannels'),
    }
  })
  forwardToCommunity(table, core.setAfk)
  table.serve(core.systemIdleMs, (_args, session) => idlenessOf(session).ms)
}
