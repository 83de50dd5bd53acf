/**
 * Shown when another device removed this one from the account. The recovery words add it back. Without them the person can
 * erase all data on this device, and begin anew.
 */
import Button from '@mui/material/Button'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { startData } from '../../platform/start_data'
import { FormState } from '../../toolkit/form_state'
import { useViewState } from '../../toolkit/view_state'
import { BusyButton } from '../parts/busy_button'
import { confirm } from '../parts/confirmation'
import { RecoveryWordsField } from './account_fields'
import { FirstScreen } from './first_screen'
import style from './first_screen.module.css'

interface RemovedScreenProps {
  /** Called when the device has been re-added to the account. */
  readonly onReadded: () => void
  readonly onErased: () => void
}

class RemovedScreenState extends FormState {
  @observable accessor words = ''

  constructor(private readonly props: RemovedScreenProps) {
    super()
  }

  addBack() {
    return this.run(async () => {
      await core.readdDevice({ recoveryWords: this.words.trim() })
      // call this even if the screen was closed in the meantime: the device is in the account again
      this.props.onReadded()
    })
  }

  async erase() {
    const question = { title: tr.deviceEraseAsk, explanation: tr.deviceEraseExplain, yes: tr.deviceErase, danger: true }
    if (!(await confirm(question))) return
    await this.run(async () => {
      // on a removed device, this only erases what the device has stored
      await core.deleteAccount({ dataDirectory: startData().dataDirectory })
      this.props.onErased()
    })
  }
}

export const RemovedScreen = observer((props: RemovedScreenProps) => {
  const state = useViewState(() => new RemovedScreenState(props))
  const l = useL()
  return (
    <FirstScreen title={l.deviceRemovedTitle} onSubmit={() => state.addBack()}>
      <p className={style.body}>{l.deviceRemovedExplain}</p>
      <RecoveryWordsField state={state} />
      <BusyButton type="submit" data-key="removed-add-back" variant="contained" busy={state.busy}>
        {state.busy ? l.deviceRemovedAddingBack : l.deviceRemovedAddBack}
      </BusyButton>
      <Button data-key="removed-erase" color="error" disabled={state.busy} onClick={() => state.erase()}>
        {l.deviceErase}
      </Button>
      {state.error !== undefined && (
        <p role="alert" className={style.warning}>
          {state.error}
        </p>
      )}
    </FirstScreen>
  )
})
