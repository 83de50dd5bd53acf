/** The reactions under a message; pressing one joins or leaves it, and its menu leads to those who reacted. */
import type { MouseEvent } from 'react'
import type { ReactionView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { isMenuKey, showMenu } from '../../toolkit/menu'
import { type EmojiOf, isWholeEmojiToken } from '../emoji/emoji_token'
import style from './reaction_bar.module.css'

interface ReactionBarProps {
  readonly reactions: readonly ReactionView[]
  /** Absent where the person may not react. */
  readonly onToggle?: (emoji: string, added: boolean) => void
  readonly emojiOf?: EmojiOf
  /** Shows who somebody is. */
  readonly onPerson?: (userId: string) => void
}

const drawEmoji = (emoji: string, emojiOf?: EmojiOf) => {
  return (isWholeEmojiToken(emoji) && emojiOf?.(emoji.slice(1, -1), 18)) || emoji
}

export const ReactionBar = ({ reactions, onToggle, emojiOf, onPerson }: ReactionBarProps) => {
  const l = useL()
  const showPeople = (event: MouseEvent, { personIds, personNames }: ReactionView) => {
    if (!onPerson) return
    event.preventDefault()
    event.stopPropagation()
    const people = personIds.map((id, place) => ({
      key: `reacted-${id}`,
      label: personNames[place] ?? '',
      run: () => onPerson(id),
    }))
    showMenu(event.currentTarget, people)
  }
  return (
    <div className={style.bar}>
      {reactions.map((reaction) => {
        const { emoji, count, mine, personNames } = reaction
        const people = l.reactionBy({ names: personNames.join(', '), emoji })
        return (
          <button
            key={emoji}
            type="button"
            data-key={`reaction-${emoji}`}
            className={style.chip}
            aria-pressed={mine}
            aria-disabled={!onToggle}
            aria-description={people}
            data-tip={people}
            onClick={() => onToggle?.(emoji, !mine)}
            onContextMenu={(event) => showPeople(event, reaction)}
            // the menu that the browser then asks for is that of the reaction, not of the message
            onKeyDown={(event) => isMenuKey(event) && event.stopPropagation()}
          >
            <span className={style.emoji}>{drawEmoji(emoji, emojiOf)}</span>
            {count}
          </button>
        )
      })}
    </div>
  )
}
