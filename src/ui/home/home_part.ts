/**
 * A part of the home screen's state. Other parts read its fields, and call its methods to change them. `HomeScreenState` starts
 * and ends it.
 */
import { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from './home_screen_state'

export abstract class HomePart extends ViewState {
  constructor(protected readonly home: HomeScreenState) {
    super()
  }
}
