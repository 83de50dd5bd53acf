/** The keys that work anywhere in the window. */
import { isWriting } from '../messages/message_list_state'
import type { HomeScreenState } from './home_screen_state'

/** A press of the mouse leaves the focus on a button, to which letters mean nothing. What is written in a thread stays there. */
const isIdleButton = (target: EventTarget | null) =>
  target instanceof HTMLButtonElement && target.matches('[data-key="home"] :not([data-key="thread-panel"] *)')

const hasNoField = ({ target }: KeyboardEvent) => target === document.body || isIdleButton(target)

/** Whatever has the focus comes first: a dialog, a menu or the composer keeps its own Escape. */
export const followKeys = (home: HomeScreenState) =>
  home.listen(window, 'keydown', (event) => {
    if (event.defaultPrevented) return
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'k') {
      event.preventDefault()
      home.switcher.open()
    } else if (event.key === 'Escape' && home.voiceNotes.recorder.isOn) {
      home.voiceNotes.recorder.cancel()
    } else if (event.key === 'Escape' && home.place.thread !== undefined) {
      home.place.closeThread()
    } else if (home.place.isLeaving && hasNoField(event) && (isWriting(event) || [' ', 'Enter'].includes(event.key))) {
      // the button that led there isn't pressed again
      event.preventDefault()
      if (event.key !== 'Enter') home.place.typeAhead(event.key)
    } else if (isWriting(event) && hasNoField(event)) {
      // what had the focus may have gone, as the button over a row does when the pointer leaves it
      home.composer.focus()
    }
  })
