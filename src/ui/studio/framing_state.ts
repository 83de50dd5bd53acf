/** Which part of the source fills the picture. */
import { ViewState } from '../../toolkit/view_state'
import type { StudioState } from './studio_state'

export class FramingState extends ViewState {
  constructor(private readonly state: StudioState) {
    super()
  }

  get framing() {
    return this.state.status?.framing
  }
}
