/** What the person is writing: each channel has its own draft, so that a switch of channels mixes nothing up. */
import { observable, observableRef, runInAction } from 'mobx'
import { gifsOffered, type LineView, type VoiceRecordingView } from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import { HomePart } from '../home/home_part'
import { mentionsEveryone } from '../messages/mentions'
import { type ChannelIds, channelKey } from '../messages/message_ids'
import type { Unsent } from '../messages/outgoing'
import { confirm } from '../parts/confirmation'
import { Draft, nothingWritten } from './composer_draft'
import { StoredText } from './stored_text'

export class HomeComposer extends HomePart {
  readonly #drafts = new Map<string, Draft>()
  /** What is being answered in threads, by channel and message. */
  readonly #replies = new Map<string, StoredText>()

  /** Of the open channel. */
  @observableRef accessor draft: Draft | undefined = undefined
  /** The home node can search GIFs. */
  @observable accessor gifsOffered = false

  override start() {
    this.react(
      () => this.home.place.channel,
      (channel) => {
        this.draft = channel && this.#draftOf(channel)
      },
      { fireImmediately: true },
    )
    this.react(
      () => this.home.sync.synced,
      (synced) => synced && this.#askForGifs(),
    )
  }

  async #askForGifs() {
    this.gifsOffered = (await quietly(gifsOffered())) ?? false
  }

  focus() {
    this.draft?.field?.focus()
  }

  /** As if it was typed here. */
  add(typed: string) {
    const text = `${this.draft?.text ?? ''}${typed}`
    if (typed !== '') this.draft?.type({ text, cursor: text.length })
  }

  /** The answer in a message's thread stays while the thread is closed, and over restarts. */
  replyIn(channel: ChannelIds, threadId: string) {
    const key = `${channelKey(channel)}/${threadId}`
    const stored = `draft:${channel.communityId}:${channel.channelId}:${threadId}`
    const reply = this.#replies.get(key) ?? new StoredText(this.home, this, stored)
    this.#replies.set(key, reply)
    return reply
  }

  /** All that was typed in a place and not sent. */
  typedIn({ communityId, channelId }: Partial<ChannelIds>) {
    const place = `${communityId}/${channelId === undefined ? '' : `${channelId}/`}`
    return [...this.#drafts, ...this.#replies].flatMap(([key, { text }]) =>
      `${key}/`.startsWith(place) && text.trim() !== '' ? text : [],
    )
  }

  /** Something was typed or attached anywhere and not sent. */
  get holdsAnything() {
    return this.#texts.some(({ holdsMessage }) => holdsMessage)
  }

  get #texts(): readonly StoredText[] {
    return [...this.#drafts.values(), ...this.#replies.values()]
  }

  reply(line: LineView) {
    this.draft?.reply(line)
    this.focus()
  }

  /** Takes files that were dropped on the chat or pasted into its text. */
  async attach(files: readonly File[]) {
    const { draft, home } = this
    if (!draft) return
    if (home.place.currentChannel?.canAttach) await draft.attachments.attach(files)
    else showNotice(tr.errCannotAttachFiles)
    draft.field?.focus()
  }

  /** Asks before a message notifies everyone who can read the channel. */
  async mayNotify(text: string) {
    if (!mentionsEveryone(text)) return true
    const people = this.home.data.members.filter(({ botKind }) => botKind === '')
    const sure = await confirm({
      title: tr.mentionEveryoneAsk,
      explanation: tr.mentionEveryoneExplain(people.length),
      yes: tr.mentionEveryoneConfirm,
    })
    return sure === true
  }

  /** Sends the open draft to its own channel, wherever the person is when a question about it is answered. */
  async send() {
    const { draft } = this
    if (!draft?.canSend) return
    const text = draft.encoded
    if (!(await this.mayNotify(text))) return
    const { history, outbox } = this.home
    history.toNewest()
    // the field is empty and the message stands in the list at the same moment
    await runInAction(() => Promise.all(draft.takeMessages(text).map((message) => outbox.send(message))))
  }

  /** Sends what somebody said to the channel where they began to say it; what is written there stays. */
  sendVoice(channel: ChannelIds, voice: VoiceRecordingView) {
    const draft = this.#draftOf(channel)
    const { replyTo } = draft
    draft.dropReply()
    this.home.history.toNewest()
    return this.home.outbox.send({ ...nothingWritten, channel, attached: { files: [] }, replyTo, voice })
  }

  /** The core has the message, wherever the person is by now, or they threw it away. */
  confirmSent(message: Unsent) {
    this.#draftOf(message.channel).confirmSent(message)
  }

  /** The core doesn't take the message. Answers whether it is back in its draft. */
  restoreUnsent(message: Unsent) {
    return this.#draftOf(message.channel).restoreUnsent(message)
  }

  /** A refused message is mended here. Answers whether it came back. */
  editAgain(message: Unsent) {
    const cameBack = this.#draftOf(message.channel).editAgain(message)
    if (cameBack) this.focus()
    return cameBack
  }

  #draftOf(channel: ChannelIds) {
    const key = channelKey(channel)
    const draft = this.#drafts.get(key) ?? new Draft(this.home, this, channel)
    this.#drafts.set(key, draft)
    return draft
  }
}
