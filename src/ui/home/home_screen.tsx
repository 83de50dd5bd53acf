/** The main screen: communities, channels, the open view and its members, side by side or in drawers. */
import Drawer from '@mui/material/Drawer'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { useL } from '../../l10n/use_l'
import { showOnPages } from '../../toolkit/launchers'
import { layout } from '../../toolkit/layout'
import { motionOf } from '../../toolkit/motion'
import { useSize } from '../../toolkit/use_size'
import { useViewState } from '../../toolkit/view_state'
import { HistoryBanner } from '../account/history_banner'
import { NewDeviceStrip } from '../account/new_device_strip'
import { HomeOffer } from '../account/own_home'
import { IncomingCallCard } from '../calls/incoming_call_card'
import { ChannelPanel } from '../channels/channel_panel'
import { ThreadPanel } from '../chat/thread_panel'
import { CommunityRail } from '../communities/community_rail'
import { JoinSurgeBanner } from '../communities/join_surge_banner'
import { LazyView } from '../parts/lazy_view'
import { MemberPanel } from '../people/member_panel'
import { StreamStage } from '../streams/stream_stage'
import { VoiceBar, VoiceLine, VoiceStrip } from '../voice/voice_bar'
import { VoiceNotice } from '../voice/voice_notice'
import { RecordingLine, RecordingStrip } from '../voice_notes/voice_composer'
import { centreViews } from './home_centre'
import style from './home_screen.module.css'
import { type HomeScreenProps, HomeScreenState } from './home_screen_state'
import { UpdateStrip } from './home_update'
import { UserBar } from './user_bar'

interface HomeProps {
  readonly home: HomeScreenState
}

/**
 * The centre and the thread stay at the same position in the tree, so that they keep their state when the size of the window
 * changes. A thread that replaces the chat lies above it: when it is closed, the chat is still scrolled to where it was.
 */
export const HomeScreen = observer((props: HomeScreenProps) => {
  const home = useViewState(() => new HomeScreenState(props))
  const { isNarrow } = layout
  const { panels } = home
  const [columns, size] = useSize()
  useEffect(() => showOnPages(<PageHead home={home} />), [home])
  // notices and banners appear at the headers, which are lower while strips are above them
  useEffect(() => {
    const { style } = document.documentElement
    style.setProperty('--strips-height', `${size ? layout.height - size.height : 0}px`)
    return () => void style.removeProperty('--strips-height')
  }, [size])
  return (
    <div className={style.screen} data-key="home">
      <Strips home={home} />
      <div ref={columns} className={style.columns}>
        {!isNarrow && <CommunityRail home={home} />}
        {panels.channelsShown && <SidePanel home={home} />}
        <div className={style.middle}>
          <div className={style.centre} inert={panels.threadReplacesChat}>
            {panels.streamShown && <StreamStage home={home} isAlone={panels.streamIsAlone} />}
            {!panels.streamIsAlone && <Centre home={home} />}
          </div>
          {panels.threadShown && <ThreadPanel home={home} />}
        </div>
        {panels.membersShown && <MemberPanel home={home} />}
      </div>
      <PanelDrawers home={home} />
      <IncomingCallCard home={home} />
    </div>
  )
})

/** Strips above everything else. Each draws nothing while it has nothing to report. */
const Strips = ({ home }: HomeProps) => (
  <>
    <UpdateStrip home={home} />
    <HistoryBanner onReceived={() => home.data.reload()} />
    <NewDeviceStrip home={home} />
    <HomeOffer home={home} />
    <JoinSurgeBanner home={home} />
    <VoiceNotice home={home} />
    <VoiceStrip home={home} />
    <RecordingStrip home={home} />
  </>
)

/** Shown on top of pages that cover the home screen, such as the settings. */
const PageHead = ({ home }: HomeProps) => (
  <>
    <VoiceLine home={home} />
    <RecordingLine home={home} />
  </>
)

const Centre = observer(({ home }: HomeProps) => {
  const { centre } = home.panels
  return (
    <div className={style.view}>
      {centre && (
        // a `key` for each view: after one that couldn't be loaded, the next one is still shown
        <LazyView key={centreViews.indexOf(centre)}>
          <centre.View home={home} />
        </LazyView>
      )}
    </div>
  )
})

/** The channels. Below them are the voice connection and the person's own name, which are always visible. */
const SidePanel = ({ home }: HomeProps) => (
  <ChannelPanel home={home}>
    <VoiceBar home={home} />
    <UserBar home={home} />
  </ChannelPanel>
)

const PanelDrawers = observer(({ home }: HomeProps) => {
  const { panels } = home
  const close = () => panels.closeDrawers()
  const l = useL()
  const transitionDuration = motionOf('sheet')
  return (
    <>
      <Drawer
        anchor="left"
        open={panels.channelDrawerShown}
        onClose={close}
        transitionDuration={transitionDuration}
        slotProps={{ paper: { 'aria-label': l.channelListTitle, className: style.channelDrawer } }}
      >
        <CommunityRail home={home} />
        <SidePanel home={home} />
      </Drawer>
      <Drawer
        anchor="right"
        open={panels.memberDrawerShown}
        onClose={close}
        transitionDuration={transitionDuration}
        slotProps={{ paper: { 'aria-label': l.membersTitle, className: style.memberDrawer } }}
      >
        <MemberPanel home={home} />
      </Drawer>
    </>
  )
})
