/** Stores fields of a dialog's state, so that they survive a restart until the dialog is sent or closed. */
import { observable } from 'mobx'
import { recall, remember, valuesIn } from '../core_bridge/memory'
import { storeSoon } from './store_soon'
import { ViewState } from './view_state'

export class StoredFields<S extends object> extends ViewState {
  /** The fields' values when the dialog opened, or when it last saved them. */
  @observable private accessor saved: string
  readonly #key: string
  #storeNow = () => {}

  constructor(
    private readonly state: S,
    /** Names what is written and where, so that the texts appear only there. */
    key: string,
    private readonly names: readonly (keyof S)[],
    private readonly isClosed: () => boolean,
  ) {
    super()
    this.#key = `typed:${key}`
    this.saved = this.#current
  }

  override async start() {
    const values = valuesIn(await recall(this.#key))
    if (this.ended) return
    // not if the person has typed something before the stored values were loaded
    if (!this.isChanged)
      for (const name of this.names) if (name in values) this.state[name] = values[String(name)] as never
    this.#storeNow = storeSoon(
      this,
      // an empty text replaces what was stored
      () => (this.isChanged && !this.isClosed() ? this.#current : ''),
      (value) => remember(this.#key, value),
    )
  }

  override dispose() {
    this.#storeNow()
    super.dispose()
  }

  get isChanged() {
    return this.#current !== this.saved
  }

  /** Called when the dialog has saved the fields, but stays open. */
  markSaved() {
    this.saved = this.#current
  }

  get #current() {
    return JSON.stringify(Object.fromEntries(this.names.map((name) => [name, this.state[name]])))
  }
}
