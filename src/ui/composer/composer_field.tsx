/**
 * The text field for messages and replies. It grows with its text, shows suggestions for names, emoji and commands above it,
 * and has buttons at its sides. Enter sends, Shift and Enter begin a new line.
 */
import SendIcon from '@mui/icons-material/SendRounded'
import EmojiIcon from '@mui/icons-material/SentimentSatisfiedAltRounded'
import { observer } from 'mobx-react-lite'
import { type ClipboardEvent, type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import { useL } from '../../l10n/use_l'
import { IconAction } from '../parts/icon_action'
import { showComposerEmojiPicker } from './composer_emoji_picker'
import style from './composer_field.module.css'
import type { ComposerText } from './composer_text'
import { entryId, SuggestionList } from './suggestion_list'

interface ComposerFieldProps {
  readonly draft: ComposerText
  readonly dataKey: string
  readonly hint: string
  readonly sendLabel: string
  /** False if another button is shown in its place while there is nothing to send. */
  readonly sendShown?: boolean
  readonly disabled: boolean
  readonly onSend: () => void
  /** Called for the arrow up in an empty field. */
  readonly onUp?: () => void
  /** Called for Escape. Removes the message that is replied to. */
  readonly onEscape?: () => void
  /** Shown before the text: buttons, or an icon that says who can read the channel. */
  readonly before?: ReactNode
  /** More buttons after the text. */
  readonly after?: ReactNode
  /** Gets pasted files. */
  readonly onFiles?: (files: readonly File[]) => void
}

/** Office programs copy a picture of their text along with it. Only the text is pasted then. */
const pastedFiles = ({ clipboardData }: ClipboardEvent) => {
  const isText = clipboardData.types.includes('text/html') && clipboardData.getData('text/plain') !== ''
  return isText ? [] : [...clipboardData.files]
}

/**
 * Handles keys while suggestions are shown. Returns whether the key was one of them. While none is selected (`chosen` is -1),
 * Tab picks the first one, and Enter sends the text.
 */
export const chooseByKey = (draft: ComposerText, key: string) => {
  if (draft.suggestions.length === 0) return false
  if (key === 'ArrowUp' || key === 'ArrowDown') draft.moveSelection(key === 'ArrowUp' ? -1 : 1)
  else if (key === 'Tab') draft.pick(draft.suggestions[Math.max(draft.selectedIndex, 0)])
  else if (key === 'Enter' && draft.selectedIndex >= 0) draft.pick()
  else if (key === 'Escape') draft.closeSuggestions()
  else return false
  return true
}

export const ComposerField = observer((props: ComposerFieldProps) => {
  const { draft, dataKey, hint, sendLabel, disabled, onSend, onUp, onEscape, before, after, onFiles } = props
  const { sendShown = true } = props
  const l = useL()
  const field = useRef<HTMLTextAreaElement>(null)
  const listId = useId()
  useLayoutEffect(() => {
    draft.field = field.current ?? undefined
    // so that the person can write at once, after the text that is there already
    draft.field?.focus()
    draft.field?.setSelectionRange(draft.text.length, draft.text.length)
    return () => {
      draft.field = undefined
    }
  }, [draft])
  const pressKey = (event: KeyboardEvent) => {
    const { key, shiftKey, nativeEvent } = event
    // while characters are composed, as for Chinese, the keys belong to the input method
    if (nativeEvent.isComposing) return
    if (!chooseByKey(draft, key)) {
      if (key === 'Enter' && !shiftKey) onSend()
      else if (key === 'ArrowUp' && draft.text === '' && onUp) onUp()
      else if (key === 'Escape' && onEscape) onEscape()
      else return
    }
    event.preventDefault()
  }
  return (
    <>
      {draft.suggestions.length > 0 && (
        <SuggestionList
          id={listId}
          communityId={draft.communityId}
          suggestions={draft.suggestions}
          selected={draft.selectedIndex}
          onPick={(suggestion) => draft.pick(suggestion)}
        />
      )}
      {draft.tooLongBy > 0 && (
        <p role="status" data-key="too-long" className={style.tooLong}>
          {l.messageTooLongBy(draft.tooLongBy)}
        </p>
      )}
      <div className={style.box}>
        {before}
        <div className={style.writing}>
          <textarea
            ref={field}
            rows={1}
            autoComplete="off"
            data-key={dataKey}
            className={style.field}
            aria-label={hint}
            {...(draft.suggestions.length > 0 && {
              'aria-controls': listId,
              'aria-activedescendant': entryId(listId, draft.selectedIndex),
            })}
            disabled={disabled}
            value={draft.text}
            onChange={({ target }) => draft.type({ text: target.value, cursor: target.selectionEnd })}
            onKeyDown={pressKey}
            onPaste={(event) => {
              const files = onFiles ? pastedFiles(event) : []
              if (files.length === 0) return
              event.preventDefault()
              onFiles?.(files)
            }}
          />
          {draft.text === '' && (
            <span aria-hidden className={style.hint}>
              {hint}
            </span>
          )}
        </div>
        {after}
        <IconAction
          data-key="composer-emoji"
          label={l.composerEmoji}
          disabled={disabled}
          onClick={() => field.current && showComposerEmojiPicker(field.current, draft.communityId)}
        >
          <EmojiIcon />
        </IconAction>
        {sendShown && (
          <IconAction
            data-key={`${dataKey}-send`}
            color="primary"
            label={sendLabel}
            disabled={disabled || !draft.canSend}
            onClick={() => {
              onSend()
              field.current?.focus()
            }}
          >
            <SendIcon />
          </IconAction>
        )}
      </div>
    </>
  )
})
