/** A thread: a message with its replies, and a field to write another one. Shown beside the chat, or instead of it. */
import CloseIcon from '@mui/icons-material/CloseRounded'
import ThreadIcon from '@mui/icons-material/ForumOutlined'
import { observer } from 'mobx-react-lite'
import { useL } from '../../l10n/use_l'
import { useViewState } from '../../toolkit/view_state'
import { GifButton, PictureButton } from '../composer/attach_menu'
import { AttachmentPreview } from '../composer/attachment_preview'
import { ComposerField } from '../composer/composer_field'
import type { HomeScreenState } from '../home/home_screen_state'
import type { ChannelIds } from '../messages/message_ids'
import { MessageList } from '../messages/message_list'
import { IconAction } from '../parts/icon_action'
import style from './thread_panel.module.css'
import { ThreadPanelState } from './thread_panel_state'

interface ThreadPanelProps {
  readonly home: HomeScreenState
  readonly channel: ChannelIds
  /** The id of the message that the thread belongs to. */
  readonly threadId: string
}

/**
 * Draws what `ThreadPanelState` holds. The list gets `state.rows`, which includes replies still
 * being sent, while the header counts only `shown`. The list isn't rendered until `shown` has a
 * line, so `state.list` may be undefined and is called with `?.`.
 */
const Thread = observer(({ home, channel: ids, threadId }: ThreadPanelProps) => {
  const state = useViewState(() => new ThreadPanelState(home, ids, threadId))
  const l = useL()
  // The first message is no reply, so the header leaves it out: 3 shown lines are 2 replies with
  // it, and 3 if it is missing.
  const { shown, reply, context, hasFirstMessage } = state
  // undefined for a moment when the channel is gone, before this panel closes
  const channel = home.place.currentChannel
  // Without a channel the answer is yes, so the field isn't disabled for that short moment.
  const canSend = channel?.canSend ?? true
  // Both permissions are needed: `canAttach` without `canSend` still disables the picture and GIF
  // buttons.
  const canAttach = canSend && (channel?.canAttach ?? true)
  const { attachments } = reply
  const { picture, gif } = attachments.attached
  // The preview calls this for a picture and for a GIF. Its remove button disappears with it, so
  // the focus is moved to the field instead of being lost.
  const removePicture = () => {
    attachments.removePicture()
    reply.field?.focus()
  }
  return (
    <aside
      data-key="thread-panel"
      aria-label={l.threadTitle}
      className={home.panels.threadReplacesChat ? style.alone : style.beside}
    >
      <header className={style.header}>
        <ThreadIcon fontSize="small" sx={{ color: 'var(--accent)' }} />
        <h2 className={style.title}>{l.threadTitle}</h2>
        <span className={style.count}>{l.threadReplies(shown.length - (hasFirstMessage ? 1 : 0))}</span>
        <IconAction data-key="thread-close" label={l.threadClose} onClick={() => home.place.closeThread()}>
          <CloseIcon />
        </IconAction>
      </header>
      {shown.length > 0 && (
        <MessageList
          ref={(list) => {
            // React passes null when the list unmounts, and the state then must not keep the old
            // list.
            state.list = list ?? undefined
            // `sight` also needs to hear of the null. The state marks the thread as read when
            // `sight.thread` names it, so this call is what connects the list on screen to that.
            home.sight.onReplyListChange(list)
          }}
          rows={state.rows}
          context={context}
          label={l.threadTitle}
          startsThread={hasFirstMessage}
          highlight={state.highlight}
          beginning={hasFirstMessage ? undefined : l.pinsMessageMissing}
          onLeave={() => reply.field?.focus()}
        />
      )}
      <div className={style.writing}>
        {(picture || gif) && <AttachmentPreview picture={picture?.bytes} gif={gif} onRemove={removePicture} />}
        <ComposerField
          draft={reply}
          dataKey="thread-reply"
          hint={canSend ? l.messageReplyInThread : l.chatCantSendIn(channel?.name ?? '')}
          sendLabel={l.threadSendReply}
          disabled={!canSend}
          onSend={() => state.send()}
          onUp={() => state.list?.focus()}
          onFiles={(files) => state.attach(files)}
          before={<PictureButton draft={reply} disabled={!canAttach} />}
          after={<GifButton draft={reply} disabled={!canAttach} />}
        />
      </div>
    </aside>
  )
})

/** The `key` makes a new panel for each thread, so that no state of the last one stays. */
export const ThreadPanel = observer(({ home }: { readonly home: HomeScreenState }) => {
  // Both are read here, inside the observer, so opening, changing or closing a thread renders
  // again. `thread` is compared with undefined because that alone means that no thread is open.
  const { channel, thread } = home.place
  return channel && thread !== undefined && <Thread key={thread} home={home} channel={channel} threadId={thread} />
})
