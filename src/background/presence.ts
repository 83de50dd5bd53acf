/** Who is online, idle, busy or away, as the core last reported it. */
import { observableShallow, runInAction } from 'mobx'
import * as core from '../core_bridge/core'
import { quietly } from '../core_bridge/quietly'

class PresenceMap {
  /** Status by person; whoever isn't in it is offline. A view draws again only for the people it shows. */
  @observableShallow accessor statuses = new Map<string, string>()
  /** The signed-in person, set by the home screen. */
  me: string | undefined

  /** Without an answer, what was known stays. */
  async refresh() {
    const answer = await quietly(core.statuses())
    if (!answer) return
    const fresh = new Map(answer.map(({ userId, status }) => [userId, status]))
    runInAction(() => {
      for (const userId of [...this.statuses.keys()]) if (!fresh.has(userId)) this.statuses.delete(userId)
      for (const [userId, status] of fresh) this.statuses.set(userId, status)
    })
  }
}

export const Presence = new PresenceMap()

export const presenceOf = (userId: string) => Presence.statuses.get(userId) ?? 'offline'

/** Silences sounds, banners and notifications. */
export const amIDoNotDisturb = () => Presence.me !== undefined && presenceOf(Presence.me) === 'dnd'
