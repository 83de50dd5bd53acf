/** Above the composer while an answer is being written: to whom, and a way to write no answer after all. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import ReplyIcon from '@mui/icons-material/ReplyRounded'
import IconButton from '@mui/material/IconButton'
import { useL } from '../../l10n/use_l'
import style from './reply_bar.module.css'

interface ReplyBarProps {
  readonly authorName: string
  readonly onClose: () => void
}

export const ReplyBar = ({ authorName, onClose }: ReplyBarProps) => {
  const l = useL()
  return (
    <div className={style.bar}>
      <ReplyIcon sx={{ fontSize: 16 }} />
      <span className={style.text}>{l.replyingTo(authorName)}</span>
      <IconButton
        data-key="reply-cancel"
        size="small"
        color="inherit"
        aria-label={l.replyCancel}
        title={l.replyCancel}
        onClick={onClose}
      >
        <CloseIcon sx={{ fontSize: 18 }} />
      </IconButton>
    </div>
  )
}
