/** A view that can fill the middle of the home screen. It is defined by its feature, which also says when it is shown. */
import type { ComponentType } from 'react'
import type { HomeScreenState } from './home_screen_state'

export interface CentreView {
  readonly applies: (home: HomeScreenState) => boolean
  readonly View: ComponentType<{ readonly home: HomeScreenState }>
  /** Closes the view, because the person opens something else. Only the chat has none. */
  readonly close?: (home: HomeScreenState) => void
  /** The open channel's messages are visible in it. */
  readonly showsChat?: boolean
  /** It isn't about the open channel: neither a thread nor the list of members is shown beside it. */
  readonly hidesThreadAndMembers?: boolean
  /** A stream that the person watches is shown above it. */
  readonly showsWatchedStream?: boolean
}
