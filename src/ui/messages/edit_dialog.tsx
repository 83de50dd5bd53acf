/** The dialog that changes the text of a sent message. Mentions are shown as names, and stay mentions. */
import TextField from '@mui/material/TextField'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { bindText } from '../../toolkit/bind'
import { FormState } from '../../toolkit/form_state'
import { showDialog, useStored } from '../../toolkit/launchers'
import { useViewState } from '../../toolkit/view_state'
import { AppDialog } from '../parts/app_dialog'
import dialog from '../parts/app_dialog.module.css'
import { confirm } from '../parts/confirmation'
import style from './edit_dialog.module.css'
import { decodeMentions, encodeMentions, type MentionIds, mentionsEveryone, namedMembers } from './mentions'
import { type ChannelIds, channelKey } from './message_ids'

interface EditedMessage extends ChannelIds {
  readonly message: Pick<core.LineView, 'id' | 'text' | 'mentions'>
  /** The message has more than its text, such as a picture. */
  readonly holdsMore?: boolean
}

/** Members whose names are written in the text: they are mentioned, as in a new message. */
const membersNamedIn = async (text: string, communityId: string) => {
  if (!text.includes('@')) return []
  const { members = [] } = await core.membersUpdate({ communityId, token: '' })
  return namedMembers(text, members)
}

const confirmDelete = () =>
  confirm({ title: tr.messageDeleteAsk, explanation: tr.messageEditEmpty, yes: tr.messageDelete, danger: true })

class EditDialogState extends FormState {
  /** The people whom the text mentions by name. Filled by `decodeMentions`. */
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

  get tooLongBy() {
    return Math.max(0, this.text.trim().length - core.maxMessageLength())
  }

  async save() {
    const { communityId, channelId, message, holdsMore } = this.edited
    const written = this.text.trim()
    const ids = { communityId, channelId, messageId: message.id }
    const isEmpty = written === '' && !holdsMore
    if (isEmpty && !(await confirmDelete())) return
    await this.run(async () => {
      if (isEmpty) await core.deleteMessage(ids)
      else {
        const mentionIds = new Map([...(await membersNamedIn(written, communityId)), ...this.#mentionIds])
        // an edit may keep an @everyone, but not add one
        const everyoneAllowed = mentionsEveryone(message.text)
        await core.editMessage({ ...ids, text: encodeMentions(written, mentionIds, everyoneAllowed) })
      }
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
  useStored(state, `edit:${channelKey(edited)}/${edited.message.id}`, ['text'])
  const { text, busy, tooLongBy } = state
  return (
    <AppDialog
      title={l.messageEditTitle}
      width={520}
      action={{
        key: 'edit-save',
        label: busy ? l.actionSaving : l.actionSave,
        run: () => state.save(),
        disabled: tooLongBy > 0,
      }}
      {...state.progress}
    >
      <TextField
        {...bindText(state, 'text')}
        error={tooLongBy > 0}
        helperText={tooLongBy > 0 ? l.messageTooLongBy(tooLongBy) : `${text.length}/${core.maxMessageLength()}`}
        autoFocus
        // typing continues at the end of the text
        onFocus={({ target }) => target.setSelectionRange(text.length, text.length)}
        // Enter saves, as it sends in the composer
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          event.preventDefault()
          if (tooLongBy === 0) state.save()
        }}
        multiline
        minRows={1}
        maxRows={8}
        slotProps={{
          htmlInput: { 'aria-label': l.messageEditTitle },
          formHelperText: { className: style.counter },
        }}
      />
      <p className={dialog.note}>{l.messageEditExplain}</p>
    </AppDialog>
  )
})

/** Returns true if the message was changed or deleted. */
export const showEditDialog = (edited: EditedMessage) =>
  showDialog<boolean>((close) => <EditDialog edited={edited} close={close} />)
