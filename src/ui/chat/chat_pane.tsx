/** The open channel: its header, its notices, and its messages or posts. */
import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { layout } from '../../toolkit/layout'
import type { ChannelContext } from '../channels/channel_context'
import { ChannelHeader } from '../channels/channel_header'
import { ChannelsToggle } from '../channels/panel_toggles'
import { Composer } from '../composer/composer'
import { FileDrop } from '../composer/file_drop'
import { Forum } from '../forums/forum'
import type { CentreView } from '../home/centre_view'
import type { HomeScreenState } from '../home/home_screen_state'
import { TypingLine } from '../messages/typing_line'
import { ChannelNotices } from './channel_notices'
import { ChatMessages } from './chat_messages'
import style from './chat_pane.module.css'
import { ChatStart } from './chat_start'
import { NewestButton } from './newest_button'

/** Messages, and the composer. */
const Conversation = observer((context: ChannelContext) => {
  const { place, typing } = context.home
  const typers = <TypingLine names={typing.names} />
  return (
    <>
      <ChatMessages key={place.key} {...context} />
      <div className={style.writing}>
        <NewestButton home={context.home} />
        {layout.isNarrow && typers}
        <Composer {...context} />
        {!layout.isNarrow && typers}
      </div>
    </>
  )
})

/** What is shown for each kind of channel. */
const contents: Readonly<Record<string, ComponentType<ChannelContext>>> = {
  text: Conversation,
  announcement: Conversation,
  forum: Forum,
}

export const ChatPane = observer(({ home }: { readonly home: HomeScreenState }) => {
  const { currentCommunity: community, currentChannel: channel } = home.place
  if (!community || !channel) {
    return (
      <main className={style.pane}>
        {home.panels.channelsToggleShown && (
          <div className={style.toggle}>
            <ChannelsToggle home={home} />
          </div>
        )}
        <ChatStart home={home} />
      </main>
    )
  }
  const context = { home, community, channel }
  // voice channels have a text chat, whatever their kind
  const Content = (!channel.isVoice && contents[channel.kind]) || Conversation
  return (
    <FileDrop home={home} className={style.pane} takesFiles={Content === Conversation}>
      <ChannelHeader {...context} />
      <ChannelNotices {...context} />
      <Content {...context} />
    </FileDrop>
  )
})

/** Applies always, but comes last: it is shown if nothing else fills the middle of the home screen. */
export const chatView: CentreView = { applies: () => true, View: ChatPane, showsChat: true, showsWatchedStream: true }
