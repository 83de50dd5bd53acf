/** Makes a community. */
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { runBusy } from '../../toolkit/busy'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { AppDialog } from '../app_dialog'
import style from '../dialogs.module.css'

type Close = (communityId?: string) => void

class NewCommunityDialogState extends ViewState {
  @observable accessor typed = ''
  @observable accessor busy = false
  @observable accessor error: string | undefined = undefined

  constructor(private readonly close: Close) {
    super()
  }

  async create() {
    const name = this.typed.trim()
    if (name === '') return
    let communityId: string | undefined
    const created = await runBusy(this, async () => {
      communityId = await core.createCommunity({ name })
    })
    if (created) this.close(communityId)
  }
}

const NewCommunityDialog = observer(({ close }: { readonly close: Close }) => {
  const state = useViewState(() => new NewCommunityDialogState(close))
  const l = useL()
  return (
    <AppDialog
      title={l.communityCreateTitle}
      onSubmit={() => state.create()}
      actions={
        <>
          <Button onClick={() => close()}>{l.actionCancel}</Button>
          <Button
            type="submit"
            data-key="community-create"
            variant="contained"
            disabled={state.busy || state.typed.trim() === ''}
          >
            {l.communityCreateConfirm}
          </Button>
        </>
      }
    >
      <div className={style.narrow}>
        <p className={style.text}>{l.communityCreateExplain}</p>
        <TextField
          data-key="community-name"
          label={l.thingNameLabel}
          {...bindText(state, 'typed')}
          error={state.error !== undefined}
          helperText={state.error}
          autoFocus
          autoComplete="off"
        />
      </div>
    </AppDialog>
  )
})

/** Answers the id of the new community. */
export const showNewCommunityDialog = () =>
  showDialog<string>((close) => <NewCommunityDialog close={close} />, { floating: true })
