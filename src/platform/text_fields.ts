/** What the person writes: a key that goes into a text does nothing else. */

const fields = 'textarea, input:not([type=checkbox], [type=radio], [type=range])'

/** Keys that write, or move about in what is written. */
const textKeys = /^(.|Shift|AltGraph|Enter|Tab|Backspace|Delete|Arrow.+|Home|End|Page.+|Dead|Process)$/u

/** Whatever window it is in. */
export const isInField = ({ view }: UIEvent) => view?.document.activeElement?.matches(fields) === true

export const isForText = (event: KeyboardEvent) => {
  const { key, ctrlKey, altKey, metaKey } = event
  // some keyboards write with it what others have keys for
  const isCommand = (ctrlKey || altKey || metaKey) && !event.getModifierState('AltGraph')
  return !isCommand && textKeys.test(key) && isInField(event)
}
