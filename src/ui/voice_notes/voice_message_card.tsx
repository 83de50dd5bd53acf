/** A voice message. Its loudness is shown as bars; a click on them plays the message from that place. */
import { observer } from 'mobx-react-lite'
import type { KeyboardEvent, PointerEvent } from 'react'
import type { VoiceMessageView } from '../../core_bridge/core'
import { formatDuration, formatMinSec } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import type { MessageIds } from '../messages/message_ids'
import { Wave } from './level_bars'
import { PlayButton, VoiceSpeedButton } from './play_button'
import style from './voice_notes.module.css'
import { VoicePlayback } from './voice_playback'

interface CardProps {
  readonly voice: VoiceMessageView
  /** Undefined while the message is still being sent. */
  readonly sent?: MessageIds
}

const jumpMs = 5000

export const VoiceMessageCard = observer(({ voice, sent }: CardProps) => {
  const l = useL()
  const { durationMs, levels } = voice
  // Undefined unless this very message is playing or paused, so the position falls back to 0 when
  // another clip takes over. Reading it inside the observer makes the card render again with each
  // new status.
  const current = sent && VoicePlayback.current(sent)
  const position = current?.positionMs ?? 0
  const length = formatDuration(durationMs)
  // Clamps to the range from 0 to the length, since a drag can leave the wave and an arrow key can
  // step past either end: 2000 - 5000 becomes 0. For a message that isn't being played,
  // VoicePlayback.seek starts it from the chosen place.
  const seek = (positionMs: number) => {
    if (sent) VoicePlayback.seek(sent, Math.min(durationMs, Math.max(0, positionMs)))
  }
  // Measures against the slider itself, not the bar under the pointer. A press 50 pixels into a
  // wave 200 pixels wide, on a message of 20,000 ms, gives 50 / 200 * 20,000 = 5000 ms.
  const seekToPointer = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width } = currentTarget.getBoundingClientRect()
    seek(((clientX - left) / width) * durationMs)
  }
  const pressKey = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -jumpMs, ArrowRight: jumpMs }[event.key]
    // Other keys, and arrows on a message that isn't being played, pass on untouched to whatever
    // handles them further up.
    if (step === undefined || !current) return
    event.preventDefault()
    event.stopPropagation()
    seek(position + step)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: these keys work wherever the focus is in the card
    <div data-key="voice-message" className={style.card} onKeyDown={pressKey}>
      <PlayButton
        data-key="voice-play"
        clip={sent}
        playLabel={l.voiceMessagePlay(length)}
        pauseLabel={l.voiceMessagePause(length)}
      />
      <div
        role="slider"
        tabIndex={0}
        data-key="voice-wave"
        aria-label={l.voiceMessageLabel}
        aria-valuemin={0}
        aria-valuemax={durationMs}
        aria-valuenow={position}
        aria-valuetext={l.partOfWhole({ part: formatMinSec(position), whole: length })}
        className={style.wave}
        onPointerDown={(event) => {
          // With the pointer captured, moves still arrive here after it has left the wave, so a
          // drag can go on outside.
          event.currentTarget.setPointerCapture(event.pointerId)
          seekToPointer(event)
        }}
        onPointerMove={(event) => event.buttons > 0 && current && seekToPointer(event)}
      >
        <Wave levels={levels} progress={durationMs > 0 ? Math.min(1, position / durationMs) : 0} />
      </div>
      <span aria-hidden="true" data-key="voice-time" className={style.length}>
        {position > 0 ? formatMinSec(position) : length}
      </span>
      {current && <VoiceSpeedButton data-key="voice-speed" />}
    </div>
  )
})
