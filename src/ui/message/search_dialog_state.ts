/** Searches with every change of the text; only the answer to the latest search counts. */
import { computed, observable, observableRef, runInAction } from 'mobx'
import * as core from '../../core_bridge/core'
import { errorText } from '../../l10n/errors'
import { ViewState } from '../../toolkit/view_state'

export class SearchDialogState extends ViewState {
  @observable accessor text = ''
  @observableRef accessor hits: readonly core.SearchHitView[] = []
  @observable accessor error: string | undefined = undefined
  /** What `hits` answers. */
  @observable accessor answered = ''
  #latest = ''

  constructor(private readonly communityId: string) {
    super()
  }

  @computed get foundNothing() {
    return this.answered !== '' && this.hits.length === 0
  }

  async type(text: string) {
    this.text = text
    this.error = undefined
    const query = text.trim()
    if (query === this.#latest) return
    this.#latest = query
    const isStale = () => this.ended || query !== this.#latest
    try {
      const hits = query === '' ? [] : await core.searchMessages({ communityId: this.communityId, query })
      if (isStale()) return
      runInAction(() => {
        this.hits = hits
        this.answered = query
      })
    } catch (error) {
      if (isStale()) return
      this.error = errorText(error)
      // the same words may be tried again
      this.#latest = this.answered
    }
  }
}
