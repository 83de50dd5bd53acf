/** A text being written that no restart takes away: it is stored while it is typed. */
import { recall, remember } from '../../core_bridge/memory'
import type { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import { ComposerText, type Written } from './composer_text'
import type { Typed } from './suggestions'

/** So much of the writing is lost at most when the program ends. */
const storeAfter = 400

export class StoredText extends ComposerText {
  #stored = ''
  #storing: (() => void) | undefined

  constructor(
    home: HomeScreenState,
    private readonly owner: ViewState,
    /** Names the text among the stored ones. */
    private readonly key: string,
  ) {
    super(home)
    this.#load()
  }

  get stored() {
    return this.#stored
  }

  override type(typed: Typed) {
    super.type(typed)
    this.#storing ??= this.owner.after(storeAfter, () => {
      this.#storing = undefined
      this.#store(this.text)
    })
  }

  /** The stored copy stays until the text is safe elsewhere. */
  override take(): Written {
    this.#storing?.()
    this.#storing = undefined
    return super.take()
  }

  /** A stored copy is needed no more; something newer may be stored by now. */
  forget(stored: string) {
    if (stored !== '' && this.#stored === stored) this.#store('')
  }

  /** What was typed before the stored text came stays. */
  async #load() {
    const text = await recall(this.key)
    this.#stored = text
    if (this.text === '') this.text = text
  }

  #store(text: string) {
    this.#stored = text
    remember(this.key, text)
  }
}
