/** Stores how loud each person's streams are on this device. Their voice in the call has a volume of its own. */
import { bool, f64, list, text } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { field, growing } from '../../model/growing'
import type { Session } from '../../page/session'
import { StoredSetting } from '../../page/stored_setting'

const Volumes = growing({
  people: field(1, list(growing({ userId: field(1, text), volume: field(2, f64), muted: field(3, bool) }))),
})
/**
 * Stands for anybody without an entry in the list: full volume, not muted.
 */
const unchanged = { volume: 1, muted: false }

const volumesOf = part(
  (session: Session) => new StoredSetting(session.store, 'streams:volumes', Volumes, { people: [] }),
)

/**
 * Await this before `streamVolumeOf`, which reads the current list without waiting for it.
 */
export const loadStreamVolumes = (session: Session) => volumesOf(session).loaded

export const streamVolumeOf = (session: Session, userId: string) => {
  const { volume, muted } = volumesOf(session).current.people.find((one) => one.userId === userId) ?? unchanged
  return { volume, muted }
}

/**
 * Removes the person's old entry before adding the new one, so that nobody has two. The volume is
 * limited to 0 to 1: 1.7 is stored as 1. It is stored beside `muted`, so it isn't lost while the
 * person is muted.
 */
export const setStreamVolume = (session: Session, userId: string, volume: number, muted: boolean) =>
  volumesOf(session).change(({ people }) => ({
    people: [
      ...people.filter((one) => one.userId !== userId),
      { userId, volume: Math.min(1, Math.max(0, volume)), muted },
    ],
  }))
