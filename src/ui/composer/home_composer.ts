/** What the person is writing: each channel has its own draft, so that a switch of channels mixes nothing up. */
import { computed, runInAction } from 'mobx'
import type { LineView } from '../../core_bridge/core'
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import { HomePart } from '../home/home_part'
import { mentionsEveryone } from '../message/mentions'
import type { ChannelIds } from '../message/message_ids'
import { attachedParts, Outgoing, quoteOf } from '../message/outgoing'
import { confirm } from '../parts/confirmation'
import { Draft } from './composer_draft'

/** Asks before a message notifies everyone who can read the channel. */
const confirmEveryone = (memberCount: number) =>
  confirm({
    title: tr.mentionEveryoneAsk,
    explanation: tr.mentionEveryoneExplain(memberCount),
    yes: tr.mentionEveryoneConfirm,
  })

export class HomeComposer extends HomePart {
  readonly #drafts = new Map<string, Draft>()

  /** The draft of the open channel. */
  @computed get draft(): Draft | undefined {
    const { key, channel } = this.home.place
    if (key === undefined || channel === undefined) return undefined
    return this.#drafts.get(key) ?? this.#open(key, channel)
  }

  focus() {
    this.draft?.field?.focus()
  }

  reply(line: LineView) {
    if (!this.draft) return
    this.draft.replyTo = line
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

  /** Sends the open draft to its own channel, wherever the person is when a question about it is answered. */
  async send() {
    const { draft } = this
    if (!draft?.canSend) return
    const text = draft.encoded
    if (mentionsEveryone(text) && !(await confirmEveryone(this.home.data.members.length))) return
    const { history, outbox } = this.home
    const { channel, replyTo } = draft
    history.toNewest()
    await runInAction(() => {
      const linkPreview = draft.link.take()
      const handed = draft.send()
      const line = outbox.lineOf({
        id: crypto.randomUUID(),
        text,
        reply: replyTo && quoteOf(replyTo),
        ...attachedParts(handed.attached),
      })
      const message = { text, replyMessageId: replyTo?.id, linkPreview, ...handed }
      return outbox.deliver(new Outgoing(outbox, channel, line, message))
    })
  }

  #open(key: string, channel: ChannelIds) {
    const draft = new Draft(this.home, this, channel)
    this.#drafts.set(key, draft)
    return draft
  }
}
