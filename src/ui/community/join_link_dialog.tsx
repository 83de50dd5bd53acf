/** Joins the community behind an invite link. */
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
import shared from '../dialogs.module.css'

type Close = (communityId?: string) => void

const exampleLink = 'https://home.velwyn.example/join#…'

class JoinLinkDialogState extends ViewState {
  @observable accessor link = ''
  @observable accessor busy = false
  @observable accessor error: string | undefined = undefined

  constructor(private readonly close: Close) {
    super()
  }

  async join() {
    let communityId: string | undefined
    const joined = await runBusy(this, async () => {
      communityId = await core.joinLink({ joinAddress: this.link.trim() })
    })
    if (joined) this.close(communityId)
  }
}

const JoinLinkDialog = observer(({ close }: { readonly close: Close }) => {
  const state = useViewState(() => new JoinLinkDialogState(close))
  const l = useL()
  const { busy, error } = state
  return (
    <AppDialog
      title={l.inviteLinkJoin}
      onSubmit={() => state.join()}
      actions={
        <>
          <Button onClick={() => close()}>{l.actionCancel}</Button>
          <Button type="submit" data-key="join-link" variant="contained" disabled={busy || state.link.trim() === ''}>
            {busy ? l.inviteLinkJoining : l.communityJoin}
          </Button>
        </>
      }
    >
      <div className={shared.medium}>
        <TextField
          data-key="join-address"
          label={l.inviteLinkTitle}
          placeholder={exampleLink}
          {...bindText(state, 'link')}
          autoFocus
          slotProps={{ htmlInput: { inputMode: 'url', autoComplete: 'off', spellCheck: false } }}
        />
        {error !== undefined && (
          <p role="alert" className={shared.error}>
            {error}
          </p>
        )}
      </div>
    </AppDialog>
  )
})

/** Answers the id of the community that the person has joined. */
export const showJoinLinkDialog = () =>
  showDialog<string>((close) => <JoinLinkDialog close={close} />, { floating: true })
