/** Beside a message that isn't sent yet: why, and what can be done. Nothing while all goes well. */
import DiscardIcon from '@mui/icons-material/CloseRounded'
import FailedIcon from '@mui/icons-material/ErrorOutlineRounded'
import ResendIcon from '@mui/icons-material/RefreshRounded'
import WaitingIcon from '@mui/icons-material/ScheduleRounded'
import IconButton from '@mui/material/IconButton'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { Outgoing } from './outgoing'
import style from './outgoing_status.module.css'

export const OutgoingStatus = observer(({ outgoing }: { readonly outgoing: Outgoing }) => {
  const l = useL()
  const { error, failed, outbox } = outgoing
  if (error === undefined) return null
  const reason = failed ? l.messageNotSent(error) : l.chatNotSentYet
  return (
    <div role="status" data-key="not-sent" className={failed ? style.failed : style.waiting}>
      {failed ? <FailedIcon fontSize="small" /> : <WaitingIcon fontSize="small" />}
      <span className={style.reason} title={error}>
        {reason}
      </span>
      <IconButton
        size="small"
        data-key="resend"
        aria-label={l.messageResend}
        title={l.messageResend}
        onClick={() => outbox.deliver(outgoing)}
      >
        <ResendIcon fontSize="small" />
      </IconButton>
      <IconButton
        size="small"
        data-key="discard"
        aria-label={l.messageDiscard}
        title={l.messageDiscard}
        onClick={() => outbox.discard(outgoing)}
      >
        <DiscardIcon fontSize="small" />
      </IconButton>
    </div>
  )
})
