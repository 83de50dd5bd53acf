/**
 * Keeps the keys that a person presses while a dialog saves, and types them when that has ended: into the dialog if it is still
 * open, otherwise where the focus is then. So a slow node doesn't change where a text goes.
 */
import { type KeyboardEvent as Pressed, useEffect, useRef } from 'react'

/** Types a character as if its key had just been pressed: the element with the focus may pass it on to a text field. */
const type = (page: Document, key: string) => {
  const pressed = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  // a line break is only inserted: as a key, Enter would press a button or send a message
  const isHandled = key !== '\n' && !(page.activeElement ?? page.body).dispatchEvent(pressed)
  // fields report this like typed text, and can undo it
  if (!isHandled && page.activeElement?.matches('input, textarea')) page.execCommand('insertText', false, key)
}

/** Returns the function to call for each key that is pressed while `busy`. */
export const useTypeAhead = (busy: boolean) => {
  const typed = useRef({ page: document, text: '' })
  useEffect(() => {
    if (!busy) return
    typed.current = { page: document, text: '' }
    return () => {
      const { page, text } = typed.current
      // Enter at the end would send or confirm something, which is left to the person. The timeout lets whoever opened the
      // dialog move the focus first.
      setTimeout(() => {
        for (const key of text.replace(/\n+$/, '')) type(page, key)
      })
    }
  }, [busy])
  return ({ key, ctrlKey, metaKey, altKey, currentTarget }: Pressed) => {
    if (ctrlKey || metaKey || altKey) return
    const { text } = typed.current
    const after = { Backspace: text.slice(0, -1), Enter: `${text}\n` }[key] ?? (key.length === 1 ? text + key : text)
    typed.current = { page: currentTarget.ownerDocument, text: after }
  }
}
