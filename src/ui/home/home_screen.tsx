/** The main screen: communities, channels, the chat and its members, side by side or behind drawers. */
import { observer } from 'mobx-react-lite'
import { useViewState } from '../../toolkit/view_state'
import { ChatPane } from './chat_pane'
import style from './home_screen.module.css'
import { type HomeScreenProps, HomeScreenState } from './home_screen_state'

export const HomeScreen = observer((props: HomeScreenProps) => {
  const home = useViewState(() => new HomeScreenState(props))
  return (
    <div className={style.screen} data-key="home">
      <ChatPane home={home} />
    </div>
  )
})
