/** The list of suggestions: people and everyone for "@", emoji for ":", commands of bots for "/". */
import MentionIcon from '@mui/icons-material/AlternateEmailRounded'
import EveryoneIcon from '@mui/icons-material/CampaignRounded'
import BotIcon from '@mui/icons-material/SmartToyRounded'
import { useL } from '../../l10n/use_l'
import { bringIntoView } from '../../toolkit/bring_into_view'
import { EmojiPicture } from '../emoji/emoji_picture'
import style from './suggestion_list.module.css'
import { isCommand, isEmoji, type Suggestion } from './suggestions'

interface SuggestionListProps {
  /** The field refers to the selected entry by this id, see `entryId`. */
  readonly id: string
  readonly communityId: string
  /**
   * Expected to be of one kind, emoji, commands or mentions, because the first entry decides the
   * label of the whole list.
   */
  readonly suggestions: readonly Suggestion[]
  /** The index of the entry that Enter chooses, -1 if there is none. */
  readonly selected: number
  readonly onPick: (suggestion: Suggestion) => void
}

/**
 * The order of the checks matters: `userId` is read only after emoji and commands are ruled out.
 * What remains without a `userId` is the entry for everyone.
 */
const Entry = ({ communityId, suggestion }: { readonly communityId: string; readonly suggestion: Suggestion }) => {
  const l = useL()
  if (isEmoji(suggestion)) {
    return (
      <>
        <EmojiPicture communityId={communityId} item={suggestion} size={22} />
        <span className={style.label}>:{suggestion.name}:</span>
      </>
    )
  }
  if (isCommand(suggestion)) {
    const { name, args, description, botName } = suggestion
    // A command without arguments is shown as "/roll", one with arguments as "/roll dice". The
    // bot's name is always there, after the description if there is one, so that equal commands of
    // two bots can be told apart.
    return (
      <>
        <BotIcon sx={{ fontSize: 18, color: 'var(--accent)' }} />
        <span className={style.label}>{args === '' ? `/${name}` : `/${name} ${args}`}</span>
        <span className={style.detail}>
          {description === '' ? botName : l.middleDotPair({ first: description, second: botName })}
        </span>
      </>
    )
  }
  if (suggestion.userId !== undefined) {
    return (
      <>
        <MentionIcon sx={{ fontSize: '1.125rem', color: 'var(--accent)' }} />
        <span className={style.label}>{suggestion.label}</span>
      </>
    )
  }
  return (
    <>
      <EveryoneIcon sx={{ fontSize: '1.125rem', color: 'var(--warning)' }} />
      <span className={style.label}>@everyone</span>
      <span className={style.detail}>{l.mentionEveryoneHint}</span>
    </>
  )
}

/**
 * Keys must differ within the list. A command is identified by its bot and its name together,
 * since two bots may offer the same name. The entry without a `userId` can appear only once, so a
 * fixed key is enough.
 */
const keyOf = (suggestion: Suggestion) => {
  if (isEmoji(suggestion)) return suggestion.id
  return isCommand(suggestion)
    ? `bot-command-${suggestion.botName}-${suggestion.name}`
    : (suggestion.userId ?? 'everyone')
}

/**
 * The list and the field that refers to an entry must both build the id here, or the reference
 * points at nothing. The third entry of a list "people" is "people-2".
 */
export const entryId = (listId: string, index: number) => `${listId}-${index}`

export const SuggestionList = ({ id, communityId, suggestions, selected, onPick }: SuggestionListProps) => {
  const l = useL()
  // An empty list has no first entry, and is labelled as a list of mentions.
  const [first] = suggestions
  const [key, label] =
    first && isEmoji(first)
      ? ['emoji-suggestions', l.emojiTab]
      : first && isCommand(first)
        ? ['bot-commands', l.botsTitle]
        : ['mention-list', l.mentionsTitle]
  // Only the entry at `selected` gets the ref, so moving the selection calls `bringIntoView` for
  // the new one. With -1 no index matches, and nothing is marked or scrolled to. The entries can't
  // be reached with Tab.
  return (
    <div id={id} role="listbox" aria-label={label} data-key={key} className={style.list}>
      {suggestions.map((suggestion, index) => (
        <button
          key={keyOf(suggestion)}
          ref={index === selected ? bringIntoView : undefined}
          id={entryId(id, index)}
          type="button"
          role="option"
          aria-selected={index === selected}
          tabIndex={-1}
          className={style.entry}
          // the composer keeps the focus
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onPick(suggestion)}
        >
          <Entry communityId={communityId} suggestion={suggestion} />
        </button>
      ))}
    </div>
  )
}
