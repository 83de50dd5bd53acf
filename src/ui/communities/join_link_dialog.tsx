/** The dialog that joins a community with an invite link. */
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'

type Close = (communityId: string) => void

/**
 * A placeholder for the empty field; it is never sent.
 */
const exampleLink = 'https://home.velwyn.example/join#…'

/**
 * Holds the text of the field and runs the request. Whether it is busy or has failed reaches the
 * dialog through `state.progress`.
 */
class JoinLinkDialogState extends FormState {
  @observable accessor link: string

  constructor(
    link: string,
    private readonly close: Close,
  ) {
    super()
    this.link = link
  }

  /**
   * Closes the dialog with the id only after the core has answered. If the request fails, `close`
   * isn't reached, so the dialog stays open with the link still in the field for another attempt.
   */
  join() {
    return this.run(async () => this.close(await core.joinLink({ joinAddress: this.link.trim() })))
  }
}

interface JoinLinkDialogProps {
  /** The initial text of the field. */
  readonly link: string
  readonly close: Close
}

const JoinLinkDialog = observer(({ link, close }: JoinLinkDialogProps) => {
  // The state takes `link` as the starting text; from then on the field is bound to the state and
  // not to the prop.
  const state = useViewState(() => new JoinLinkDialogState(link, close))
  const l = useL()
  const { busy } = state
  return (
    <AppDialog
      title={l.inviteLinkJoin}
      width={460}
      action={{
        key: 'join-link',
        label: busy ? l.inviteLinkJoining : l.communityJoin,
        run: () => state.join(),
        disabled: state.link.trim() === '',
      }}
      {...state.progress}
    >
      <TextField
        data-key="join-address"
        label={l.inviteLinkTitle}
        placeholder={exampleLink}
        {...bindText(state, 'link')}
        autoFocus
        slotProps={{ htmlInput: { inputMode: 'url', enterKeyHint: 'go', autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
})

/** Returns the id of the joined community, or undefined if the person cancels. */
export const showJoinLinkDialog = (link = '') =>
  showDialog<string>((close) => <JoinLinkDialog link={link} close={close} />, { floating: true })
