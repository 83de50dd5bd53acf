/** A message on its way. It is drawn as the line that it becomes, so that nothing moves when it arrives. */
import { observable } from 'mobx'
import * as core from '../../core_bridge/core'
import { make } from '../../core_bridge/wire'
import type { Attached } from '../composer/attachments'
import type { Writing } from '../composer/composer_text'
import { contentKind } from './content_kind'
import { nameMentions } from './mentions'
import type { ChannelIds } from './message_ids'

/** A message as it left its draft, which gets it back if the core doesn't take it. */
export interface Unsent extends Writing {
  readonly channel: ChannelIds
  /** As it goes, with people's ids in place of their names. */
  readonly text: string
  readonly linkPreview?: core.LinkPreviewView
  /** A voice message holds nothing else. */
  readonly voice?: core.VoiceRecordingView
}

/** What can be done about a message that isn't sent yet. */
interface Outbox {
  deliver(outgoing: Outgoing): unknown
  discard(outgoing: Outgoing): unknown
  editRefused(outgoing: Outgoing): unknown
}

export class Outgoing {
  /** The id under which the core keeps the message; its line gets the same one. */
  @observable accessor localId: string | undefined = undefined
  @observable accessor sending = false
  /** Why it isn't sent yet, where it isn't on its way; an empty text stands for the connection. */
  @observable accessor error: string | undefined = undefined
  /** It doesn't go by itself any more. */
  @observable accessor failed = false

  constructor(
    readonly outbox: Outbox,
    readonly channel: ChannelIds,
    readonly line: core.LineView,
    /** One that the core holds already needs nothing more. */
    readonly message?: Unsent,
  ) {}

  get isOnItsWay() {
    return this.sending || this.error === undefined
  }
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
