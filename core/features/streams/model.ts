/** Records and operations for cameras and shared screens in calls. */
import { bool, list, text, u32, type Value } from '../../../src/core_bridge/wire'
import { ChannelRight, type Community, presentRights } from '../../model/community'
import { field, growing } from '../../model/growing'
import { Stream } from '../../protocol/media'
import { nodeOperation } from '../../protocol/node_operation'
import { signalKind } from '../../protocol/signals'

const SharedStream = growing({
  id: field(1, u32),
  userId: field(2, text),
  device: field(3, text),
  isCamera: field(4, bool),
  viewers: field(5, u32),
  /** The stream's sound contains the person's voice: pages of earlier versions could put it there. */
  hasVoice: field(6, bool),
})
export type SharedStream = Value<typeof SharedStream>

/**
 * The streams of a channel. The node sends this to all its pages when it changes, and to each page that opens the channel.
 * Pages can't send it, since nobody has the right 0.
 */
export const sharedStreams = signalKind(15, growing({ streams: field(1, list(SharedStream)) }), { right: 0 })

export const mayNotShare = (isCamera: boolean) =>
  isCamera ? "You can't turn on your camera in this channel." : "You can't share your screen in this channel."

/** Whether a person may share a camera or screen in a channel now. */
export const mayShareIn = (community: Community, channelId: string, userId: string, now: number) =>
  (presentRights(community, channelId, userId, now) & ChannelRight.share) !== 0

export const streamOf = (isCamera: boolean) => (isCamera ? Stream.camera : Stream.screen)

/**
 * Returns a ticket for the page's socket for pictures. This operation and those below are for people in a voice channel, and
 * mean that channel.
 */
export const openPictures = nodeOperation(1110, 'openPictures', {}, growing({ ticket: field(1, text) }))

/** Starts a camera or screen stream. If it has started already, this only changes `hasVoice`. */
export const shareStream = nodeOperation(
  1111,
  'shareStream',
  { isCamera: field(1, bool), hasVoice: field(2, bool) },
  growing({ id: field(1, u32) }),
)

export const endStream = nodeOperation(1112, 'endStream', { isCamera: field(1, bool) }, growing({}))

/** Starts to receive a stream, from its next key picture on. Asked again, the node requests a key picture. */
export const watchStream = nodeOperation(1113, 'watchStream', { id: field(1, u32) }, growing({}))

export const unwatchStream = nodeOperation(1114, 'unwatchStream', { id: field(1, u32) }, growing({}))
