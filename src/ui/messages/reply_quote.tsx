/** The message that another one replies to, quoted in one line above it. */
import type { ReplyView } from '../../core_bridge/core'
import type { L } from '../../l10n/gen/l'
import { useL } from '../../l10n/use_l'
import { tonedNameColor } from '../palette'
import { Avatar } from '../parts/avatar'
import { kindText } from './content_kind'
import { plainTextOf } from './plain_text'
import style from './reply_quote.module.css'

interface ReplyQuoteProps {
  readonly reply: ReplyView
  /** The person has blocked the author of the quoted message, so it isn't shown. */
  readonly isBlocked?: boolean
  /** Jumps to the quoted message. */
  readonly onJump?: () => void
  readonly onPerson?: (userId: string) => void
}

const summaryOf = (l: L, { authorName, kind, text }: ReplyView, isBlocked?: boolean) => {
  if (isBlocked) return l.memberBlocked(authorName)
  if (kind === 'deleted') return l.replyOriginalDeleted
  if (kind === 'missing') return l.replyOriginalMissing
  if (text) return plainTextOf(text).split('\n', 1)[0]
  return kindText(l, kind)
}

export const ReplyQuote = ({ reply, isBlocked, onJump, onPerson }: ReplyQuoteProps) => {
  const l = useL()
  const { authorId, authorName, authorColor, kind } = reply
  // after a restart, the quote in a reply that isn't sent yet has no `authorId`
  const showsAuthor = authorId !== '' && kind !== 'deleted'
  return (
    <div className={style.quote}>
      <svg className={style.arrow} viewBox="0 0 16 16" aria-hidden="true">
        <path d="M3 3v5.5a2 2 0 0 0 2 2h8M10 7.5l3 3-3 3" />
      </svg>
      {showsAuthor && (
        <button type="button" className={style.author} disabled={!onPerson} onClick={() => onPerson?.(authorId)}>
          <Avatar id={authorId} name={authorName} size={16} />
          <span className={style.name} style={{ color: tonedNameColor(authorId, authorColor) }}>
            {authorName}
          </span>
        </button>
      )}
      <button type="button" data-key="reply-quote" className={style.said} disabled={!onJump} onClick={onJump}>
        <span className={kind === 'text' ? style.text : style.notice}>{summaryOf(l, reply, isBlocked)}</span>
      </button>
    </div>
  )
}
