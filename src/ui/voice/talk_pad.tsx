/**
 * The push-to-talk button: the person is heard while they hold it, as with the push-to-talk key. It is lit while they are
 * heard, whichever of the two they use.
 */
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import style from './voice_bar.module.css'

const meterEveryMs = 70

class TalkPadState extends ViewState {
  @observable accessor isHeard = false
  /** True while this button is held. Only then may it end the talking, because the person may be holding the key instead. */
  #isHeld = false

  override start() {
    this.own(() => this.setHeld(false))
    this.every(meterEveryMs, () => this.readMeter())
  }

  setHeld(isHeld: boolean) {
    if (isHeld === this.#isHeld) return
    this.#isHeld = isHeld
    core.voicePushToTalk({ pressed: isHeld })
    this.readMeter()
  }

  readMeter() {
    this.isHeard = core.voiceMeter().voiceDetected
  }
}

export const TalkPad = observer(() => {
  const state = useViewState(() => new TalkPadState())
  const release = () => state.setHeld(false)
  return (
    <button
      type="button"
      data-key="talk-pad"
      aria-pressed={state.isHeard}
      className={style.talk}
      onPointerDown={({ currentTarget, pointerId }) => {
        currentTarget.setPointerCapture(pointerId)
        state.setHeld(true)
      }}
      onPointerUp={release}
      onPointerCancel={release}
      onKeyDown={({ key }) => key === ' ' && state.setHeld(true)}
      onKeyUp={({ key }) => key === ' ' && release()}
      // a key that is released in another window isn't reported here
      onBlur={release}
      onContextMenu={(event) => event.preventDefault()}
    >
      {useL().voiceHoldToTalk}
    </button>
  )
})
