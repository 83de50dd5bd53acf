/** The button that scrolls to the newest message, with the number of unread ones. Shown while the chat is scrolled up. */
import DownIcon from '@mui/icons-material/ArrowDownwardRounded'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import type { HomeScreenState } from '../home/home_screen_state'
import { UnreadBadge } from '../parts/unread_badge'
import style from './newest_button.module.css'

export const NewestButton = observer(({ home }: { readonly home: HomeScreenState }) => {
  const l = useL()
  const { history, place, composer } = home
  if (history.isAtNewest) return null
  const { unreadCount = 0, mentionCount = 0, callingThread } = place.currentChannel ?? {}
  const hasUnreadReplies = Boolean(callingThread)
  const goThere = () => {
    history.toNewest()
    // the button disappears, so the focus moves to the composer
    composer.focus()
  }
  return (
    <button
      type="button"
      data-key="to-newest"
      data-tip={l.chatToNewest}
      aria-label={l.chatToNewest}
      className={style.button}
      onClick={goThere}
    >
      <DownIcon />
      {/* the numbers include unread replies in threads, which aren't further down in the chat */}
      {!hasUnreadReplies && <UnreadBadge count={unreadCount} mentions={mentionCount} />}
    </button>
  )
})
