/** The buttons that play and pause a sound, and change its speed. */
import PauseIcon from '@mui/icons-material/PauseRounded'
import PlayIcon from '@mui/icons-material/PlayArrowRounded'
import CircularProgress from '@mui/material/CircularProgress'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import style from './voice_notes.module.css'
import { type Clip, VoicePlayback } from './voice_playback'

interface PlayButtonProps {
  readonly 'data-key': string
  /** Undefined while the message is still being sent. */
  readonly clip: Clip | undefined
  readonly playLabel: string
  readonly pauseLabel: string
}

/**
 * Holds no playing state of its own: it reads `VoicePlayback`, which all buttons share, and as an
 * observer it follows changes made elsewhere, such as when playback moves on to the next message.
 */
export const PlayButton = observer(({ 'data-key': dataKey, clip, playLabel, pauseLabel }: PlayButtonProps) => {
  // Compared with `true` because `current` may give nothing for this clip, which counts as not
  // playing.
  const playing = clip !== undefined && VoicePlayback.current(clip)?.playing === true
  const label = playing ? pauseLabel : playLabel
  // While this is true, the spinner takes the place of either icon and clicks are ignored, so an
  // impatient second click doesn't toggle the sound again.
  const isStarting = clip !== undefined && VoicePlayback.isStarting(clip)
  return (
    // not disabled while the sound is loaded, so that it keeps the keyboard focus
    <button
      type="button"
      data-key={dataKey}
      aria-label={label}
      data-tip={label}
      disabled={!clip}
      className={style.play}
      onClick={() => clip && !isStarting && VoicePlayback.toggle(clip)}
    >
      {isStarting ? <CircularProgress size={20} color="inherit" /> : playing ? <PauseIcon /> : <PlayIcon />}
    </button>
  )
})

/**
 * The speed belongs to `VoicePlayback` and not to one message, so every such button shows the same
 * value.
 */
export const VoiceSpeedButton = observer(({ 'data-key': dataKey }: Pick<PlayButtonProps, 'data-key'>) => {
  const l = useL()
  // Written in the app's language: 1.5 becomes "1.5×" in English and "1,5×" in German.
  const speed = `${new Intl.NumberFormat(l.languageTag).format(VoicePlayback.speed)}×`
  const label = l.voiceMessageSpeed(speed)
  return (
    <button
      type="button"
      data-key={dataKey}
      aria-label={label}
      data-tip={label}
      className={style.speed}
      onClick={() => VoicePlayback.cycleSpeed()}
    >
      {speed}
    </button>
  )
})
