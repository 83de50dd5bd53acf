/** Records, signals and operations of voice channels. */
import { bool, list, text, u32, type Value } from '../../../src/core_bridge/wire'
import { ChannelRight, type Community, presentRights } from '../../model/community'
import { field, growing } from '../../model/growing'
import { kind } from '../../model/kind'
import { SealedTo } from '../../model/sealed_to'
import { nodeOperation } from '../../protocol/node_operation'
import { signalKind } from '../../protocol/signals'

const Participant = growing({
  userId: field(1, text),
  device: field(2, text),
  /** The sender's number in each of the person's packets. */
  seat: field(3, u32),
  muted: field(4, bool),
  deafened: field(5, bool),
})
export type Participant = Value<typeof Participant>

const VoiceRoom = growing({ participants: field(1, list(Participant)) })

/** No member has a right of 0: only the node itself can send these signals. */
const fromNode = { right: 0 }

/** Who is in a channel. The node sends this to all its pages when it changes, and to each page that opens the channel. */
export const voiceRoom = signalKind(10, VoiceRoom, fromNode)

/** Tells a device that the node has removed it from a voice channel. */
export const voiceEnded = signalKind(
  11,
  growing({
    /** The scope of the channel. */
    room: field(1, text),
    /** Empty if another device of the person has taken over, or if they go on in another channel. */
    reason: field(2, text),
    /** The id of the channel in which the person is to go on; empty if there is none. */
    movedTo: field(3, text),
    /** The id of the moderator who did it; empty if it was none. */
    by: field(4, text),
  }),
  fromNode,
)

/**
 * The key for the sound of one voice connection. It is sent to each device that is shown in the channel, encrypted for that
 * device alone.
 */
export const voiceKey = signalKind(
  12,
  growing({
    /** The sender doesn't have the receiver's key, and asks for it. */
    asks: field(2, bool),
    /**
     * The packet number that each of the sender's streams had reached some seconds ago. Earlier packets are refused, so that
     * nobody can replay them.
     */
    from: field(3, list(u32)),
    secret: field(4, SealedTo),
    /** Known only to the sender and this receiver, who checks with it that packets really come from the sender. */
    tagKey: field(9, SealedTo),
    /** The position of this receiver's tag in the packets. */
    tagPlace: field(10, u32),
  }),
  { right: ChannelRight.connect, sealed: true },
)

/** Somebody plays a sound of the community to everybody in the channel. */
export const soundPlayed = signalKind(13, growing({ soundId: field(1, text) }), {
  right: ChannelRight.soundboard,
  sealed: true,
})

/**
 * Tells the others in a conversation about a call: "ring", "cancel", "accept", "decline" or "busy". It is declared here because
 * nodes refuse signals that they don't know, and load nothing of `features/calls`.
 */
export const callSignal = signalKind(14, growing({ what: field(1, text), callId: field(2, text) }), {
  right: ChannelRight.connect,
  sealed: true,
})

/** Whether moderators have muted or deafened a member in all voice channels of a community. */
export const silenced = kind(36, 'community', growing({ muted: field(1, bool), deafened: field(2, bool) }))

/** Whether a person's voice and sounds may be heard in a channel now. */
export const mayBeHeardIn = (community: Community, channelId: string, userId: string, now: number) =>
  community.get(silenced, userId)?.muted !== true &&
  (presentRights(community, channelId, userId, now) & ChannelRight.speak) !== 0

const place = { communityId: field(1, text), channelId: field(2, text) }
const voiceState = { muted: field(3, bool), deafened: field(4, bool) }

/** Enters a voice channel, and leaves any other one. Asked again for the same channel, the node returns a new ticket. */
export const enterVoice = nodeOperation(
  1100,
  'enterVoice',
  { ...place, ...voiceState },
  growing({ ticket: field(1, text), seat: field(2, u32) }),
)

export const leaveVoice = nodeOperation(1101, 'leaveVoice', {}, growing({}))

/** Tells the node whether the person has muted or deafened themselves. */
export const showVoiceState = nodeOperation(1102, 'showVoiceState', voiceState, growing({}))
