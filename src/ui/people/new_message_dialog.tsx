/** Starts a conversation with one or more people, by their addresses. */
import TextField from '@mui/material/TextField'
import { computed, observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'

type Close = (conversationId: string) => void

class NewMessageDialogState extends FormState {
  @observable accessor people = ''
  /** Of a group; may be empty. */
  @observable accessor name = ''

  constructor(private readonly close: Close) {
    super()
  }

  @computed get addresses() {
    return this.people.split(/[\s,;]+/).filter(Boolean)
  }

  begin() {
    const { addresses, name } = this
    return this.run(async () => {
      const { conversationId } = await core.startConversation({ addresses, name: name.trim() })
      this.close(conversationId)
    })
  }
}

const NewMessageDialog = observer(({ close }: { readonly close: Close }) => {
  const state = useViewState(() => new NewMessageDialogState(close))
  const l = useL()
  const { addresses } = state
  return (
    <AppDialog
      title={l.conversationNewTitle}
      width={460}
      action={{
        key: 'conversation-start',
        label: l.conversationNewStart,
        run: () => state.begin(),
        disabled: addresses.length === 0,
      }}
      {...state.progress}
    >
      <TextField
        data-key="conversation-addresses"
        label={l.conversationNewAddresses}
        placeholder={l.conversationNewAddressHint}
        {...bindText(state, 'people')}
        multiline
        maxRows={4}
        autoFocus
        slotProps={{ htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } }}
      />
      <TextField
        data-key="conversation-name"
        label={l.conversationNewGroupName}
        {...bindText(state, 'name')}
        autoComplete="off"
      />
      <p className={dialog.note}>{l.conversationNewExplain}</p>
    </AppDialog>
  )
})

/** Answers the id of the new conversation. */
export const showNewMessageDialog = () => showDialog<string>((close) => <NewMessageDialog close={close} />)
