/** The size of the window, and the conditions by which all views adapt to it. */
import { action, autorun, computed, observable } from 'mobx'

class Layout {
  @observable accessor width = window.innerWidth
  @observable accessor height = window.innerHeight

  constructor() {
    window.addEventListener(
      'resize',
      action(() => {
        this.width = window.innerWidth
        this.height = window.innerHeight
      }),
    )
  }

  /** In narrow windows, panels become drawers. */
  @computed get isNarrow() {
    return this.width < 720 || (this.height < 500 && this.width < 1100)
  }

  /** A phone that lies on its side has hardly any height. */
  @computed get isOnSide() {
    return this.isNarrow && this.width > this.height
  }

  /** In compact windows, dialogs become full pages. */
  @computed get isCompact() {
    return this.width < 600 || this.height < 500
  }
}

export const layout = new Layout()

// for styles: `:global([data-narrow]) .row`
autorun(() => document.documentElement.toggleAttribute('data-narrow', layout.isNarrow))
