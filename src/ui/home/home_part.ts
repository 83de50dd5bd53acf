/** One concern of the home screen: a class in a file of its own, the only writer of its fields. The root starts and ends it. */
import { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from './home_screen_state'

export abstract class HomePart extends ViewState {
  constructor(protected readonly home: HomeScreenState) {
    super()
  }
}
