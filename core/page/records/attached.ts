/**
 * Converts what is attached to a message into the records that the application shows. Other people wrote it, so file names and
 * votes are checked.
 */
import type { FileView, LineView, PollView } from '../../../src/core_bridge/core'
import { safeFileName } from '../../../src/platform/file_name'
import type { Attached, Poll } from '../../model/attached'
import type { Content } from '../../model/rows'
import type { Reacted } from '../../model/said'
import { fileKindOf } from '../file_kinds'
import type { MessagePlace } from '../sealed_files'

const pollView = ({ question, multiple, options }: Poll, answers: readonly Reacted[], me: string): PollView => {
  const chosenBy = options.map(() => new Set<string>())
  for (const { authorId, choices } of answers) {
    for (const choice of multiple ? choices : choices.slice(0, 1)) chosenBy[choice]?.add(authorId)
  }
  return {
    question,
    multiple,
    options: chosenBy.map((people, i) => ({ text: options[i] ?? '', voteCount: people.size, chosen: people.has(me) })),
    voteCount: chosenBy.reduce((all, { size }) => all + size, 0),
  }
}

export const fileViews = ({ files }: Attached): readonly FileView[] =>
  files.map(({ name, size }) => ({
    name: safeFileName(name),
    size,
    kind: fileKindOf(name),
    durationMs: undefined,
  }))

type AttachedViews = Pick<LineView, 'image' | 'files' | 'poll' | 'gif' | 'linkCard' | 'voice' | 'sticker'>

const gifAddress = 'message:'

/** A GIF's address names the message that has it. */
export const gifView = (message: MessagePlace, { gif }: Attached) =>
  gif && {
    address: `${gifAddress}${message.communityId}/${message.channelId}/${message.messageId}`,
    width: gif.width,
    height: gif.height,
    title: gif.title,
  }

export const messageOfGif = (address: string): MessagePlace | undefined => {
  if (!address.startsWith(gifAddress)) return undefined
  const [communityId = '', channelId = '', messageId = ''] = address.slice(gifAddress.length).split('/')
  return { communityId, channelId, messageId }
}

export const attachedViews = (
  message: MessagePlace,
  content: Attached,
  answers: readonly Reacted[],
  me: string,
): AttachedViews => {
  const { picture, poll, link, voice, sticker } = content
  return {
    image: picture && { width: picture.width, height: picture.height },
    files: fileViews(content),
    poll: poll && pollView(poll, answers, me),
    gif: gifView(message, content),
    linkCard: link && { ...link, pictureWidth: link.picture?.width ?? 0, pictureHeight: link.picture?.height ?? 0 },
    voice,
    sticker,
  }
}

/** What kind of content a quote of the message shows beside its text. */
export const quotedKind = ({ picture, gif, poll, voice, files, sticker }: Attached) => {
  if (picture) return 'picture'
  if (gif) return 'gif'
  if (poll) return 'poll'
  if (voice) return 'voice'
  if (files.length > 0) return 'file'
  return sticker ? 'sticker' : 'text'
}

/** A text for places that show only text, such as notifications; empty for a picture alone. */
export const contentAsText = ({ text, poll, voice, files, gif, sticker }: Content) =>
  text ||
  poll?.question ||
  voice?.label ||
  files.map(({ name }) => safeFileName(name)).join(', ') ||
  gif?.title ||
  sticker?.name ||
  ''
