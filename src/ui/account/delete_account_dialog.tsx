/**
 * Deletes the account on all its nodes. The person first has to enter the PIN, remove what prevents the deletion, and type a
 * word.
 */
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { startData } from '../../platform/start_data'
import { bindText } from '../../toolkit/bind'
import { Fetched } from '../../toolkit/fetched'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { WhenFetched } from '../parts/when_fetched'
import style from './delete_account_dialog.module.css'
import { confirmWithPin } from './pin_dialog'

/** The word to type, the same in every language. */
const confirmation = 'DELETE'

class DeleteAccountState extends FormState {
  readonly blockers = new Fetched(core.deleteAccountBlockers)
  @observable accessor typed = ''

  constructor(private readonly close: (deleted: boolean) => void) {
    super()
  }

  override start() {
    this.blockers.load()
  }

  /** Also true until the blockers are loaded. */
  get isBlocked() {
    return this.blockers.value?.length !== 0
  }

  delete() {
    return this.run(async () => {
      const undeletedAt = await core.deleteAccount({ dataDirectory: startData().dataDirectory })
      // this device has just forgotten these nodes, so this is the last chance to name them
      if (undeletedAt.length > 0) await showDialog(() => <KeptElsewhere addresses={undeletedAt} />)
      this.close(true)
    })
  }
}

const Blockers = ({ blockers }: { readonly blockers: readonly core.BlockerView[] }) => (
  <>
    <p className={dialog.text}>{useL().accountDeleteHandOver}</p>
    <ul className={style.blockers}>
      {blockers.map(({ reason }) => (
        <li key={reason}>{reason}</li>
      ))}
    </ul>
  </>
)

/** Lists nodes that couldn't be asked to delete the account. The person can write to their operators. */
const KeptElsewhere = ({ addresses }: { readonly addresses: readonly string[] }) => (
  <AppDialog title={useL().accountKeptElsewhere} width={420} focusButton>
    <ul className={style.blockers}>
      {addresses.map((address) => (
        <li key={address}>{address}</li>
      ))}
    </ul>
  </AppDialog>
)

const DeleteAccountDialog = observer(({ close }: { readonly close: (deleted: boolean) => void }) => {
  const state = useViewState(() => new DeleteAccountState(close))
  const l = useL()
  const action = {
    key: 'delete-account-confirm',
    label: state.busy ? l.accountDeleting : l.accountDeleteConfirm,
    run: () => state.delete(),
    disabled: state.typed.trim() !== confirmation,
    danger: true,
  }
  return (
    <AppDialog title={l.accountDeleteAsk} width={460} action={state.isBlocked ? undefined : action} {...state.progress}>
      <WhenFetched fetched={state.blockers}>
        {(blockers) =>
          blockers.length > 0 ? (
            <Blockers blockers={blockers} />
          ) : (
            <>
              <p className={dialog.text}>{l.accountDeleteExplain}</p>
              <TextField
                data-key="delete-account-word"
                label={l.accountDeleteTypeConfirm}
                {...bindText(state, 'typed')}
                autoFocus
                slotProps={{ htmlInput: { autoComplete: 'off', spellCheck: false } }}
              />
            </>
          )
        }
      </WhenFetched>
    </AppDialog>
  )
})

/** Returns true if the account was deleted. */
export const confirmAccountDeletion = async () => {
  if (!(await confirmWithPin(tr.accountDeleteWarning))) return false
  return (await showDialog<boolean>((close) => <DeleteAccountDialog close={close} />)) === true
}
