/** The reactions under a message; pressing one joins or leaves it. */
import type { ReactionView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { type EmojiOf, isWholeEmojiToken } from '../emoji/emoji_token'
import style from './reaction_bar.module.css'

interface ReactionBarProps {
  readonly reactions: readonly ReactionView[]
  /** Absent where the person may not react. */
  readonly onToggle?: (emoji: string, added: boolean) => void
  readonly emojiOf?: EmojiOf
}

const drawEmoji = (emoji: string, emojiOf?: EmojiOf) => {
  return (isWholeEmojiToken(emoji) && emojiOf?.(emoji.slice(1, -1), 18)) || emoji
}

export const ReactionBar = ({ reactions, onToggle, emojiOf }: ReactionBarProps) => {
  const l = useL()
  return (
    <div className={style.bar}>
      {reactions.map(({ emoji, count, mine, personNames }) => (
        <button
          key={emoji}
          type="button"
          data-key={`reaction-${emoji}`}
          className={style.chip}
          aria-pressed={mine}
          disabled={!onToggle}
          title={l.reactionBy({ names: personNames.join(', '), emoji })}
          onClick={() => onToggle?.(emoji, !mine)}
        >
          <span className={style.emoji}>{drawEmoji(emoji, emojiOf)}</span>
          {count}
        </button>
      ))}
    </div>
  )
}
