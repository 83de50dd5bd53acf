/** The messages of the open thread, loaded again whenever they may have changed, and the reply that the person writes. */
import { computed, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { Fetched } from '../../toolkit/fetched'
import { showNotice } from '../../toolkit/launchers'
import { ViewState } from '../../toolkit/view_state'
import type { Attached } from '../composer/attachments'
import type { StoredText } from '../composer/stored_text'
import type { HomeScreenState } from '../home/home_screen_state'
import type { MessageContext } from '../messages/message_context'
import type { ChannelIds } from '../messages/message_ids'
import { highlightMs, type MessageListState } from '../messages/message_list_state'
import { type Row, withoutBlocked } from '../messages/message_rows'
import type { Outgoing } from '../messages/outgoing'
import { openProfile } from '../people/open_profile'

/** An edited reply, or a reaction to it, changes no message of the chat. So the thread is also loaded from time to time. */
const refreshEveryMs = 4000

export class ThreadPanelState extends ViewState {
  /** The thread's first message, then its replies. */
  readonly #lines = new Fetched<core.LinesUpdate>(async (last) => {
    // without changes the answer has no lines
    const answer = await core.threadLines({ ...this.#thread, token: last?.token ?? '' })
    return answer.lines || !last ? answer : last
  })
  /** Replies that are being sent, each with the ids of the messages that were there before. */
  @observableRef private accessor unsentReplies: readonly {
    readonly reply: Outgoing
    readonly before: ReadonlySet<string>
  }[] = []
  readonly reply: StoredText
  /** The reply that the person opened the thread for, such as a search result. It is highlighted for a moment. */
  @observableRef accessor highlight: { readonly messageId: string } | undefined = undefined
  list: MessageListState | undefined
  readonly #thread: ChannelIds & { readonly threadId: string }

  constructor(
    private readonly home: HomeScreenState,
    channel: ChannelIds,
    threadId: string,
  ) {
    super()
    this.#thread = { ...channel, threadId }
    this.reply = home.composer.threadDraft(channel, threadId)
  }

  override start() {
    this.load()
    this.every(refreshEveryMs, () => this.load())
    this.react(
      () => this.home.history.lines,
      () => this.load(),
    )
    // `sight.thread` is set while the person can see the newest reply
    this.react(
      () => this.home.sight.thread === this.#thread.threadId && this.shown.at(-1)?.id,
      (newest) => newest && quietly(core.markThreadRead(this.#thread)),
    )
    this.react(
      () => this.shown.length > 0 && this.home.place.wantedReply,
      (wanted) => wanted && this.#highlight(wanted),
      { fireImmediately: true },
    )
    this.reply.field?.focus()
  }

  /** Highlights the last reply that `wanted` accepts. The list scrolls there. */
  #highlight(wanted: (reply: core.LineView) => boolean) {
    const messageId = this.shown.findLast(wanted)?.id
    this.home.place.wantedReply = undefined
    this.highlight = messageId === undefined ? undefined : { messageId }
    this.after(highlightMs, () => {
      this.highlight = undefined
    })
  }

  /** The thread's first message and its replies, without those of blocked people. */
  @computed get shown(): readonly core.LineView[] {
    const lines = this.#lines.value?.lines ?? []
    const first = lines.filter(({ id }) => id === this.#thread.threadId)
    const replies = lines.filter(({ id }) => id !== this.#thread.threadId)
    return [...first, ...withoutBlocked(replies, this.home.data.blocked)]
  }

  /** `shown`, and the replies that are being sent. */
  @computed get rows(): readonly Row[] {
    const hasArrived = ({ line }: Outgoing, before: ReadonlySet<string>) =>
      this.shown.some(({ id, mine, text }) => mine && text === line.text && !before.has(id))
    return [
      ...this.shown,
      ...this.unsentReplies.flatMap(({ reply, before }) => (hasArrived(reply, before) ? [] : reply)),
    ]
  }

  /** Whether the thread's first message is there. People who joined later may have only the replies. */
  @computed get hasFirstMessage() {
    return this.shown[0]?.id === this.#thread.threadId
  }

  @computed get context(): MessageContext {
    const { communityId, channelId, threadId } = this.#thread
    const { me, place } = this.home
    const canReact = place.currentChannel?.canReact ?? false
    const isPost = place.currentChannel?.kind === 'forum'
    return {
      communityId,
      channelId,
      me,
      canReact,
      blocked: this.home.data.blocked,
      isThread: true,
      postId: isPost ? threadId : undefined,
      emojiOf: place.emojiOf,
      refresh: () => this.refresh(),
      showPerson: (userId) => openProfile(this.home, userId),
    }
  }

  /** Ignores errors: the thread is loaded again after `refreshEveryMs`. */
  load() {
    return this.#lines.refresh()
  }

  /** Replies can have one picture or GIF, and no files. */
  attach(files: readonly File[]) {
    const [file] = files
    if (!file) return
    if (!this.home.place.currentChannel?.canAttach) return showNotice(tr.errCannotAttachFiles)
    this.reply.attachments.attachPicture(file)
    if (files.length > 1) showNotice(tr.threadOnePicture)
  }

  #post(text: string, { picture, gif }: Attached) {
    if (picture) return core.sendImage({ ...this.#thread, text, picture: picture.bytes })
    return gif ? core.sendGif({ ...this.#thread, text, gif }) : core.sendReply({ ...this.#thread, text })
  }

  async refresh() {
    await this.home.data.reload()
    await this.load()
  }

  /** If the reply can't be sent, it is put back into its field. */
  async send() {
    const { reply } = this
    if (!reply.canSend) return
    const text = reply.encoded
    if (!(await this.home.composer.confirmEveryone(text))) return
    const taken = reply.take()
    reply.keepStoring(taken)
    const sent = {
      reply: this.home.outbox.createOutgoing({ ...taken, text, channel: this.#thread }),
      before: new Set(this.shown.map(({ id }) => id)),
    }
    const removeRow = () => {
      this.unsentReplies = this.unsentReplies.filter((other) => other !== sent)
    }
    this.unsentReplies = [...this.unsentReplies, sent]
    this.list?.toNewest()
    try {
      await this.#post(text, taken.attached)
    } catch (error) {
      removeRow()
      reply.putBack(taken)
      showNotice(tr.messageSendFailed(errorText(error)))
    }
    reply.stopStoring(taken)
    await this.refresh()
    // the loaded thread contains the reply now
    removeRow()
  }
}
