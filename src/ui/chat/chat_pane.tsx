/** The open channel: its header, what there is to know about it, its messages and the composer. */
import { observer } from 'mobx-react-lite'
import { layout } from '../../toolkit/layout'
import { ChannelHeader } from '../channel/channel_header'
import { Composer } from '../composer/composer'
import { FileDrop } from '../composer/file_drop'
import { ChannelsToggle } from '../home/home_panel_buttons'
import type { HomeScreenState } from '../home/home_screen_state'
import { TypingLine } from '../message/typing_line'
import { ChannelNotices } from './chat_banner'
import { ChatMessages } from './chat_messages'
import style from './chat_pane.module.css'
import { ChatStart } from './chat_start'

export const ChatPane = observer(({ home }: { readonly home: HomeScreenState }) => {
  const { place, data } = home
  const { currentCommunity: community, currentChannel: channel } = place
  if (!community || !channel) {
    return (
      <main className={style.pane}>
        {home.channelsToggleShown && (
          <div className={style.toggle}>
            <ChannelsToggle home={home} />
          </div>
        )}
        <ChatStart home={home} />
      </main>
    )
  }
  const context = { home, community, channel }
  const typing = <TypingLine names={data.typers.map((userId) => data.nameOf(userId))} />
  return (
    <FileDrop home={home} className={style.pane}>
      <ChannelHeader {...context} />
      <ChannelNotices {...context} />
      <ChatMessages key={place.key} {...context} />
      <div className={style.writing}>
        {layout.isNarrow && typing}
        <Composer {...context} />
        {!layout.isNarrow && typing}
      </div>
    </FileDrop>
  )
})
