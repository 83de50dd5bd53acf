/** Whether the person is writing at this moment. What comes by itself waits for them, and never takes their keys. */
import { observable } from 'mobx'

/** Nobody thinks much longer in mid-sentence. */
const pauseMs = 3000

const takesText = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.matches('textarea, input:not([type=checkbox], [type=radio], [type=range])'))

class Writing {
  @observable accessor isNow = false
  #over: ReturnType<typeof setTimeout> | undefined

  constructor() {
    const follow = ({ target }: KeyboardEvent) => {
      if (!takesText(target)) return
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
