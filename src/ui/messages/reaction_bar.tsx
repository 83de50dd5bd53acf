/**
 * The reactions to a message. A click adds or removes the person's own. The menu of a reaction lists the people who reacted.
 */
import type { MouseEvent } from 'react'
import type { ReactionView } from '../../core_bridge/core'
import { useL } from '../../l10n/use_l'
import { isMenuKey, showMenu } from '../../toolkit/menu'
import { type EmojiOf, isWholeEmojiToken } from '../emoji/emoji_token'
import style from './reaction_bar.module.css'

interface ReactionBarProps {
  readonly reactions: readonly ReactionView[]
  /** Undefined if the person can't react here. */
  readonly onToggle?: (emoji: string, added: boolean) => void
  readonly emojiOf?: EmojiOf
  /** Opens a person's profile. */
  readonly onPerson?: (userId: string) => void
}

const emojiSize = 18

/** The community's own emoji are written as ":name:". */
const drawEmoji = (emoji: string, emojiOf?: EmojiOf) =>
  (isWholeEmojiToken(emoji) && emojiOf?.(emoji.slice(1, -1), emojiSize)) || emoji

export const ReactionBar = ({ reactions, onToggle, emojiOf, onPerson }: ReactionBarProps) => {
  const l = useL()
  const showPeople = (event: MouseEvent, { personIds, personNames }: ReactionView) => {
    if (!onPerson) return
    event.preventDefault()
    event.stopPropagation()
    const people = personIds.map((id, index) => ({
      key: `reacted-${id}`,
      label: personNames[index] ?? '',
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
            // the key opens this reaction's menu, by the `contextmenu` event that follows, and not the message's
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
