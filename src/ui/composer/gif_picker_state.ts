/** Searches the GIF service while the person types; only the answer to the latest search counts. */
import { observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { ViewState } from '../../toolkit/view_state'

/** A pause in the typing after which it is searched. */
const searchAfter = 400

export class GifPickerState extends ViewState {
  @observable accessor query = ''
  @observable accessor stickers = false
  @observableRef accessor results: readonly core.GifItemView[] = []
  @observable accessor loading = true
  @observable accessor error: string | undefined = undefined
  #searches = 0
  #waiting: (() => void) | undefined

  override start() {
    this.load()
  }

  type(query: string) {
    this.query = query
    this.#waiting?.()
    this.#waiting = this.after(searchAfter, () => this.load())
  }

  choose(stickers: boolean) {
    this.stickers = stickers
    this.load()
  }

  async load() {
    this.#waiting?.()
    const search = ++this.#searches
    runInAction(() => {
      this.loading = true
      this.error = undefined
    })
    const { results, error } = await this.#search()
    if (this.ended || search !== this.#searches) return
    runInAction(() => {
      this.loading = false
      this.results = results
      this.error = error
    })
  }

  async #search() {
    try {
      const page = await core.gifSearch({ stickers: this.stickers, query: this.query.trim(), page: 1 })
      return { results: page.items, error: undefined }
    } catch (error) {
      return { results: [], error: errorText(error) }
    }
  }
}
