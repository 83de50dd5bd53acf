/** What fills the middle of the home screen: the first that applies. */
import { chatView } from '../chat/chat_pane'
import { tableView } from '../games/table_centre'
import type { CentreView } from './centre_view'

export const centreViews: readonly CentreView[] = [tableView, chatView]
