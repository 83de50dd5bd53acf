/** Searches the GIF service while the person types. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'

/** How long the text has to stay unchanged before the search starts. */
const searchAfterMs = 400

export class GifPickerState extends ViewState {
  @observable accessor query = ''
  /** Stickers are searched, not GIFs. */
  @observable accessor stickers = false
  readonly results = new Fetched(async () => {
    const page = await core.gifSearch({ stickers: this.stickers, query: this.query.trim(), page: 1 })
    return page.items
  })
  #cancelSearch: (() => void) | undefined

  override start() {
    this.search()
  }

  type(query: string) {
    this.query = query
    this.#cancelSearch?.()
    this.#cancelSearch = this.after(searchAfterMs, () => this.search())
  }

  choose(stickers: boolean) {
    this.stickers = stickers
    this.search()
  }

  search() {
    this.#cancelSearch?.()
    this.results.load()
  }
}
