/** The open channel: its header, what there is to know about it, its messages and the composer. */
import { observer } from 'mobx-react-lite'
import type { HomeScreenState } from './home_screen_state'

export const ChatPane = observer(({ home }: { home: HomeScreenState }) => (
  <main>{home.place.currentChannel?.name}</main>
))
