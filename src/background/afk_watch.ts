/** Whether somebody who sits in a voice channel has gone away: they say nothing and touch nothing. */
import { IdleWatch } from './idle_watch'

const minuteMs = 60_000

interface Sitting {
  /** After how many minutes the community moves people; 0: never. */
  readonly minutes: number
  /** Since the person was last heard. */
  readonly silentMs: number
  /** Since they last touched anything on their computer, where that is known. */
  readonly systemIdleMs: number | undefined
}

export const AfkWatch = {
  /** Whoever shows their screen is there, however still they sit. */
  sharing: () => false,

  isIdleLongEnough({ minutes, silentMs, systemIdleMs = Number.POSITIVE_INFINITY }: Sitting) {
    if (minutes <= 0 || AfkWatch.sharing()) return false
    const idleMs = Math.min(IdleWatch.untouchedMs, systemIdleMs)
    return Math.min(idleMs, silentMs) >= minutes * minuteMs
  },
}
