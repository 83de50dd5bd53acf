/** The conversation under one message: read again when something may have changed, and answered at its end. */
import { computed, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import { ViewState } from '../../toolkit/view_state'
import type { Attached } from '../composer/attachments'
import { ComposerText } from '../composer/composer_text'
import type { HomeScreenState } from '../home/home_screen_state'
import type { MessagePlace } from '../message/message_actions'
import type { ChannelIds } from '../message/message_ids'
import type { MessageListState } from '../message/message_list_state'
import { withoutBlocked } from '../message/message_rows'

const refreshEvery = 4000

export class ThreadPanelState extends ViewState {
  /** The message that the thread is about, then its replies. */
  @observableRef accessor lines: readonly core.LineView[] = []
  readonly reply: ComposerText
  list: MessageListState | undefined
  readonly #thread: ChannelIds & { readonly threadId: string }
  #token = ''

  constructor(
    private readonly home: HomeScreenState,
    threadId: string,
  ) {
    super()
    const { community = '', channel = '' } = home.place
    this.#thread = { communityId: community, channelId: channel, threadId }
    this.reply = new ComposerText(home)
  }

  override start() {
    this.load()
    this.every(refreshEvery, () => this.load())
    this.react(
      () => this.home.data.lines,
      () => this.load(),
    )
    this.reply.field?.focus()
  }

  @computed get shown(): readonly core.LineView[] {
    const [about, ...replies] = this.lines
    return about ? [about, ...withoutBlocked(replies, this.home.data.blocked)] : []
  }

  @computed get place(): MessagePlace {
    const { communityId, channelId } = this.#thread
    const { me, place } = this.home
    const canReact = place.currentChannel?.canReact ?? false
    return { communityId, channelId, me, canReact, emojiOf: place.emojiOf, refresh: () => this.refresh() }
  }

  /** A thread that can't be read now is asked for again soon. */
  async load() {
    const asked = this.#token
    const answer = await quietly(core.threadLines({ ...this.#thread, token: asked }))
    // an answer that was overtaken by another one may be the older of the two
    if (!answer?.lines || this.ended || asked !== this.#token) return
    this.#token = answer.token
    this.lines = answer.lines
  }

  /** Replies take one picture or GIF, and no files. */
  attach(files: readonly File[]) {
    const [file] = files
    if (!file) return
    if (this.home.place.currentChannel?.canAttach) this.reply.attachments.attachPicture(file)
    else showNotice(tr.errCannotAttachFiles)
  }

  #post(text: string, { picture, gif }: Attached) {
    if (picture) return core.sendImage({ ...this.#thread, text, picture: picture.bytes })
    return gif ? core.sendGif({ ...this.#thread, text, gif }) : core.sendReply({ ...this.#thread, text })
  }

  async refresh() {
    await this.home.data.reload()
    await this.load()
  }

  /** A reply that can't be sent comes back into its field. */
  async send() {
    const { reply } = this
    if (!reply.canSend) return
    const text = reply.encoded
    const written = reply.take()
    const attached = reply.attachments.take()
    this.list?.rest()
    try {
      await this.#post(text, attached)
    } catch (error) {
      if (this.ended) return
      reply.putBack(written)
      if (reply.attachments.isEmpty) reply.attachments.attached = attached
      showNotice(tr.messageSendFailed(errorText(error)))
    }
    await this.refresh()
  }
}
