/**
 * The content of a message that isn't sent yet. If sending has failed, the message is dimmed, with the reason and buttons
 * below.
 */
import DiscardIcon from '@mui/icons-material/CloseRounded'
import EditIcon from '@mui/icons-material/EditRounded'
import FailedIcon from '@mui/icons-material/ErrorOutlineRounded'
import ResendIcon from '@mui/icons-material/RefreshRounded'
import WaitingIcon from '@mui/icons-material/ScheduleRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import { MessageBody } from './message_body'
import type { MessageContext } from './message_context'
import type { Outgoing } from './outgoing'
import style from './outgoing_body.module.css'

/**
 * The row below a message whose last attempt failed; without an error it draws nothing. The
 * buttons are gone while `sending` is true, so a click can't start a second attempt or discard the
 * message during one. Editing needs `message`, the content that goes back into the draft, and a
 * recording has no text to edit.
 */
const Problem = observer(({ outgoing }: { readonly outgoing: Outgoing }) => {
  const l = useL()
  const { error, refused, outbox, sending, message } = outgoing
  if (error === undefined) return null
  // An empty `error` means that there was no connection. It is falsy, so `||` falls through to the
  // general text, where `??` would leave the reason blank.
  const reason = refused ? l.messageNotSent(error) : error || l.chatNotSentYet
  return (
    <div role="status" data-key="not-sent" className={refused ? style.failed : style.waiting}>
      {refused ? <FailedIcon fontSize="small" /> : <WaitingIcon fontSize="small" />}
      <span className={style.reason} data-tip={error}>
        {reason}
      </span>
      {!sending && (
        <span className={style.buttons}>
          <IconAction data-key="resend" label={l.messageResend} onClick={() => outbox.deliver(outgoing)}>
            <ResendIcon />
          </IconAction>
          {refused && message && !message.voice && (
            <IconAction data-key="mend" label={l.messageEdit} onClick={() => outbox.editRefused(outgoing)}>
              <EditIcon />
            </IconAction>
          )}
          <IconAction data-key="discard" label={l.messageDiscard} onClick={() => outbox.discard(outgoing)}>
            <DiscardIcon />
          </IconAction>
        </span>
      )}
    </div>
  )
})

interface OutgoingBodyProps {
  readonly outgoing: Outgoing
  readonly context: MessageContext
}

/**
 * The dimming follows `error` and the pending look follows `isPending`, so both can apply at once:
 * when a message that has failed is sent again with its old error still set, it stays dimmed and
 * is drawn as being sent.
 */
export const OutgoingBody = observer(({ outgoing, context }: OutgoingBodyProps) => (
  <>
    <div className={outgoing.error === undefined ? undefined : style.unsent}>
      <MessageBody line={outgoing.line} context={context} sending={outgoing.isPending} />
    </div>
    <Problem outgoing={outgoing} />
  </>
))
