/** Keys that work in the whole window. */
import { typesCharacter } from '../messages/message_list_state'
import type { HomeScreenState } from './home_screen_state'

/**
 * Whether a button has the focus, as after a click. Letters mean nothing to it, so they can go to the composer. Doesn't apply
 * to the thread panel, which has a text field of its own.
 */
const isIdleButton = (target: EventTarget | null) =>
  target instanceof HTMLButtonElement && target.matches('[data-key="home"] :not([data-key="thread-panel"] *)')

const isOutsideFields = ({ target }: KeyboardEvent) => target === document.body || isIdleButton(target)

/** The element with the focus comes first: dialogs, menus and the composer handle Escape themselves. */
export const handleWindowKeys = (home: HomeScreenState) =>
  home.listen(window, 'keydown', (event) => {
    if (event.defaultPrevented) return
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'k') {
      event.preventDefault()
      home.switcher.open()
    } else if (event.key === 'Escape' && home.voiceNotes.recorder.isOn) {
      home.voiceNotes.recorder.cancel()
    } else if (event.key === 'Escape' && home.place.thread !== undefined) {
      home.place.closeThread()
    } else if (
      home.place.isOpening &&
      isOutsideFields(event) &&
      (typesCharacter(event) || [' ', 'Enter'].includes(event.key))
    ) {
      // otherwise Enter or the space bar would press the focused button once more
      event.preventDefault()
      if (event.key !== 'Enter') home.place.typeAhead(event.key)
    } else if (typesCharacter(event) && isOutsideFields(event)) {
      // the element that had the focus may be gone, such as a button that is only shown while the pointer is over its row
      home.composer.focus()
    }
  })
