/**
 * The messages of the open channel, with those that are still being sent. Screen readers read each new message out once, with
 * its author.
 */
import Button from '@mui/material/Button'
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
import { block } from '../people/block_member'
import { openProfile } from '../people/open_profile'
import style from './chat_pane.module.css'

class ChatMessagesState extends ViewState {
  /** The newest message that came while the channel was open. */
  @observableRef accessor arrived: core.LineView | undefined = undefined
  /** Why there are no messages before the first one that is shown. */
  @observable accessor earlier: core.Earlier = 'nothing'

  constructor(
    private readonly home: HomeScreenState,
    private readonly channel: ChannelIds,
  ) {
    super()
  }

  override start() {
    const look = () => ({ line: this.home.history.lines.at(-1), known: this.home.history.linesLoaded })
    let last = look()
    this.react(look, (now) => {
      const { line } = now
      // the first message of an empty channel is new too
      const isNew = line && last.known && line.sentAt > (last.line?.sentAt ?? 0)
      if (isNew && !line.mine && !this.home.data.blocked.has(line.authorId)) this.arrived = line
      last = now
    })
    this.react(
      () => this.home.history.linesLoaded && !this.home.history.hasMore,
      (isAll) => isAll && this.#lookEarlier(),
      { fireImmediately: true },
    )
  }

  async #lookEarlier() {
    this.earlier = (await quietly(core.earlierMessages(this.channel))) ?? 'nothing'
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
      emojiOf: place.emojiOf,
      refresh: () => data.reload(),
      showPerson: (userId) => openProfile(this.home, userId),
      reply: canSend ? (line) => composer.reply(line) : undefined,
      openThread: (messageId) => place.openThread(messageId),
      jumpTo: async (messageId) => {
        if (!(await history.jumpTo(messageId))) showNotice(tr.jumpNotLoaded)
      },
    }
  }
}

const beginningText = (l: L, earlier: core.Earlier) =>
  ({ nothing: undefined, before_person: l.chatBeforeYouCame, before_device: l.chatBeforeThisDevice })[earlier]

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
        <Button data-key="chat-unblock" variant="outlined" onClick={() => block(home, { userId, name }, false)}>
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
  const aloud = (
    <div aria-live="polite" className="visually-hidden">
      {arrived && (
        <p key={arrived.id}>
          <b>{arrived.authorName}</b>{' '}
          {arrived.missedCall
            ? l.callMissed
            : plainTextOf(arrived.text, arrived.mentions) || kindText(l, contentKind(arrived))}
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
          {canRead && home.history.linesLoaded && (beginning ?? (channel.canSend ? l.chatEmpty : l.chatEmptyReadOnly))}
        </div>
        {aloud}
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
        beginning={history.hasMore ? undefined : beginning}
        onOldest={() => history.showOlder()}
        onNewest={() => history.atNewest()}
        onLeave={() => composer.focus()}
      />
      {aloud}
    </>
  )
})
