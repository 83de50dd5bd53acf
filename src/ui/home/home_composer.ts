/** What the person is writing: each channel has its own text, reply target and mentions. */
import { computed, observable, observableRef } from 'mobx'
import type { LineView } from '../../core_bridge/core'
import { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from './home_screen_state'

/** Everything unsent of one channel. A switch of channels shows another draft at once and overwrites none. */
export class Draft {
  @observable accessor text = ''
  @observableRef accessor replyTo: LineView | undefined = undefined
  /** Who the shown names in the text are. */
  readonly mentionIds = new Map<string, string>()
}

export class HomeComposer extends ViewState {
  readonly #drafts = new Map<string, Draft>()

  constructor(private readonly home: HomeScreenState) {
    super()
  }

  /** The draft of the open channel. */
  @computed get draft() {
    const key = this.home.place.key ?? ''
    const draft = this.#drafts.get(key) ?? new Draft()
    this.#drafts.set(key, draft)
    return draft
  }
}
