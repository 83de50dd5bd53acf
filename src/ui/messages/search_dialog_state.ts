/** Searches with every change of the text. */
import { computed, observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'

interface Search {
  readonly communityId: string
  /** Where the person is. */
  readonly place: () => unknown
  readonly leave: () => void
}

export class SearchDialogState extends ViewState {
  @observable accessor text = ''
  readonly hits = new Fetched(async () => {
    const { query } = this
    const { communityId } = this.search
    return query === '' ? [] : core.searchMessages({ communityId, query })
  })

  constructor(private readonly search: Search) {
    super()
  }

  override start() {
    this.react(
      () => this.query,
      () => this.hits.load(),
      { fireImmediately: true },
    )
    // a person's card may lead elsewhere
    this.react(this.search.place, this.search.leave)
  }

  @computed get query() {
    return this.text.trim()
  }
}
