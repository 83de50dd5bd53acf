/** Invites people into a community: with a link for anybody, or one person by their address. */
import Divider from '@mui/material/Divider'
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { InviteLinkSection } from './invite_link_section'

interface InviteDialogProps {
  readonly community: core.CommunityView
  readonly close: (invited: boolean) => void
}

/**
 * Holds the typed address and sends the invite. Errors found here are set directly, while those of
 * the core come through run; the dialog gets its progress from this state.
 */
class InviteDialogState extends FormState {
  /** A person's address: "id::server". */
  @observable accessor person = ''

  constructor(
    private readonly communityId: string,
    private readonly close: InviteDialogProps['close'],
  ) {
    super()
  }

  /**
   * Splits at the first "::", so a later one stays in the server's part. For "ada::home.example"
   * the separator is at 3, the ID is "ada" and the server starts at 5.
   */
  async invite() {
    const person = this.person.trim()
    if (person === '') return
    const separator = person.indexOf('::')
    const userId = person.slice(0, separator).trim()
    // The missing separator has to be checked first. It gives -1, and slicing "ada" up to -1
    // leaves "ad", which would pass for an ID.
    if (separator < 0) this.error = tr.addressOnlyId
    else if (userId === '') this.error = tr.addressIdMissing
    else {
      // Checking the address is inside run too, so a refused address is shown like a failed
      // invite. The dialog closes only after both steps succeed; otherwise the text stays and can
      // be corrected or sent again.
      await this.run(async () => {
        // returns the address in its normal form
        const serverAddress = core.checkNode({ serverAddress: person.slice(separator + 2).trim() })
        await core.invitePerson({ communityId: this.communityId, userId, serverAddress })
        this.close(true)
      })
    }
  }
}

/**
 * The link section keeps a state of its own, so creating a link doesn't affect the progress or
 * error of this form. The dialog's action stays disabled while the address is blank, and invite
 * checks that once more.
 */
const InviteDialog = observer(({ community, close }: InviteDialogProps) => {
  const state = useViewState(() => new InviteDialogState(community.communityId, close))
  const l = useL()
  return (
    <AppDialog
      title={l.inviteTitle(community.name)}
      width={460}
      action={{
        key: 'invite-person',
        label: l.inviteSendToAccount,
        run: () => state.invite(),
        disabled: state.person.trim() === '',
      }}
      {...state.progress}
    >
      <InviteLinkSection community={community} />
      <Divider />
      <p className={dialog.text}>{l.inviteByAddressExplain}</p>
      <TextField
        data-key="invite-address"
        label={l.inviteTheirAddress}
        placeholder={l.friendAddressExample}
        {...bindText(state, 'person')}
        slotProps={{ htmlInput: { autoCapitalize: 'none', autoComplete: 'off', spellCheck: false } }}
      />
    </AppDialog>
  )
})

/** Returns true if a person was invited by their address. */
export const showInviteDialog = (community: core.CommunityView) =>
  showDialog<boolean>((close) => <InviteDialog community={community} close={close} />)
