/** A banner at the top of the window, about something that happens elsewhere in the application. */
import ChatIcon from '@mui/icons-material/ChatBubbleRounded'
import { closeBanner, showBanner } from '../../toolkit/launchers'
import style from './in_app_notification.module.css'

interface InAppNotification {
  readonly title: string
  readonly body: string
  /** Opens what the banner is about. */
  readonly onTap?: () => void
}

/** Replaces the banner that is shown. */
export const showInAppNotification = ({ title, body, onTap }: InAppNotification) => {
  const tap = () => {
    closeBanner()
    onTap?.()
  }
  return showBanner(
    <button type="button" data-key="in-app-notification" className={style.banner} onClick={tap}>
      <ChatIcon className={style.icon} sx={{ fontSize: '1.125rem' }} />
      <span role="alert" className={style.texts}>
        <strong className={style.title}>{title}</strong>
        <span className={style.body}>{body}</span>
      </span>
    </button>,
  )
}
