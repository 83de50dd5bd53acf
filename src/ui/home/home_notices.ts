/** Tells the person about new messages, members and reminders, as their settings and the window's state want it. */
import type { NewMessageView } from '../../core_bridge/core'
import type { HomeScreenState } from './home_screen_state'

export class HomeNotices {
  constructor(readonly home: HomeScreenState) {}

  onNewMessages(_messages: readonly NewMessageView[]) {}

  tellReminders() {}
}
