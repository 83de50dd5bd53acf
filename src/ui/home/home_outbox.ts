/** Messages on their way: shown under the newest line until they arrive as lines. */
import type { LineView } from '../../core_bridge/core'
import { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from './home_screen_state'

export class HomeOutbox extends ViewState {
  constructor(readonly home: HomeScreenState) {
    super()
  }

  /** Reads what the core still has to send. */
  async refresh() {}

  /** The open channel's lines were read: what is among them is no longer on its way. */
  arrived(_lines: readonly LineView[]) {}
}
