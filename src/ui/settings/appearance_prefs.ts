/**
 * The settings of the application's appearance. They are in a file of the data directory, because they are needed before the
 * core starts.
 */
import { observable, runInAction } from 'mobx'
import { valuesIn } from '../../core_bridge/memory'
import { writeStartFile } from '../../platform/host'
import { environmentValue, startData } from '../../platform/start_data'
import { attempt } from '../../toolkit/attempt'

export const themes = ['dark', 'light', 'system'] as const
type Theme = (typeof themes)[number]

const isTheme = (value: unknown): value is Theme => themes.includes(value as Theme)

const smallestTextScale = 0.9
const largestTextScale = 1.5

class AppearancePrefs {
  @observable accessor theme: Theme = 'dark'
  /** Undefined for the system's text size. */
  @observable accessor textScale: number | undefined = undefined
  @observable accessor compact = false
  @observable accessor reduceMotion = false

  /** Reads the file. If it is damaged, the defaults are used. */
  load() {
    const {
      theme,
      text_scale: scale,
      compact,
      reduce_motion: reduceMotion,
    } = valuesIn(startData().files['appearance.json'])
    const override = environmentValue('VELWYN_THEME')
    runInAction(() => {
      this.theme = isTheme(override) ? override : isTheme(theme) ? theme : 'dark'
      this.textScale =
        typeof scale === 'number' ? Math.min(largestTextScale, Math.max(smallestTextScale, scale)) : undefined
      this.compact = compact === true
      this.reduceMotion = reduceMotion === true
    })
  }

  /** Applies and stores changes. If the file can't be written, a notice says why, and they last until the application ends. */
  update(changes: Partial<Pick<AppearancePrefs, 'theme' | 'textScale' | 'compact' | 'reduceMotion'>>) {
    runInAction(() => Object.assign(this, changes))
    const { theme, textScale = null, compact, reduceMotion } = this
    const written = JSON.stringify({ theme, text_scale: textScale, compact, reduce_motion: reduceMotion })
    attempt(() => writeStartFile('appearance.json', written))
  }
}

export const appearance = new AppearancePrefs()
