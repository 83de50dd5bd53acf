/** The sounds of the person's own stream, each with its level, its volume and a button to mute it. */
import SilentIcon from '@mui/icons-material/VolumeOffRounded'
import LoudIcon from '@mui/icons-material/VolumeUpRounded'
import { observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import { IconAction } from '../parts/icon_action'
import { LoudnessSlider } from './loudness_slider'
import style from './stream_mixer.module.css'

/**
 * The levels are polled, about 15 times a second (1000 / 66).
 */
const levelsEveryMs = 66

class MixerState extends ViewState {
  /**
   * The first reading happens here, so the first drawing already has its rows before the timer
   * fires. Only replacing the array is observed; a row changed in place would not redraw the
   * meters.
   */
  @observableRef accessor rows = core.streamMixer()

  override start() {
    this.every(levelsEveryMs, () => this.refresh())
  }

  refresh() {
    this.rows = core.streamMixer()
  }

  /**
   * The core takes volume and mute together, so the caller must pass the current value of the one
   * it leaves alone. Reading the rows again right away shows the result without waiting for the
   * next tick.
   */
  set(rowId: string, volume: number, muted: boolean) {
    core.streamMixerSet({ rowId, volume, muted })
    this.refresh()
  }
}

interface MixerProps {
  /** The layout for a narrow column, as in the studio. */
  readonly compact?: boolean
}

export const StreamMixer = observer(({ compact = false }: MixerProps) => {
  const state = useViewState(() => new MixerState())
  const l = useL()
  // The timer keeps running while there are no rows, so a sound that starts later appears with the
  // next reading.
  if (state.rows.length === 0) return <p className={style.empty}>{l.streamNoSound}</p>
  return (
    <div className={compact ? style.compact : style.mixer}>
      {state.rows.map((row) => (
        <MixerRow key={row.rowId} row={row} set={(volume, muted) => state.set(row.rowId, volume, muted)} />
      ))}
    </div>
  )
})

interface RowProps {
  readonly row: core.MixerRowView
  readonly set: (volume: number, muted: boolean) => void
}

/**
 * The empty end of the meter. It must stay below zero, because its negation is the divisor for the
 * level.
 */
const lowestDb = -60

const MixerRow = ({ row: { rowId, levelDb, volume, muted }, set }: RowProps) => {
  const l = useL()
  const name = rowId === 'mic' ? l.streamMicrophone : l.streamSharedSound
  // Maps decibels linearly to a share of the width: -15 gives (-15 + 60) / 60 = 0.75, so 75%. A
  // value below -60 stays at 0 and one above 0 dB at 1. A muted row shows an empty bar whatever
  // its level.
  const level = muted ? 0 : Math.min(1, Math.max(0, (levelDb - lowestDb) / -lowestDb))
  return (
    <div className={style.row}>
      <span className={style.name}>{name}</span>
      {/* biome-ignore lint/a11y/useSemanticElements: a <meter> can't be coloured like the rest */}
      <div
        role="meter"
        data-key={`stream-mixer-meter-${rowId}`}
        aria-label={l.streamMixerLevel(name)}
        aria-valuemin={lowestDb}
        aria-valuemax={0}
        aria-valuenow={Math.max(lowestDb, Math.round(levelDb))}
        aria-valuetext={`${Math.round(levelDb)} dB`}
        className={style.meter}
      >
        <div className={style.level} style={{ width: `${level * 100}%` }} />
      </div>
      <LoudnessSlider
        data-key={`stream-mixer-volume-${rowId}`}
        className={style.volume}
        name={name}
        volume={volume}
        set={(volume) => set(volume, muted)}
      />
      <IconAction
        data-key={`stream-mixer-mute-${rowId}`}
        label={muted ? l.voicePersonUnmute(name) : l.voicePersonMute(name)}
        onClick={() => set(volume, !muted)}
      >
        {muted ? <SilentIcon /> : <LoudIcon />}
      </IconAction>
    </div>
  )
}

const MixerDialog = () => (
  <AppDialog title={useL().streamSoundMixer} width={520} focusButton>
    <StreamMixer />
  </AppDialog>
)

export const showMixer = () => showDialog(() => <MixerDialog />)
