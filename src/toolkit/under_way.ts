/** Whether something that a person has asked for is still being done, without a dialog that could show it. */
import { observable } from 'mobx'

class UnderWay {
  @observable private accessor count = 0

  get isAnything() {
    return this.count > 0
  }

  async during<T>(work: () => Promise<T>) {
    this.count++
    try {
      return await work()
    } finally {
      this.count--
    }
  }
}

export const underWay = new UnderWay()
