/** The present day, for times such as "today at 14:05" in a window that stays open over midnight. */
import { observable } from 'mobx'

class Today {
  /** The first moment of the day. Views that read it are redrawn once a day. */
  @observable accessor start = this.#start()

  constructor() {
    setInterval(() => {
      this.start = this.#start()
    }, 30_000)
  }

  #start() {
    return new Date().setHours(0, 0, 0, 0)
  }
}

export const today = new Today()
