/**
 * Shows how loud the microphone is, with a line at the level from which the voice is sent. It is drawn again many times a
 * second.
 */
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import style from './voice_settings.module.css'
import type { VoiceSettingsState } from './voice_settings_state'

interface MeterProps {
  readonly state: VoiceSettingsState
  /** The line's position in decibels; "measured" if the core chooses it by the noise of the room. */
  readonly threshold: number | 'measured' | 'none'
}

const silenceDb = -100

/** One decibel is one percent of the width, because the meter goes from -100 to 0. */
const percentOf = (db: number) => `${Math.min(100, Math.max(0, db - silenceDb))}%`

export const LevelMeter = observer(({ state, threshold }: MeterProps) => {
  const l = useL()
  const { levelDb, thresholdDb, voiceDetected } = state.meter
  const measured = thresholdDb > silenceDb ? thresholdDb : undefined
  const line = threshold === 'measured' ? measured : threshold === 'none' ? undefined : threshold
  const figures = { level: Math.round(levelDb), threshold: Math.round(thresholdDb) }
  const valueText = voiceDetected ? l.micMeterSending(figures) : l.micMeterNotSending(figures)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a <meter> has no line across it
    <div
      role="meter"
      aria-label={l.micMeterLabel}
      aria-valuemin={silenceDb}
      aria-valuemax={0}
      aria-valuenow={figures.level}
      aria-valuetext={measured === undefined ? undefined : valueText}
      className={style.meter}
    >
      <div className={`${style.level} ${voiceDetected ? style.heard : ''}`} style={{ width: percentOf(levelDb) }} />
      {line !== undefined && <div className={style.line} style={{ left: percentOf(line) }} />}
    </div>
  )
})
