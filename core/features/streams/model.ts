/** What people in a call show each other: cameras and screens. */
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
  /** Its sound has the person's voice in it. */
  hasVoice: field(6, bool),
})
export type SharedStream = Value<typeof SharedStream>

/** What is shown in a channel: told whenever that changes, and to every page that opens the channel. Only nodes say it. */
export const sharedStreams = signalKind(15, growing({ streams: field(1, list(SharedStream)) }), { right: 0 })

export const mayNotShare = (isCamera: boolean) =>
  isCamera ? "You can't turn on your camera in this channel." : "You can't share your screen in this channel."

/** Whether somebody may show anything there at this moment. */
export const mayShareIn = (community: Community, channelId: string, userId: string, now: number) =>
  (presentRights(community, channelId, userId, now) & ChannelRight.share) !== 0

export const streamOf = (isCamera: boolean) => (isCamera ? Stream.camera : Stream.screen)

/** All of these are for people in voice, about the place where they are. */
export const openPictures = nodeOperation(1110, 'openPictures', {}, growing({ ticket: field(1, text) }))

/** Shows a camera or screen there; asked again it only says whether its sound has the person's voice in it. */
export const shareStream = nodeOperation(
  1111,
  'shareStream',
  { isCamera: field(1, bool), hasVoice: field(2, bool) },
  growing({ id: field(1, u32) }),
)

export const endStream = nodeOperation(1112, 'endStream', { isCamera: field(1, bool) }, growing({}))

/** Pictures come from the next key picture on; asked again there is one soon. */
export const watchStream = nodeOperation(1113, 'watchStream', { id: field(1, u32) }, growing({}))

export const unwatchStream = nodeOperation(1114, 'unwatchStream', { id: field(1, u32) }, growing({}))
