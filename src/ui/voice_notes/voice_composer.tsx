/** The text field with a microphone button beside it. During a recording, its controls replace the text field. */
import CancelIcon from '@mui/icons-material/ChevronLeftRounded'
import DeleteIcon from '@mui/icons-material/DeleteOutlineRounded'
import LockIcon from '@mui/icons-material/LockOpenRounded'
import MicrophoneIcon from '@mui/icons-material/MicNoneRounded'
import SendIcon from '@mui/icons-material/SendRounded'
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, type PointerEvent, type ReactNode, useEffect, useRef } from 'react'
import { formatMinSec } from '../../l10n/times'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { type Point, pointOf } from '../../toolkit/point'
import type { HomeScreenState } from '../home/home_screen_state'
import { IconAction } from '../parts/icon_action'
import { LiveLevels } from './level_bars'
import style from './voice_notes.module.css'
import { slideToCancel, slideToLock, type VoiceRecorder } from './voice_recorder'

interface VoiceComposerProps {
  readonly home: HomeScreenState
  /** Voice messages can be sent here. */
  readonly enabled: boolean
  /** Something is ready to be sent. Narrow windows then have no space for the microphone beside the button for sending. */
  readonly hasContent: boolean
  readonly children: ReactNode
}

export const VoiceComposer = observer(({ home, enabled, hasContent, children }: VoiceComposerProps) => {
  const { voiceNotes } = home
  const { recorder } = voiceNotes
  const recording = recorder.mode !== 'idle'
  useEffect(() => {
    voiceNotes.textFields++
    return () => {
      voiceNotes.textFields--
      // the held button was removed with the text field: as after a click, the recording goes on without being held
      voiceNotes.recorder.release({ isClick: true })
    }
  }, [voiceNotes])
  return (
    <div className={style.composer}>
      <div className={style.field}>
        {recording ? <RecordingBar home={home} recorder={recorder} takesFocus={!voiceNotes.isOutOfSight} /> : children}
      </div>
      {(recording || !layout.isNarrow || !hasContent) && (
        <MicButton recorder={recorder} enabled={enabled || recording} />
      )}
      {recorder.followsFinger && <LockHint recorder={recorder} />}
    </div>
  )
})

/**
 * Shows the recording at the top of the window if no text field is visible, so that people always see that they are being
 * recorded.
 */
export const RecordingStrip = observer(({ home }: { readonly home: HomeScreenState }) =>
  home.voiceNotes.isOutOfSight ? <RecordingLine home={home} /> : null,
)

/** Shows the recording on pages that cover the text field. */
export const RecordingLine = observer(({ home }: { readonly home: HomeScreenState }) => {
  const { recorder } = home.voiceNotes
  if (recorder.mode === 'idle') return null
  return (
    <div data-key="recording-strip" className={`${style.composer} ${style.strip}`}>
      <div className={style.field}>
        <RecordingBar home={home} recorder={recorder} />
      </div>
      <MicButton recorder={recorder} enabled />
    </div>
  )
})

interface RecorderProps {
  readonly recorder: VoiceRecorder
}

/** If a mouse button was pressed for less than this, it was a click. */
const clickMs = 400

const MicButton = observer(({ recorder, enabled }: RecorderProps & { readonly enabled: boolean }) => {
  const l = useL()
  /** Where and when the button was pressed; undefined while it isn't held. */
  const press = useRef<{ readonly at: Point; readonly since: number }>(undefined)
  const { mode, followsFinger, slid } = recorder
  const idleLabel = layout.isNarrow ? l.voiceMessageHoldToRecord : l.voiceMessageRecord
  const labels = { idle: idleLabel, held: l.voiceMessageReleaseToSend, locked: l.voiceMessageSend }
  const label = enabled ? labels[mode] : l.errCannotAttachFiles
  const pressDown = (event: PointerEvent<HTMLButtonElement>) => {
    if (event.button !== 0 || mode === 'locked') return
    event.currentTarget.setPointerCapture(event.pointerId)
    press.current = { at: pointOf(event), since: performance.now() }
    recorder.begin('held', { byTouch: event.pointerType !== 'mouse' })
  }
  const move = (event: PointerEvent) => {
    const start = press.current?.at
    if (start) recorder.drag({ x: event.clientX - start.x, y: event.clientY - start.y })
  }
  const release = (event: PointerEvent) => {
    const since = press.current?.since
    press.current = undefined
    const isClick = event.pointerType === 'mouse' && since !== undefined && performance.now() - since < clickMs
    if (since !== undefined) recorder.release({ isClick })
  }
  /** Clicks and keys send a locked recording. A key also starts one, which is locked because keys can't be held. */
  const activate = ({ isKey }: { readonly isKey: boolean }) => {
    if (mode === 'locked') recorder.finish()
    else if (isKey) recorder.begin('locked')
  }
  return (
    <button
      type="button"
      data-key="voice-mic"
      aria-label={label}
      data-tip={label}
      disabled={!enabled}
      className={`${style.microphone} ${mode === 'idle' ? '' : style.active}`}
      style={followsFinger ? { transform: `translate(${slid.x * 0.3}px, ${slid.y * 0.3}px) scale(1.4)` } : undefined}
      onPointerDown={pressDown}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => {
        press.current = undefined
        if (mode === 'held') recorder.cancel()
      }}
      onContextMenu={(event) => event.preventDefault()}
      // a click by a key has the detail 0
      onClick={({ detail }) => activate({ isKey: detail === 0 })}
    >
      {mode === 'locked' ? <SendIcon /> : <MicrophoneIcon />}
    </button>
  )
})

const takeFocus = (bar: HTMLElement | null) => bar?.focus()

interface BarProps extends RecorderProps {
  readonly home: HomeScreenState
  /** The controls replace the text field, so they take over its focus. */
  readonly takesFocus?: boolean
}

const RecordingBar = observer(({ home, recorder, takesFocus }: BarProps) => {
  const l = useL()
  const { elapsedMs, levels, level, slid, followsFinger } = recorder
  const { otherChannelName } = home.voiceNotes
  const time = formatMinSec(elapsedMs)
  const pressKey = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget) return
    if (event.key === 'Enter') recorder.finish()
    else if (event.key === 'Escape') recorder.cancel()
    else return
    event.preventDefault()
  }
  return (
    <section
      ref={takesFocus ? takeFocus : undefined}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it has the focus so that keys end the recording
      tabIndex={0}
      data-key="voice-recording"
      aria-label={l.voiceRecordingNotice(time)}
      className={style.recording}
      onKeyDown={pressKey}
    >
      {!followsFinger && (
        <IconAction data-key="voice-delete" label={l.voiceMessageDeleteRecording} onClick={() => recorder.cancel()}>
          <DeleteIcon />
        </IconAction>
      )}
      <span className={style.dot} />
      <span data-key="voice-rec-time" className={style.time}>
        {time}
      </span>
      {otherChannelName !== undefined && <span className={style.elsewhere}>{otherChannelName}</span>}
      <LiveLevels levels={levels} level={level} />
      {followsFinger && (
        <span
          className={style.slide}
          style={{ translate: `${slid.x / 2}px`, opacity: Math.max(0.3, 1 + slid.x / slideToCancel) }}
        >
          <CancelIcon />
          {l.actionCancel}
        </span>
      )}
      {!followsFinger && !layout.isNarrow && <span className={style.keys}>{l.voiceMessageKeysHint}</span>}
    </section>
  )
})

/** A lock above the finger. Sliding up to it locks the recording, so that it goes on without being held. */
const LockHint = observer(({ recorder }: RecorderProps) => {
  const l = useL()
  const progress = Math.min(1, -recorder.slid.y / slideToLock)
  return (
    <span
      role="img"
      data-key="voice-lock"
      aria-label={l.voiceMessageSlideToLock}
      className={`${style.lock} ${progress > 0.5 ? style.nearlyLocked : ''}`}
      style={{ translate: `0 ${recorder.slid.y * 0.4}px` }}
    >
      <LockIcon />
    </span>
  )
})
