/** A message on its way. It is drawn as the line that it becomes, so that nothing moves when it arrives. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import type { Attached } from '../composer/attachments'
import { contentKind } from './content_kind'
import { nameMentions } from './mentions'
import type { ChannelIds } from './message_ids'

/** What the core needs to take a message; one that it holds already needs nothing more. */
interface UnsentMessage {
  readonly text: string
  readonly replyMessageId?: string
  readonly linkPreview?: core.LinkPreviewView
  readonly attached: Attached
  /** From now on the core keeps the message. */
  readonly onTaken: () => void
  /** The core doesn't take it; true when it has gone back to where it was written. */
  readonly onRefused: () => boolean
}

/** What can be done about a message that isn't sent yet. */
interface Outbox {
  deliver(outgoing: Outgoing): unknown
  discard(outgoing: Outgoing): unknown
}

export class Outgoing {
  /** The id under which the core keeps the message; its line gets the same one. */
  @observable accessor localId: string | undefined = undefined
  @observable accessor sending = false
  /** Why it isn't sent yet; an empty text where nobody knows. */
  @observable accessor error: string | undefined = undefined
  /** It doesn't go by itself any more. */
  @observable accessor failed = false

  constructor(
    readonly outbox: Outbox,
    readonly channel: ChannelIds,
    readonly line: core.LineView,
    readonly message?: UnsentMessage,
  ) {}
}

/** What a line shows of the things that go with it. */
export const attachedParts = ({ picture, gif, files }: Attached): Partial<core.LineView> => ({
  image: picture && make(core.ImageView, { width: picture.width, height: picture.height }),
  gif: gif && { address: gif.address, width: gif.width, height: gif.height, title: gif.title },
  files: files.map(({ name, bytes }) =>
    make(core.FileView, { name, size: bytes.length, kind: core.fileKind({ fileName: name }) }),
  ),
})

/** The answered message as a quote above the answer. */
export const quoteOf = (line: core.LineView): core.LineView['reply'] => ({
  messageId: line.id,
  authorId: line.authorId,
  authorName: line.authorName,
  authorColor: line.authorColor,
  text: nameMentions(line.text, line.mentions),
  kind: contentKind(line),
})
