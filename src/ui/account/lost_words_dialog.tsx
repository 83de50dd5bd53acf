/** Asks for the recovery words again if the home node has lost the key to those that are stored on the device. */
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { useL } from '../../l10n/use_l'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { RecoveryWordsField } from './account_fields'

class LostWordsState extends FormState {
  @observable accessor words = ''

  constructor(private readonly close: (given: boolean) => void) {
    super()
  }

  give() {
    return this.run(async () => {
      await core.giveWords({ recoveryWords: this.words.trim() })
      this.close(true)
    })
  }
}

const LostWordsDialog = observer(({ close }: { readonly close: (given: boolean) => void }) => {
  const state = useViewState(() => new LostWordsState(close))
  const l = useL()
  return (
    <AppDialog
      title={l.wordsLostTitle}
      width={420}
      action={{ key: 'words-given', label: l.pinOk, run: () => state.give(), disabled: state.words.trim() === '' }}
      {...state.progress}
    >
      <p className={dialog.text}>{l.wordsLostExplain}</p>
      <RecoveryWordsField state={state} autoFocus />
    </AppDialog>
  )
})

let asking = false

/** Asks only once, even if one action needs the words several times. */
export const askForLostWords = async () => {
  if (asking) return
  asking = true
  const given = await showDialog<boolean>((close) => <LostWordsDialog close={close} />)
  asking = false
  // without words, the waiting actions fail
  if (!given) quietly(core.giveWords({ recoveryWords: '' }))
}
