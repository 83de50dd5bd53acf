/** Names the person whose message is being replied to, with a button that cancels the reply. Shown above the composer. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import ReplyIcon from '@mui/icons-material/ReplyRounded'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import style from './reply_bar.module.css'

interface ReplyBarProps {
  readonly authorName: string
  readonly onClose: () => void
}

export const ReplyBar = ({ authorName, onClose }: ReplyBarProps) => {
  const l = useL()
  return (
    <div className={style.bar}>
      <ReplyIcon sx={{ fontSize: '1rem' }} />
      <span className={style.text}>{l.replyingTo(authorName)}</span>
      <IconAction data-key="reply-cancel" label={l.replyCancel} onClick={onClose}>
        <CloseIcon />
      </IconAction>
    </div>
  )
}
