/** How the person wants the application to look: known before the core opens, kept in a file of the data directory. */
import { observable, runInAction } from 'mobx'
import { valuesIn } from '../../core_bridge/memory'
import { writeFile } from '../../platform/host'
import { environmentValue, startData } from '../../platform/start_data'

export const themes = ['dark', 'light', 'system'] as const
type Theme = (typeof themes)[number]

const isTheme = (value: unknown): value is Theme => themes.includes(value as Theme)

const smallestTextScale = 0.9
const largestTextScale = 1.5

class AppearancePrefs {
  @observable accessor theme: Theme = 'dark'
  /** Absent: the system's own size. */
  @observable accessor textScale: number | undefined = undefined
  @observable accessor compact = false
  @observable accessor reduceMotion = false

  /** A damaged file leaves the defaults. */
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

  /** A file that can't be written leaves the choice in force until the end. */
  update(changes: Partial<Pick<AppearancePrefs, 'theme' | 'textScale' | 'compact' | 'reduceMotion'>>) {
    runInAction(() => Object.assign(this, changes))
    writeFile(
      'appearance.json',
      JSON.stringify({
        theme: this.theme,
        text_scale: this.textScale ?? null,
        compact: this.compact,
        reduce_motion: this.reduceMotion,
      }),
    ).catch(() => {})
  }
}

export const appearance = new AppearancePrefs()
