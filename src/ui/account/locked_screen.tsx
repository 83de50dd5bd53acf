/** Shown when the stored account can't be opened: try again, or unlock it with the recovery words. */

import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { useL } from '../../l10n/use_l'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { BusyButton } from '../parts/busy_button'
import { HomeServerField, RecoveryWordsField } from './account_fields'
import { FirstScreen } from './first_screen'
import style from './first_screen.module.css'

interface LockedScreenProps {
  /** Why the account couldn't be opened; empty if its key is missing, which the screen explains itself. */
  readonly reason: string
  /** The home server's address to begin with. The person can change it. */
  readonly server: string
  readonly busy: boolean
  readonly error: string | undefined
  readonly tryAgain: () => void
  readonly unlock: (server: string, words: string) => void
}

class LockedScreenState extends ViewState {
  @observable accessor words = ''
  @observable accessor home: string
  @observable accessor serverError: string | undefined = undefined

  constructor(
    server: string,
    private readonly onUnlock: LockedScreenProps['unlock'],
  ) {
    super()
    this.home = server
  }

  /** Passes on the address in its normal form. The field keeps it as typed. */
  unlock() {
    try {
      const server = core.checkNode({ serverAddress: this.home })
      this.serverError = undefined
      this.onUnlock(server, this.words.trim())
    } catch (error) {
      this.serverError = errorText(error)
    }
  }
}

export const LockedScreen = observer(({ reason, server, busy, error, tryAgain, unlock }: LockedScreenProps) => {
  const state = useViewState(() => new LockedScreenState(server, unlock))
  const l = useL()
  return (
    <FirstScreen title={l.lockedTitle} onSubmit={() => state.unlock()}>
      <p className={style.body}>{l.lockedExplain}</p>
      {/* people see the reason without its error code */}
      {reason && <p className={style.note}>{reason.replace(/^KEY_UNAVAILABLE: ?/i, '')}</p>}
      <BusyButton data-key="locked-retry" variant="outlined" busy={busy} onClick={tryAgain}>
        {l.lockedTryAgain}
      </BusyButton>
      <h2 className={style.heading}>{l.lockedWordsHeading}</h2>
      <RecoveryWordsField state={state} />
      <HomeServerField state={state} hint={l.lockedHomeNodeHint} />
      <BusyButton type="submit" data-key="locked-unlock" variant="contained" busy={busy}>
        {l.lockedUnlockWithWords}
      </BusyButton>
      {error !== undefined && (
        <p role="alert" className={style.warning}>
          {error}
        </p>
      )}
    </FirstScreen>
  )
})
