/**
 * Whether the person is typing at the moment. Dialogs and views that open by themselves wait until they aren't, so that they
 * don't take the keyboard away.
 */
import { observable } from 'mobx'
import { isInField } from '../platform/text_fields'

/** If no key is pressed for this long, the person has stopped typing. */
const pauseMs = 3000

class Writing {
  @observable accessor isNow = false
  #pause: ReturnType<typeof setTimeout> | undefined

  constructor() {
    const follow = (event: KeyboardEvent) => {
      if (!isInField(event)) return
      this.isNow = true
      clearTimeout(this.#pause)
      this.#pause = setTimeout(() => {
        this.isNow = false
      }, pauseMs)
    }
    // capture: some fields stop the event
    window.addEventListener('keydown', follow, { capture: true })
  }
}

export const writing = new Writing()
