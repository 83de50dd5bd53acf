/** Opens the inbox, and then the message that the person chooses there. */
import type { HomeScreenState } from '../home/home_screen_state'
import { goToMessage } from './go_to_message'

export const openInbox = async (home: HomeScreenState) => {
  const { showInbox } = await import('../messages/inbox_dialog')
  const item = await showInbox()
  if (item) await goToMessage(home, item)
}
