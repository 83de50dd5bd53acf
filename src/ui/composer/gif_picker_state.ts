/** Searches the GIF service while the person types. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'

/** How long the text has to stay unchanged before the search starts. */
const searchAfterMs = 400

export class GifPickerState extends ViewState {
  @observable accessor query = ''
  /** False while GIFs are searched. */
  @observable accessor findsStickers = false
  /** Only the first page of what the service finds. */
  readonly results = new Fetched(async () => {
    const page = await core.gifSearch({ stickers: this.findsStickers, query: this.query.trim(), page: 1 })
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

  switchTo(findsStickers: boolean) {
    this.findsStickers = findsStickers
    this.search()
  }

  search() {
    this.#cancelSearch?.()
    this.results.load()
  }
}
