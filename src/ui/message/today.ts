/** The present day, for times such as "today at 14:05" in a window that stays open over midnight. */
import { observable } from 'mobx'

class Today {
  /** A day before noon is always yesterday, also when the clocks changed in between. */
  @observable accessor noon = this.#noon()

  constructor() {
    setInterval(() => {
      this.noon = this.#noon()
    }, 30_000)
  }

  #noon() {
    return new Date().setHours(12, 0, 0, 0)
  }
}

export const today = new Today()
