/**
 * How loud each person in the voice channel is speaking. This changes many times a second, so only the rings around their
 * pictures use it.
 */
import { observable, runInAction } from 'mobx'
import type { VoiceLevelView } from '../../core_bridge/core'

/** Lower levels count as silence. */
const audible = 0.05

export class SpeakingLevels {
  readonly #levels = observable.map<string, number>()

  /** From 0 to 1, in steps of a tenth. */
  of(userId: string) {
    return this.#levels.get(userId) ?? 0
  }

  update(levels: readonly VoiceLevelView[]) {
    const heard = levels.filter(({ level }) => level > audible)
    runInAction(() =>
      this.#levels.replace(
        heard.map(({ userId, level }) => [userId, Math.min(1, Math.max(0.1, Math.round(level * 10) / 10))]),
      ),
    )
  }

  clear() {
    this.#levels.clear()
  }
}
