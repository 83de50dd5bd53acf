/** Fields of a dialog's state that stay over restarts, until somebody sends them or closes the dialog. */
import { observable } from 'mobx'
import { recall, remember, valuesIn } from '../core_bridge/memory'
import { storeSoon } from './store_soon'
import { ViewState } from './view_state'

export class StoredFields<S extends object> extends ViewState {
  /** What stood there at first, or was saved last. */
  @observable private accessor saved: string
  readonly #key: string
  #storeNow = () => {}

  constructor(
    private readonly state: S,
    /** Says what is written there, and where. */
    key: string,
    private readonly names: readonly (keyof S)[],
    private readonly isOpen: () => boolean,
  ) {
    super()
    this.#key = `typed:${key}`
    this.saved = this.#present
  }

  override async start() {
    const values = valuesIn(await recall(this.#key))
    if (this.ended) return
    // whoever was faster has begun anew
    if (!this.isChanged)
      for (const name of this.names) if (name in values) this.state[name] = values[String(name)] as never
    this.#storeNow = storeSoon(
      this,
      () => (this.isOpen() && this.isChanged ? this.#present : ''),
      (value) => remember(this.#key, value),
    )
  }

  override dispose() {
    this.#storeNow()
    super.dispose()
  }

  get isChanged() {
    return this.#present !== this.saved
  }

  keep() {
    this.saved = this.#present
  }

  get #present() {
    return JSON.stringify(Object.fromEntries(this.names.map((name) => [name, this.state[name]])))
  }
}
