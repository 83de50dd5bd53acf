/** Who is online, idle, busy or away, as the core last reported it. */
import { observableShallow, runInAction } from 'mobx'
import * as core from '../core_bridge/core'
import { quietly } from '../core_bridge/quietly'

class PresenceMap {
  /** Status by user id; people who aren't in it are offline. A view is redrawn only for changes of people that it shows. */
  @observableShallow accessor statuses = new Map<string, string>()
  /** The signed-in person's id, set by the home screen. */
  me: string | undefined

  /** If the core doesn't answer, the last known statuses stay. */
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

/** Whether the person has chosen "do not disturb". There are no sounds, banners and notifications then. */
export const amIDoNotDisturb = () => Presence.me !== undefined && presenceOf(Presence.me) === 'dnd'
