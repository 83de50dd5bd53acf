/** Whether the window is in use (`resumed`), only visible (`inactive`) or hidden (`paused`). */
import { observable } from 'mobx'

export type LifeState = 'resumed' | 'inactive' | 'paused'

const read = (): LifeState => {
  if (document.visibilityState === 'hidden') return 'paused'
  return document.hasFocus() ? 'resumed' : 'inactive'
}

class LifeCycle {
  @observable accessor state = read()

  constructor() {
    const follow = () => {
      this.state = read()
    }
    document.addEventListener('visibilitychange', follow)
    window.addEventListener('focus', follow)
    window.addEventListener('blur', follow)
  }
}

export const lifeCycle = new LifeCycle()
