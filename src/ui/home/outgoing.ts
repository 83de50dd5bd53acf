/** A message on its way. It is drawn as the line that it becomes, so that nothing moves when it arrives. */
import { observable } from 'mobx'
import type { LineView, LinkPreviewView } from '../../core_bridge/core'
import type { HomeOutbox } from './home_outbox'

/** What the core needs to take a message; one that it holds already needs nothing more. */
export interface UnsentMessage {
  readonly text: string
  readonly replyMessageId?: string
  readonly linkPreview?: LinkPreviewView
  /** From now on the core keeps the message. */
  readonly onTaken: () => void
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
    readonly outbox: HomeOutbox,
    readonly communityId: string,
    readonly channelId: string,
    readonly line: LineView,
    readonly message?: UnsentMessage,
  ) {}
}

type Written = Pick<LineView, 'id' | 'authorId' | 'authorName' | 'text'> & Partial<LineView>

/** The line of a message that nobody else knows yet. */
export const newLine = (written: Written): LineView => ({
  unused1: 0,
  unused6: false,
  mine: true,
  mentionsMe: false,
  mentions: [],
  mentionsEveryone: false,
  sentAt: Date.now(),
  files: [],
  replyCount: 0,
  unused18: 0,
  edited: false,
  editedAt: 0,
  withdrawn: false,
  canEdit: false,
  canDelete: false,
  reactions: [],
  pinned: false,
  canPin: false,
  hidden: false,
  missedCall: false,
  botKind: '',
  buttons: [],
  fromFollowedChannel: false,
  unused35: '',
  tagIds: [],
  ...written,
})

/** The answered message as a quote above the answer. */
export const quoteOf = ({ id, authorId, authorName, authorColor, text }: LineView): LineView['reply'] => ({
  messageId: id,
  authorId,
  authorName,
  authorColor,
  text,
  kind: 'text',
})
