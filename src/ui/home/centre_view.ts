/** A view that can fill the middle of the home screen. It lives with its feature, which says when it is wanted. */
import type { ComponentType } from 'react'
import type { HomeScreenState } from './home_screen_state'

export interface CentreView {
  readonly applies: (home: HomeScreenState) => boolean
  readonly View: ComponentType<{ readonly home: HomeScreenState }>
  /** The person goes somewhere: it no longer applies. Only the chat needs none. */
  readonly giveWay?: (home: HomeScreenState) => void
  /** The open channel's messages can be read in it. */
  readonly showsChat?: boolean
  /** It isn't about the open channel: neither a thread nor the members stand beside it. */
  readonly alone?: boolean
  /** A stream that somebody watches stands above it. */
  readonly leavesRoom?: boolean
}
