/** Who is in which voice channel, and what pages and nodes tell each other about it. */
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
  /** Names the person's packets. */
  seat: field(3, u32),
  muted: field(4, bool),
  deafened: field(5, bool),
})
export type Participant = Value<typeof Participant>

const VoiceRoom = growing({ guests: field(1, list(Participant)) })

/** Only the node itself says this: nobody has no right. */
const fromNode = { right: 0 }

/** Who is in a channel: told whenever that changes, and to every page that opens the channel. */
export const voiceRoom = signalKind(10, VoiceRoom, fromNode)

/** Somebody's stay is over though they didn't leave: told to their device. */
export const voiceEnded = signalKind(
  11,
  growing({
    /** The scope of the channel. */
    room: field(1, text),
    /** Empty when another of their devices took over. */
    reason: field(2, text),
    /** Where they are to go on. */
    movedTo: field(3, text),
    /** The moderator who did it. */
    by: field(4, text),
  }),
  fromNode,
)

/** What opens the sound of one stay: told to those who are shown in the channel, each by themselves. */
export const voiceKey = signalKind(
  12,
  growing({
    /** Its sender lacks the key of whoever gets this. */
    asks: field(2, bool),
    /** How far each of its streams had come some seconds ago: nothing from before is said now. */
    from: field(3, list(u32)),
    secret: field(4, SealedTo),
    /** Only the sender and this hearer have it: by this the hearer knows who speaks. */
    tagKey: field(5, SealedTo),
    /** Which of a packet's tags is this hearer's. */
    tagPlace: field(6, u32),
  }),
  { right: ChannelRight.connect, sealed: true },
)

/** Somebody plays a sound of the community to everybody in the channel. */
export const soundPlayed = signalKind(13, growing({ soundId: field(1, text) }), {
  right: ChannelRight.soundboard,
  sealed: true,
})

/** What people tell each other about a call in their conversation: "ring", "cancel", "accept", "decline" or "busy". */
export const callSignal = signalKind(14, growing({ what: field(1, text), callId: field(2, text) }), {
  right: ChannelRight.connect,
  sealed: true,
})

/** What moderators took from somebody in all voice channels of a community. */
export const silenced = kind(36, 'community', growing({ muted: field(1, bool), deafened: field(2, bool) }))

/** Whether anything that somebody says or plays may be heard there at this moment. */
export const mayBeHeardIn = (community: Community, channelId: string, userId: string, now: number) =>
  community.get(silenced, userId)?.muted !== true &&
  (presentRights(community, channelId, userId, now) & ChannelRight.speak) !== 0

const place = { communityId: field(1, text), channelId: field(2, text) }
const own = { muted: field(3, bool), deafened: field(4, bool) }

/** Enters a voice channel, leaving any other; asked again it gives a new ticket for the same place. */
export const enterVoice = nodeOperation(
  1100,
  'enterVoice',
  { ...place, ...own },
  growing({ ticket: field(1, text), seat: field(2, u32) }),
)

export const leaveVoice = nodeOperation(1101, 'leaveVoice', {}, growing({}))

/** What somebody in voice does to themselves. */
export const showVoiceState = nodeOperation(1102, 'showVoiceState', own, growing({}))
