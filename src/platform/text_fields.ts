/** Tells whether a key press is meant for a text field: such a key must not trigger a shortcut. */

const fields = 'textarea, input:not([type=checkbox], [type=radio], [type=range])'

/** Keys that write text, or move the cursor in it. */
const textKeys = /^(.|Shift|AltGraph|Enter|Tab|Backspace|Delete|Arrow.+|Home|End|Page.+|Dead|Process)$/u

/** Whether a text field has the focus in the window of the event. */
export const isInField = ({ view }: UIEvent) => view?.document.activeElement?.matches(fields) === true

export const isForText = (event: KeyboardEvent) => {
  const { key, ctrlKey, altKey, metaKey } = event
  // on some keyboards AltGr, which counts as Ctrl and Alt, is needed to type ordinary characters
  const isCommand = (ctrlKey || altKey || metaKey) && !event.getModifierState('AltGraph')
  return !isCommand && textKeys.test(key) && isInField(event)
}
