/** Everything unsent of one channel: it is kept while other channels are open, and its text over restarts too. */
import { observableRef } from 'mobx'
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

const holdsAny = ({ picture, gif, files }: Attached) => picture !== undefined || gif !== undefined || files.length > 0

export class Draft extends StoredText {
  @observableRef accessor replyTo: core.LineView | undefined = undefined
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
    this.link.follow(typed.text)
    if (!this.isEmpty) quietly(core.sendTyping(this.channel))
  }

  reply(line: core.LineView) {
    this.replyTo = line
  }

  dropReply() {
    this.replyTo = undefined
  }

  /** Hands everything over to be sent and begins anew. The stored copy stays until the core has the message. */
  takeMessage(text: string): Unsent {
    const { channel, replyTo } = this
    this.replyTo = undefined
    return {
      channel,
      text,
      written: this.take(),
      stored: this.stored,
      attached: this.attachments.take(),
      replyTo,
      linkPreview: this.link.take(),
    }
  }

  /** The core keeps the message from now on: its stored copy goes, unless something newer is stored by now. */
  taken({ stored }: Unsent) {
    this.forget(stored)
  }

  /** What was attached comes back with its text, unless something else is being written. Answers whether it did. */
  giveBack(message: Unsent) {
    if (this.holdsMessage || !holdsAny(message.attached)) return false
    return this.takeBack(message)
  }

  /** A message that was refused comes back to be mended, unless its attachments would push out others. */
  takeBack({ written, attached, replyTo }: Unsent) {
    if (holdsAny(attached) && !this.attachments.isEmpty) return false
    this.putBack(written)
    this.attachments.putBack(attached)
    this.replyTo = replyTo
    return true
  }
}
