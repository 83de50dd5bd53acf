/** Decides whether somebody in a voice channel has been inactive for so long that the community moves them out of it. */
import { IdleWatch } from './idle_watch'

const minuteMs = 60_000

interface Inactivity {
  /** After how many minutes the community moves inactive people; 0 for never. */
  readonly minutes: number
  /** Time since the person last spoke. */
  readonly silentMs: number
  /** Time since the last input on the whole computer; undefined if that isn't known. */
  readonly systemIdleMs: number | undefined
}

export const AfkWatch = {
  /** Whether the person shares their screen. They then never count as inactive. Set by the home screen. */
  sharing: () => false,

  isIdleLongEnough({ minutes, silentMs, systemIdleMs = Number.POSITIVE_INFINITY }: Inactivity) {
    if (minutes <= 0 || AfkWatch.sharing()) return false
    const idleMs = Math.min(IdleWatch.untouchedMs, systemIdleMs)
    return Math.min(idleMs, silentMs) >= minutes * minuteMs
  },
}
