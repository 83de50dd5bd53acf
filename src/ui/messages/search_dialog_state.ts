/** Searches with every change of the text. */
import { computed, observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { Fetched } from '../../toolkit/fetched'
import { ViewState } from '../../toolkit/view_state'

export class SearchDialogState extends ViewState {
  @observable accessor text = ''
  readonly hits = new Fetched(async () => {
    const { communityId, query } = this
    // A blank query gives an empty list without asking the core.
    return query === '' ? [] : core.searchMessages({ communityId, query })
  })

  constructor(private readonly communityId: string) {
    super()
  }

  override start() {
    // Watches the trimmed query instead of the text, so going from "tea" to "tea " doesn't search
    // again. The immediate first run loads the empty list.
    this.react(
      () => this.query,
      () => this.hits.load(),
      { fireImmediately: true },
    )
  }

  @computed get query() {
    return this.text.trim()
  }
}
