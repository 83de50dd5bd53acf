/** The main screen: communities, channels, the chat and its members, side by side or behind drawers. */
import Drawer from '@mui/material/Drawer'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { layout } from '../../toolkit/layout'
import { motionOf } from '../../toolkit/motion'
import { useViewState } from '../../toolkit/view_state'
import { ChannelPanel } from '../channel/channel_panel'
import { ChatPane } from '../chat/chat_pane'
import { ThreadPanel } from '../chat/thread_panel'
import { CommunityRail } from '../community/community_rail'
import { MemberPanel } from '../people/member_panel'
import style from './home_screen.module.css'
import { type HomeScreenProps, HomeScreenState } from './home_screen_state'
import { UpdateStrip } from './home_update'

/** The chat keeps its place in this tree, so that a change of the window's size neither moves nor empties it. */
export const HomeScreen = observer((props: HomeScreenProps) => {
  const home = useViewState(() => new HomeScreenState(props))
  const { isNarrow } = layout
  return (
    <div className={style.screen} data-key="home">
      {home.updates.available && <UpdateStrip update={home.updates.available} />}
      <div className={style.columns}>
        {!isNarrow && <CommunityRail home={home} />}
        {!isNarrow && !home.channelsFolded && <ChannelPanel home={home} />}
        {home.threadReplacesChat ? <ThreadPanel home={home} /> : <ChatPane home={home} />}
        {home.threadShown && !home.threadReplacesChat && <ThreadPanel home={home} />}
        {home.membersShown && <MemberPanel home={home} />}
      </div>
      <PanelDrawers home={home} />
    </div>
  )
})

const PanelDrawers = observer(({ home }: { readonly home: HomeScreenState }) => {
  const close = () => home.closeDrawers()
  const l = useL()
  const transitionDuration = motionOf('sheet')
  return (
    <>
      <Drawer
        anchor="left"
        open={layout.isNarrow && home.channelDrawerOpen}
        onClose={close}
        transitionDuration={transitionDuration}
        slotProps={{ paper: { 'aria-label': l.channelListTitle, className: style.channelDrawer } }}
      >
        <CommunityRail home={home} />
        <ChannelPanel home={home} />
      </Drawer>
      <Drawer
        anchor="right"
        open={home.memberDrawerOpen && !home.membersShown && home.place.currentCommunity !== undefined}
        onClose={close}
        transitionDuration={transitionDuration}
        slotProps={{ paper: { 'aria-label': l.membersTitle, className: style.memberDrawer } }}
      >
        <MemberPanel home={home} />
      </Drawer>
    </>
  )
})
