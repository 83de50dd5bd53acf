/** A message that isn't sent yet. It is drawn like the line that it becomes, so that nothing moves when it arrives. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import type { Attached } from '../composer/attachments'
import type { DraftContent } from '../composer/composer_text'
import { contentKind } from './content_kind'
import { nameMentions } from './mentions'
import type { ChannelIds } from './message_ids'

/** A message as it was taken out of its draft. It is put back there if the core refuses it. */
export interface Unsent extends DraftContent {
  readonly channel: ChannelIds
  /** The text as it is sent, with people's ids instead of their names. */
  readonly text: string
  readonly linkPreview?: core.LinkPreviewView
  /** A message with a recording has no other content. */
  readonly voice?: core.VoiceRecordingView
}

/** What can be done about a message that isn't sent yet. */
interface Outbox {
  deliver(outgoing: Outgoing): unknown
  discard(outgoing: Outgoing): unknown
  editRefused(outgoing: Outgoing): unknown
}

export class Outgoing {
  /** The id under which the core stores the message. Its line gets the same id. */
  @observable accessor localId: string | undefined = undefined
  @observable accessor sending = false
  /**
   * Why the last attempt to send the message has failed. Undefined while the core still tries, and empty if there was no
   * connection.
   */
  @observable accessor error: string | undefined = undefined
  /** The core doesn't try to send the message again by itself. */
  @observable accessor refused = false

  constructor(
    readonly outbox: Outbox,
    readonly channel: ChannelIds,
    readonly line: core.LineView,
    /** Undefined if the core had the message already when the program started. */
    readonly message?: Unsent,
  ) {}

  get isPending() {
    return this.sending || this.error === undefined
  }
}

/** The attachments, as the fields of a line. */
export const attachedParts = ({ picture, gif, files }: Attached): Partial<core.LineView> => ({
  image: picture && make(core.ImageView, { width: picture.width, height: picture.height }),
  gif: gif && { address: gif.address, width: gif.width, height: gif.height, title: gif.title },
  files: files.map(({ name, bytes }) =>
    make(core.FileView, { name, size: bytes.length, kind: core.fileKind({ fileName: name }) }),
  ),
})

/** The quote of a message, for a reply to it. */
export const quoteOf = (line: core.LineView): core.LineView['reply'] => ({
  messageId: line.id,
  authorId: line.authorId,
  authorName: line.authorName,
  authorColor: line.authorColor,
  text: nameMentions(line.text, line.mentions),
  kind: contentKind(line),
})
