/** Communities, conversations and channels that the person muted on this device, for a while or for good. */
import { observableShallow, runInAction } from 'mobx'
import { recall, valuesIn } from '../core_bridge/memory'
import { saveChoice } from '../toolkit/save_choice'

export const communityMuteKey = (communityId: string) => `c:${communityId}`
export const channelMuteKey = (communityId: string, channelId: string) => `ch:${communityId}:${channelId}`

/** How many seconds a community or channel is muted. */
type MuteLength = number | 'forever'

const setting = 'mutes'
/** The end of a mute that lasts until the person ends it. */
export const forever = 0

class MuteList {
  /** When each mute ends, in milliseconds since 1970; 0 for never. Views that read it are redrawn when a mute ends. */
  @observableShallow accessor until = new Map<string, number>()
  #timer: ReturnType<typeof setTimeout> | undefined

  replace(until: ReadonlyMap<string, number>) {
    runInAction(() => {
      this.until = new Map(until)
      this.dropEnded()
    })
  }

  dropEnded() {
    const now = Date.now()
    clearTimeout(this.#timer)
    runInAction(() => {
      for (const [key, end] of [...this.until]) if (end !== forever && end <= now) this.until.delete(key)
    })
    const next = Math.min(...[...this.until.values()].filter((end) => end !== forever))
    // a day at most, because `setTimeout` fires at once if the time is longer than 24 days
    if (Number.isFinite(next)) this.#timer = setTimeout(() => this.dropEnded(), Math.min(next - now, 86_400_000))
  }
}

const Mutes = new MuteList()

/** When the mute ends: 0 for never, undefined if there is no mute. */
export const mutedUntil = (key: string) => {
  const end = Mutes.until.get(key)
  return end === forever || (end !== undefined && end > Date.now()) ? end : undefined
}

export const isMuted = (key: string) => mutedUntil(key) !== undefined

/** Whether the channel or its whole community is muted. */
export const isChannelMuted = (communityId: string, channelId: string) =>
  isMuted(communityMuteKey(communityId)) || isMuted(channelMuteKey(communityId, channelId))

const change = async (apply: (until: Map<string, number>) => void) => {
  const until = new Map(Mutes.until)
  apply(until)
  Mutes.replace(until)
  await saveChoice(setting, JSON.stringify(Object.fromEntries(Mutes.until)))
}

export const setMute = (key: string, length: MuteLength) =>
  change((until) => until.set(key, length === 'forever' ? forever : Date.now() + length * 1000))

export const endMute = (key: string) => change((until) => until.delete(key))

export const loadMutes = async () => {
  const ends = Object.entries(valuesIn(await recall(setting))).map(([key, end]) => [key, Number(end)] as const)
  Mutes.replace(new Map(ends.filter(([, end]) => Number.isFinite(end))))
}
