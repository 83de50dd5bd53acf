/**
 * Records a voice message while the person holds the button. Sliding the finger up locks the recording, so that it goes on
 * without being held; sliding it aside cancels the recording. The core does the recording itself.
 */
import { observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { requestMicrophone } from '../../platform/microphone'
import { showNotice } from '../../toolkit/launchers'
import type { Point } from '../../toolkit/point'
import { ViewState } from '../../toolkit/view_state'

const pollEveryMs = 50
const hintForMs = 2500
/** How far the finger has to slide, in pixels. */
export const slideToCancel = 110
export const slideToLock = 80

const notSlid: Point = { x: 0, y: 0 }

/** "held" ends when the button is released; "locked" goes on until the recording is sent or cancelled. */
type Mode = 'idle' | 'held' | 'locked'

export class VoiceRecorder extends ViewState {
  @observable accessor mode: Mode = 'idle'
  @observable accessor elapsedMs = 0
  /** Oldest first, from 0 to 1. */
  @observableRef accessor levels: readonly number[] = []
  @observable accessor level = 0
  /** How far the finger has slid up or aside. */
  @observableRef accessor slid: Point = notSlid
  @observable accessor byTouch = false
  /** Shown for a moment instead of the text field's hint. */
  @observable accessor hint: string | undefined = undefined
  #starting = false
  /** How the press ended, if that was before the core had opened the microphone. */
  #endedEarly: 'released' | 'clicked' | 'cancelled' | undefined
  #stopPolling = () => {}
  #cancelHint = () => {}

  constructor(private readonly onSend: (recording: core.VoiceRecordingView) => unknown) {
    super()
    this.own(() => this.mode !== 'idle' && core.voiceRecordCancel())
  }

  /** Whether the controls follow the finger that holds the button. */
  get followsFinger() {
    return this.mode === 'held' && this.byTouch
  }

  /** Whether the microphone is open or being opened. */
  get isOn() {
    return this.mode !== 'idle' || this.#starting
  }

  async begin(mode: 'held' | 'locked', { byTouch = false } = {}) {
    if (this.isOn) return
    this.#starting = true
    this.#endedEarly = undefined
    this.byTouch = byTouch
    this.slid = notSlid
    try {
      if (!(await requestMicrophone())) throw new Error("the microphone can't be opened")
      await core.voiceRecordStart()
    } catch (error) {
      showNotice(tr.voiceRecordFailed(errorText(error)))
      return
    } finally {
      this.#starting = false
    }
    this.#onMicrophoneOpen(this.#endedEarly === 'clicked' ? 'locked' : mode)
  }

  /** Only sliding up and aside counts, not down or back. */
  drag({ x, y }: Point) {
    if (!this.byTouch || (this.mode !== 'held' && !this.#starting)) return
    this.slid = { x: Math.min(0, x), y: Math.min(0, y) }
    if (this.#starting) return
    if (-x > slideToCancel) this.cancel()
    else if (-y > slideToLock) this.#lock()
  }

  /** A click locks the recording, so that it goes on without being held. */
  release({ isClick }: { readonly isClick: boolean }) {
    if (this.#starting) this.#endedEarly ??= isClick ? 'clicked' : 'released'
    else if (this.mode === 'held' && isClick) this.#lock()
    else if (this.mode === 'held') this.finish()
  }

  async finish() {
    if (this.mode === 'idle') return
    this.#stop()
    try {
      const recording = await core.voiceRecordStop()
      if (recording) await this.onSend(recording)
      else this.#showHint(tr.voiceHoldToRecord)
    } catch (error) {
      showNotice(tr.voiceRecordFailed(errorText(error)))
    }
  }

  cancel() {
    if (this.#starting) this.#endedEarly = 'cancelled'
    if (this.mode === 'idle') return
    this.#stop()
    core.voiceRecordCancel()
    this.#showHint(tr.voiceMessageCancelled)
  }

  #onMicrophoneOpen(mode: 'held' | 'locked') {
    const isCancelled = this.#endedEarly === 'cancelled'
    if (this.ended || isCancelled || (mode === 'held' && this.#endedEarly === 'released')) {
      core.voiceRecordCancel()
      this.#showHint(isCancelled ? tr.voiceMessageCancelled : tr.voiceHoldToRecord)
      return
    }
    runInAction(() => {
      this.mode = mode
      this.elapsedMs = 0
      this.levels = []
      this.level = 0
    })
    this.#stopPolling = this.every(pollEveryMs, () => this.#poll())
    // the finger may have slid far enough before the microphone was open
    this.drag(this.slid)
  }

  #lock() {
    this.mode = 'locked'
    this.slid = notSlid
  }

  #stop() {
    this.#stopPolling()
    this.mode = 'idle'
    this.slid = notSlid
  }

  #poll() {
    const { active, elapsedMs, levels, level, error, done } = core.voiceRecordStatus()
    if (error !== '') {
      this.#stop()
      core.voiceRecordCancel()
      showNotice(tr.voiceRecordFailed(errorText(error)))
    } else if (done) {
      this.finish()
    } else if (active) {
      runInAction(() => Object.assign(this, { elapsedMs, levels, level }))
    }
  }

  #showHint(text: string) {
    this.#cancelHint()
    this.hint = text
    this.#cancelHint = this.after(hintForMs, () => {
      this.hint = undefined
    })
  }
}
