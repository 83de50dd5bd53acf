/** The drafts of all channels and threads. Sends that of the open channel, and voice messages. */
import { observable, observableRef, runInAction } from 'mobx'
import { gifsOffered, type LineView, type VoiceRecordingView } from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import { HomePart } from '../home/home_part'
import { mentionsEveryone, nameMentions } from '../messages/mentions'
import { type ChannelIds, channelKey } from '../messages/message_ids'
import type { Unsent } from '../messages/outgoing'
import { confirm } from '../parts/confirmation'
import { Draft, noText } from './composer_draft'
import { StoredText } from './stored_text'

export class HomeComposer extends HomePart {
  /** By channel. */
  readonly #drafts = new Map<string, Draft>()
  /** By channel and thread. */
  readonly #threadDrafts = new Map<string, StoredText>()

  /** The open channel's draft. */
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
      (synced) => synced && this.#readGifsOffered(),
    )
  }

  async #readGifsOffered() {
    this.gifsOffered = (await quietly(gifsOffered())) ?? false
  }

  focus() {
    this.draft?.field?.focus()
  }

  /** Adds text at the end of the open channel's draft, as if it was typed there. */
  appendTyped(typed: string) {
    const text = `${this.draft?.text ?? ''}${typed}`
    if (typed !== '') this.draft?.type({ text, cursor: text.length })
  }

  /** The draft for a thread. It is kept while the thread is closed, and over restarts. */
  threadDraft(channel: ChannelIds, threadId: string) {
    const key = `${channelKey(channel)}/${threadId}`
    const setting = `draft:${channel.communityId}:${channel.channelId}:${threadId}`
    const draft = this.#threadDrafts.get(key) ?? new StoredText(this.home, this, setting)
    this.#threadDrafts.set(key, draft)
    return draft
  }

  /**
   * The texts that weren't sent in a channel and its threads, or without `channelId` in a whole community: drafts, and messages
   * that are still waiting. Each text is returned once.
   */
  unsentTextsIn({ communityId, channelId }: Partial<ChannelIds>) {
    // each text has a key such as "community/channel/thread"
    const prefix = `${communityId}/${channelId === undefined ? '' : `${channelId}/`}`
    const waiting = this.home.outbox.outgoing.map(
      ({ channel, line }) => [channelKey(channel), { text: nameMentions(line.text, line.mentions) }] as const,
    )
    const texts = [...waiting, ...this.#drafts, ...this.#threadDrafts].flatMap(([key, { text }]) =>
      `${key}/`.startsWith(prefix) && text.trim() !== '' ? text : [],
    )
    return [...new Set(texts)]
  }

  /** Whether any draft has a text or an attachment. */
  get hasUnsent() {
    return this.#allDrafts.some(({ hasContent }) => hasContent)
  }

  get #allDrafts(): readonly StoredText[] {
    return [...this.#drafts.values(), ...this.#threadDrafts.values()]
  }

  /** Makes the open channel's draft a reply to this message. */
  reply(line: LineView) {
    this.draft?.reply(line)
    this.focus()
  }

  /** Attaches files that were dropped on the chat or pasted into its text. */
  async attach(files: readonly File[]) {
    const { draft, home } = this
    if (!draft) return
    if (home.place.currentChannel?.canAttach) await draft.attachments.attach(files)
    else showNotice(tr.errCannotAttachFiles)
    draft.field?.focus()
  }

  /** Asks the person before a message notifies everyone who can read the channel. Returns false if they don't want that. */
  async confirmEveryone(text: string) {
    if (!mentionsEveryone(text)) return true
    const people = this.home.data.members.filter(({ botKind }) => botKind === '')
    const sure = await confirm({
      title: tr.mentionEveryoneAsk,
      explanation: tr.mentionEveryoneExplain(people.length),
      yes: tr.mentionEveryoneConfirm,
    })
    return sure === true
  }

  /**
   * Sends the open draft to its own channel, also if the person opens another one while `confirmEveryone` asks. A draft with
   * several pictures becomes several messages.
   */
  async send() {
    const { draft } = this
    if (!draft?.canSend) return
    const text = draft.encoded
    if (!(await this.confirmEveryone(text))) return
    const { history, outbox } = this.home
    history.toNewest()
    // one action, so that the field is emptied at the same moment at which the message appears in the list
    await runInAction(() => Promise.all(draft.takeMessages(text).map((message) => outbox.send(message))))
  }

  /** Sends a voice message to the channel in which its recording began. The text in that channel's draft stays. */
  sendVoice(channel: ChannelIds, voice: VoiceRecordingView) {
    const draft = this.#draftOf(channel)
    const { replyTo } = draft
    draft.dropReply()
    if (draft === this.draft) this.home.history.toNewest()
    return this.home.outbox.send({ ...noText, channel, attached: { files: [] }, replyTo, voice })
  }

  /** Deletes the draft's copy of a message: the core has stored it now, or the person discarded it. */
  stopStoring(message: Unsent) {
    this.#draftOf(message.channel).stopStoring(message)
  }

  /** Puts a message that the core couldn't store back into its draft. Returns false if something else is written there. */
  restoreUnsent(message: Unsent) {
    return this.#draftOf(message.channel).restoreUnsent(message)
  }

  /** Puts a refused message back into the field, so that the person can correct it. Returns false if both have attachments. */
  editAgain(message: Unsent) {
    const isBack = this.#draftOf(message.channel).editAgain(message)
    if (isBack) this.focus()
    return isBack
  }

  #draftOf(channel: ChannelIds) {
    const key = channelKey(channel)
    const draft = this.#drafts.get(key) ?? new Draft(this.home, this, channel)
    this.#drafts.set(key, draft)
    return draft
  }
}
