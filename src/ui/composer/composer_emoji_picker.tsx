/**
 * The emoji panel of the composer. It stays open after a choice while the composer keeps the focus, so that people can go on
 * writing or choose another emoji.
 */
import ClickAwayListener from '@mui/material/ClickAwayListener'
import Grow from '@mui/material/Grow'
import { useEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { launch } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { motionOf } from '../../toolkit/motion'
import { EmojiPicker } from '../emoji/emoji_picker'
import { isWholeEmojiToken } from '../emoji/emoji_token'
import style from './composer_emoji_picker.module.css'

type Field = HTMLInputElement | HTMLTextAreaElement

/** Inserts text as if it was typed: it replaces the selection, and can be undone with the usual keys. */
const insertText = (field: Field, text: string) => {
  const focused = document.activeElement
  field.focus()
  document.execCommand('insertText', false, text)
  // people who use the panel with the keyboard stay in it
  if (focused instanceof HTMLElement) focused.focus()
}

interface ComposerPanelProps {
  readonly field: Field
  readonly communityId: string | undefined
  readonly open: boolean
  readonly close: () => void
  readonly remove: () => void
}

let isShown = false

const ComposerPanel = ({ field, communityId, open, close, remove }: ComposerPanelProps) => {
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => {
    isShown = true
    const openedByKey = document.activeElement !== field && document.activeElement?.matches(':focus-visible')
    const firstFocus = openedByKey ? panel.current?.querySelector<HTMLElement>('[role=tab]') : field
    firstFocus?.focus()
    const closeByKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      field.focus()
      close()
    }
    window.addEventListener('keydown', closeByKey, true)
    return () => {
      isShown = false
      window.removeEventListener('keydown', closeByKey, true)
    }
  }, [field, close])
  return createPortal(
    <ClickAwayListener onClickAway={close}>
      <Grow in={open} timeout={motionOf('menu')} onExited={remove}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a press inside leaves the focus in the composer */}
        <div ref={panel} className={style.panel} onMouseDown={(event) => event.preventDefault()}>
          <EmojiPicker
            communityId={communityId}
            // a custom emoji is followed by a space, as when it is picked from the suggestions
            onPick={(emoji) => insertText(field, isWholeEmojiToken(emoji) ? `${emoji} ` : emoji)}
          />
        </div>
      </Grow>
    </ClickAwayListener>,
    document.body,
  )
}

/** Does nothing if the panel is open. A press on the button closes it already, like any click outside of the panel. */
export const showComposerEmojiPicker = async (field: Field, communityId?: string) => {
  if (isShown) return
  await launch<void>(
    (close, open, remove) => (
      <ComposerPanel field={field} communityId={communityId} open={open} close={close} remove={remove} />
    ),
    // on a narrow screen the panel leaves no room for messages
    { coversWindow: layout.isNarrow },
  )
}
