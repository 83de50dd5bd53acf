/**
 * All events that an account can see, and its reminders. The page itself notices when an event begins, so reminders also come
 * while the node is offline.
 */
import { list, text, u64, type Value } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import type { Community } from '../../model/community'
import { field, growing } from '../../model/growing'
import { parseScope } from '../../model/kind'
import { member } from '../../model/rows'
import type { Session } from '../../page/session'
import { StoredSetting } from '../../page/stored_setting'
import { endOf, interestId, isLive, ofChannel, ofCommunity, type PlannedEvent } from './model'

export interface CalendarEvent {
  readonly id: string
  readonly event: PlannedEvent
  readonly interested: number
  readonly meInterested: boolean
}

const Reminded = growing({ events: field(1, list(growing({ id: field(1, text), start: field(2, u64) }))) })

/** The clock is checked at least this often, since the computer may have slept, or its clock may have been corrected. */
const checkEveryMs = 30_000

class Calendar {
  /** Running events of which this device has already reminded the person. */
  readonly #reminded: StoredSetting<Value<typeof Reminded>>
  #checkedAt = Date.now()
  #stopTimer = () => {}

  constructor(private readonly session: Session) {
    const announce = (scope: string) => session.events.emit(`events:${parseScope(scope).communityId}`)
    for (const { event, interest } of [ofCommunity, ofChannel]) {
      session.onChanged(event, ({ scope }) => {
        announce(scope)
        this.#announceChanges()
      })
      session.onChanged(interest, ({ scope }) => announce(scope))
    }
    this.#reminded = new StoredSetting(session.store, 'reminded', Reminded, { events: [] })
    this.#announceChanges()
  }

  eventsOf(community: Community): readonly CalendarEvent[] {
    const { node } = this.session.community(community.id)
    const channels = [...node.copy.channels.values()].filter((channel) => channel.community === community)
    const sources = [{ rows: community, ...ofCommunity }, ...channels.map(({ rows }) => ({ rows, ...ofChannel }))]
    return sources
      .flatMap(({ rows, event, interest }) => {
        const planned = [...rows.all(event)]
        if (planned.length === 0) return []
        const counts = new Map<string, number>()
        for (const id of rows.all(interest).keys()) {
          const [eventId = '', userId = ''] = id.split('.')
          if (community.get(member, userId)) counts.set(eventId, (counts.get(eventId) ?? 0) + 1)
        }
        return planned.map(([id, row]) => ({
          id,
          event: row,
          interested: counts.get(id) ?? 0,
          meInterested: rows.get(interest, interestId(id, this.session.me)) !== undefined,
        }))
      })
      .sort((a, b) => a.event.start - b.event.start)
  }

  /** Events that have begun, interest the person, and of which this device hasn't reminded them yet. */
  async due() {
    await this.#reminded.loaded
    // nothing is awaited until `change`: a second call at the same time would return the same events again
    const reminded = this.#reminded.current.events
    const live = this.session.communities.flatMap(({ community }) =>
      this.eventsOf(community).flatMap((one) =>
        one.meInterested && isLive(one.event, this.session.now(community.id)) ? { community, ...one } : [],
      ),
    )
    const wasReminded = ({ id, event }: CalendarEvent) =>
      reminded.some((past) => past.id === id && past.start === event.start)
    const due = live.filter((one) => !wasReminded(one))
    if (due.length === 0) return due
    await this.#reminded.change({ events: live.map(({ id, event }) => ({ id, start: event.start })) })
    return due
  }

  /** Notifies the application when an event has begun or ended, and runs again when the next one does. */
  #announceChanges() {
    this.#stopTimer()
    const now = Date.now()
    let next = now + checkEveryMs
    for (const { community } of this.session.communities) {
      const moments = this.eventsOf(community).flatMap(({ event }) => [event.start, endOf(event)])
      const byOurClock = moments.map((moment) => this.session.toPageTime(community.id, moment))
      if (byOurClock.some((moment) => moment > this.#checkedAt && moment <= now)) {
        this.session.events.emit(`events:${community.id}`)
      }
      next = Math.min(next, ...byOurClock.filter((moment) => moment > now))
    }
    this.#checkedAt = now
    this.#stopTimer = this.session.after(next - now, () => this.#announceChanges())
  }
}

export const calendarOf = part((session: Session) => new Calendar(session))
