/** The views that can fill the middle of the home screen. The first one that applies is shown. */
import { chatView } from '../chat/chat_pane'
import { builderView, tableView } from '../games/table_centre'
import { friendsView } from '../people/friends_page'
import { callView } from '../streams/call_view'
import type { CentreView } from './centre_view'

export const centreViews: readonly CentreView[] = [builderView, tableView, callView, friendsView, chatView]
