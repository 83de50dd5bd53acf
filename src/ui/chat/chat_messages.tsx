/**
 * The messages of the open channel, with those that are still being sent. Screen readers read each new message out once, with
 * its author.
 */
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { computed, observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import type { L } from '../../l10n/gen/l'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { showNotice } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { type ChannelContext, placeName } from '../channels/channel_context'
import type { HomeScreenState } from '../home/home_screen_state'
import { contentKind, kindText } from '../messages/content_kind'
import type { MessageContext } from '../messages/message_context'
import type { ChannelIds } from '../messages/message_ids'
import { MessageList } from '../messages/message_list'
import { type Row, withoutBlocked } from '../messages/message_rows'
import { plainTextOf } from '../messages/plain_text'
import { unblock } from '../people/block_member'
import { openProfile } from '../people/open_profile'
import style from './chat_pane.module.css'

class ChatMessagesState extends ViewState {
  /** The newest message that came while the channel was open. */
  @observableRef accessor arrived: core.LineView | undefined = undefined
  /** Whether there are older messages that can't be read here, and why. Undefined until all others are loaded. */
  @observable accessor earlier: core.Earlier | undefined = undefined

  constructor(
    private readonly home: HomeScreenState,
    private readonly channel: ChannelIds,
  ) {
    super()
  }

  override start() {
    const newest = () => ({ line: this.home.history.lines.at(-1), isLoaded: this.home.history.linesLoaded })
    let before = newest()
    this.react(newest, (now) => {
      const { line } = now
      // the first message of an empty channel is new too
      const isNew = line && before.isLoaded && line.sentAt > (before.line?.sentAt ?? 0)
      if (isNew && !line.mine && !this.home.data.blocked.has(line.authorId)) this.arrived = line
      before = now
    })
    this.react(
      () => this.home.history.linesLoaded && !this.home.history.hasOlder,
      (isAll) => isAll && this.#readEarlier(),
      { fireImmediately: true },
    )
  }

  async #readEarlier() {
    const earlier = (await quietly(core.earlierMessages(this.channel))) ?? 'nothing'
    // right after joining, the first messages arrive while the core looks for the answer
    if (this.rows.length === 0) await quietly(this.home.history.load())
    this.earlier = earlier
  }

  @computed get rows(): readonly Row[] {
    const { data, history, outbox } = this.home
    const lines = withoutBlocked(history.lines, data.blocked)
    return outbox.inOpenChannel.length === 0 ? lines : [...lines, ...outbox.inOpenChannel]
  }

  /**
   * What the rows need to know and can do. Stays the same object until that changes, so that rows aren't redrawn needlessly.
   */
  @computed get context(): MessageContext {
    const { data, composer, history, place, me } = this.home
    const { canReact = false, canSend = false } = place.currentChannel ?? {}
    return {
      ...this.channel,
      me,
      canReact,
      blocked: data.blocked,
      emojiOf: place.emojiOf,
      refresh: () => data.reload(),
      showPerson: (userId) => openProfile(this.home, userId),
      reply: canSend ? (line) => composer.reply(line) : undefined,
      openThread: (messageId) => place.openThread(messageId),
      // the core names the oldest thread that has some, and counts those of all threads together
      callsIn: (messageId) => {
        const { callingThread, mentionCount = 0 } = place.currentChannel ?? {}
        return messageId === callingThread ? mentionCount : 0
      },
      jumpTo: async (messageId) => {
        if (!(await history.jumpTo(messageId))) showNotice(tr.jumpNotLoaded)
      },
    }
  }
}

const beginningText = (l: L, earlier: core.Earlier = 'nothing') =>
  ({ nothing: undefined, before_person: l.chatBeforeYouCame, before_device: l.chatBeforeThisDevice })[earlier]

/** What screen readers read of a message without text. */
const contentText = (l: L, line: core.LineView) => {
  const kind = kindText(l, contentKind(line))
  return line.poll ? l.labelValue({ label: kind, value: line.poll.question }) : kind
}

interface OnlyBlockedProps {
  readonly home: HomeScreenState
  readonly hidden: core.LineView
}

/** The channel has messages, but only from people whom this person has blocked. */
const OnlyBlocked = ({ home, hidden: { authorId: userId, authorName: name } }: OnlyBlockedProps) => {
  const l = useL()
  return (
    <div className={style.empty}>
      <div>
        <p>{l.memberBlocked(name)}</p>
        <Button data-key="chat-unblock" variant="outlined" onClick={() => unblock(home, { userId, name })}>
          {l.memberUnblock}
        </Button>
      </div>
    </div>
  )
}

export const ChatMessages = observer((context: ChannelContext) => {
  const { home, community, channel } = context
  const { communityId } = community
  const { channelId } = channel
  const state = useViewState(() => new ChatMessagesState(home, { communityId, channelId }))
  const l = useL()
  const { history, composer } = home
  const { rows, arrived } = state
  const beginning = beginningText(l, state.earlier)
  const announcement = (
    <div aria-live="polite" className="visually-hidden">
      {arrived && (
        <p key={arrived.id}>
          <b>{arrived.authorName}</b>{' '}
          {arrived.missedCall ? l.callMissed : plainTextOf(arrived.text, arrived.mentions) || contentText(l, arrived)}
        </p>
      )}
    </div>
  )
  if (rows.length === 0) {
    const [hidden] = history.lines
    if (hidden) return <OnlyBlocked home={home} hidden={hidden} />
    const canRead = !channel.encrypted || channel.hasKeys
    return (
      <>
        <div className={style.empty}>
          {canRead && state.earlier && (beginning ?? (channel.canSend ? l.chatEmpty : l.chatEmptyReadOnly))}
          {canRead && !state.earlier && <CircularProgress aria-label={l.actionLoading} className={style.loading} />}
        </div>
        {announcement}
      </>
    )
  }
  return (
    <>
      <MessageList
        ref={history.onListChange}
        rows={rows}
        context={state.context}
        label={placeName(context)}
        highlight={history.highlight}
        beginning={history.hasOlder ? undefined : beginning}
        onOldest={() => history.showOlder()}
        onNewest={() => history.resetPageSize()}
        onLeave={() => composer.focus()}
      />
      {announcement}
    </>
  )
})
