/** The button below a message that opens its thread, with the number of replies. */
import { useL } from '../../l10n/use_l'
import { UnreadBadge } from '../parts/unread_badge'
import style from './replies_link.module.css'

interface RepliesLinkProps {
  readonly count: number
  /** How many of them are unread and concern the person. */
  readonly calls?: number
  readonly onOpen: () => void
}

export const RepliesLink = ({ count, calls = 0, onOpen }: RepliesLinkProps) => (
  <button type="button" data-key="replies" className={style.link} onClick={onOpen}>
    <svg viewBox="0 0 16 16" aria-hidden="true">
      <path d="M2 2.5h9v6H5l-3 2.5zM13 5.5h1v8l-2.5-2H6" />
    </svg>
    {useL().threadReplies(count)}
    <UnreadBadge count={calls} mentions={calls} />
  </button>
)
