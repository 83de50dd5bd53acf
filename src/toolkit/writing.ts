/** Whether the person is writing at this moment. What comes by itself waits for them, and never takes their keys. */
import { observable } from 'mobx'
import { isInField } from '../platform/text_fields'

/** Nobody thinks much longer in mid-sentence. */
const pauseMs = 3000

class Writing {
  @observable accessor isNow = false
  #over: ReturnType<typeof setTimeout> | undefined

  constructor() {
    const follow = (event: KeyboardEvent) => {
      if (!isInField(event)) return
      this.isNow = true
      clearTimeout(this.#over)
      this.#over = setTimeout(() => {
        this.isNow = false
      }, pauseMs)
    }
    // before any field takes the key for itself
    window.addEventListener('keydown', follow, { capture: true })
  }
}

export const writing = new Writing()
