/** The unsent message of one channel: its text, attachments and link preview, and the message that it replies to. */
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import type { ViewState } from '../../toolkit/view_state'
import type { HomeScreenState } from '../home/home_screen_state'
import type { ChannelIds } from '../messages/message_ids'
import type { Unsent } from '../messages/outgoing'
import type { Attached } from './attachments'
import { ComposerLink } from './composer_link'
import { StoredText } from './stored_text'
import type { Typed } from './suggestions'

const hasAttachments = ({ picture, gif, files }: Attached) =>
  picture !== undefined || gif !== undefined || files.length > 0

/** For messages without text: neither one to send, nor one that was typed. */
export const noText = { text: '', written: { text: '', mentionIds: new Map() } }

export class Draft extends StoredText {
  readonly link: ComposerLink

  constructor(
    home: HomeScreenState,
    owner: ViewState,
    readonly channel: ChannelIds,
  ) {
    super(home, owner, `draft:${channel.communityId}:${channel.channelId}`)
    this.link = new ComposerLink(owner)
  }

  override type(typed: Typed) {
    super.type(typed)
    this.link.update(typed.text)
    if (!this.isEmpty) quietly(core.sendTyping(this.channel))
  }

  reply(line: core.LineView) {
    this.replyTo = line
  }

  dropReply() {
    this.replyTo = undefined
  }

  /**
   * Empties the draft, and returns its messages to be sent. A message has one picture, so each further picture becomes a
   * message of its own. The draft stays stored until the core has all of them.
   */
  takeMessages(text: string): readonly Unsent[] {
    const { channel } = this
    const { attached, ...writing } = this.take()
    const { morePictures = [], ...first } = attached
    const messages: readonly Unsent[] = [
      { channel, text, ...writing, attached: first, linkPreview: this.link.take() },
      ...morePictures.map((picture) => ({ ...noText, channel, attached: { picture, files: [] } })),
    ]
    for (const message of messages) this.keepStoring(message)
    return messages
  }

  /**
   * Puts back a message with attachments that the core couldn't store. Returns false, and does nothing, if something else is
   * being written.
   */
  restoreUnsent(message: Unsent) {
    if (this.hasContent || !hasAttachments(message.attached)) return false
    return this.editAgain(message)
  }

  /**
   * Puts back a refused message, so that the person can correct it. Returns false, and does nothing, if the message and the
   * draft both have attachments.
   */
  editAgain(message: Unsent) {
    if (hasAttachments(message.attached) && !this.attachments.isEmpty) return false
    this.putBack(message)
    this.stopStoring(message)
    return true
  }
}
