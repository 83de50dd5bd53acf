/** Changes the text of a sent message. Mentions show as names and stay mentions. */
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
import dialog from '../parts/app_dialog.module.css'
import style from './edit_dialog.module.css'
import { decodeMentions, encodeMentions, type MentionIds, mentionsEveryone } from './mentions'
import type { ChannelIds } from './message_ids'

interface EditedMessage extends ChannelIds {
  readonly message: Pick<core.LineView, 'id' | 'text' | 'mentions'>
}

class EditDialogState extends FormState {
  readonly #mentionIds: MentionIds = new Map()
  @observable accessor text: string

  constructor(
    private readonly edited: EditedMessage,
    private readonly close: (saved: boolean) => void,
  ) {
    super()
    const { text, mentions } = edited.message
    this.text = decodeMentions(text, mentions, this.#mentionIds)
  }

  save() {
    const { communityId, channelId, message } = this.edited
    const text = encodeMentions(this.text.trim(), this.#mentionIds, mentionsEveryone(message.text))
    return this.run(async () => {
      await core.editMessage({ communityId, channelId, messageId: message.id, text })
      this.close(true)
    })
  }
}

interface EditDialogProps {
  readonly edited: EditedMessage
  readonly close: (saved: boolean) => void
}

const EditDialog = observer(({ edited, close }: EditDialogProps) => {
  const state = useViewState(() => new EditDialogState(edited, close))
  const l = useL()
  const { text, busy } = state
  const longest = core.maxMessageLength()
  return (
    <AppDialog
      title={l.messageEditTitle}
      width={520}
      action={{ key: 'edit-save', label: busy ? l.actionSaving : l.actionSave, run: () => state.save() }}
      {...state.progress}
    >
      <TextField
        {...bindText(state, 'text')}
        helperText={`${text.length}/${longest}`}
        disabled={busy}
        autoFocus
        // people go on where the text ends
        onFocus={({ target }) => target.setSelectionRange(text.length, text.length)}
        multiline
        minRows={1}
        maxRows={8}
        slotProps={{
          htmlInput: { 'aria-label': l.messageEditTitle, maxLength: longest },
          formHelperText: { className: style.counter },
        }}
      />
      <p className={dialog.note}>{l.messageEditExplain}</p>
    </AppDialog>
  )
})

/** True when the message was changed. */
export const showEditDialog = (edited: EditedMessage) =>
  showDialog<boolean>((close) => <EditDialog edited={edited} close={close} />)
