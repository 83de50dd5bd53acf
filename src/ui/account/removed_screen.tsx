/** Shown when another device removed this one from the account: the recovery words add it back. */

import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import { BusyButton } from '../parts/busy_button'
import { RecoveryWordsField } from './account_fields'
import { FirstScreen } from './first_screen'
import style from './first_screen.module.css'

class RemovedScreenState extends FormState {
  @observable accessor words = ''

  constructor(private readonly onReadded: () => void) {
    super()
  }

  readd() {
    return this.run(async () => {
      await core.readdDevice({ recoveryWords: this.words.trim() })
      // call this even if the screen was closed in the meantime: the device is in the account again
      this.onReadded()
    })
  }
}

export const RemovedScreen = observer(({ onReadded }: { onReadded: () => void }) => {
  const state = useViewState(() => new RemovedScreenState(onReadded))
  const l = useL()
  return (
    <FirstScreen title={l.deviceRemovedTitle} onSubmit={() => state.readd()}>
      <p className={style.body}>{l.deviceRemovedExplain}</p>
      <RecoveryWordsField state={state} />
      <BusyButton type="submit" data-key="removed-add-back" variant="contained" busy={state.busy}>
        {state.busy ? l.deviceRemovedAddingBack : l.deviceRemovedAddBack}
      </BusyButton>
      {state.error !== undefined && (
        <p role="alert" className={style.warning}>
          {state.error}
        </p>
      )}
    </FirstScreen>
  )
})
