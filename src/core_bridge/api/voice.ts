/** Voice channels and calls: joining, who is there, and moderation. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, list, nothing, optional, record, text, u8, u32, unused, type Value } from '../wire'

export const VoicePersonView = record('VoicePersonView', {
  userId: text,
  name: text,
  muted: bool, // muted their own microphone
  deafened: bool, // deafened their own sound
  speaking: bool, // is speaking now
  isSelf: bool, // the person is the user
  volume: f64, // how loud the user hears the person, 1.0 normal
  live: bool, // shares a screen or other stream
  camera: bool, // camera is on
  games: u8, // number of game tables the person plays at
  serverMuted: bool, // muted by a moderator
  serverDeafened: bool, // deafened by a moderator
  canMove: bool, // the user may move or disconnect the person
  canMute: bool, // the user may mute the person for everyone
  canDeafen: bool, // the user may deafen the person for everyone
})
export type VoicePersonView = Value<typeof VoicePersonView>

export const VoiceStatusView = record('VoiceStatusView', {
  inVoice: bool, // the user is in a voice channel or a call
  communityId: text, // community or conversation of that channel
  channelId: text,
  people: list(VoicePersonView), // the people in it, the user included
  selfMuted: bool, // the user muted the microphone
  deafened: bool, // the user deafened the sound
  pushToTalk: bool, // push-to-talk is on
  unused8: unused(bool),
  problem: text, // problem text, shown translated; empty: none
  endReason: text, // error text when voice ended; empty: it did not end
  connecting: bool, // the application is connecting to the channel
  afk: bool, // the user was moved to the AFK channel
  silentMs: u32, // milliseconds since the user's own voice was last heard
  serverMuted: bool, // muted by a moderator
  serverDeafened: bool, // deafened by a moderator
  movedChannelId: text, // voice channel to which a moderator moved the user; empty: not moved
  moderatorName: text, // who moved or disconnected the user; may be empty
})
export type VoiceStatusView = Value<typeof VoiceStatusView>

export const VoiceRoomView = record('VoiceRoomView', {
  channelId: text,
  people: list(VoicePersonView),
})
export type VoiceRoomView = Value<typeof VoiceRoomView>

export const VoiceLevelView = record('VoiceLevelView', {
  userId: text,
  level: f64, // loudness, 0.0 silent to 1.0 loudest
})
export type VoiceLevelView = Value<typeof VoiceLevelView>

export const setUserVolume = asyncOperation(292, { userId: text, volume: f64 }, nothing)
export const voiceDisconnectMember = asyncOperation(374, { communityId: text, userId: text }, nothing)
/** Whether the application may capture keys itself, for push-to-talk and the like. */
export const voiceFeatureFlag = asyncOperation(375, {}, bool, { canFail: false })
export const voiceJoin = asyncOperation(376, { communityId: text, channelId: text }, nothing)
export const voiceLeave = syncOperation(377, {}, nothing)
export const voiceLevels = syncOperation(378, {}, list(VoiceLevelView))
export const voiceMoveMember = asyncOperation(380, { communityId: text, userId: text, channelId: text }, nothing)
export const voicePushToTalk = syncOperation(388, { pressed: bool }, nothing)
export const voiceRooms = asyncOperation(395, { communityId: text }, list(VoiceRoomView))
export const voiceSetDeafened = syncOperation(396, { deafened: bool }, nothing)
export const voiceSetMuted = syncOperation(397, { muted: bool }, nothing)
export const voiceSetServerState = asyncOperation(
  398,
  { communityId: text, userId: text, serverMuted: optional(bool), serverDeafened: optional(bool) },
  nothing,
)
export const voiceStatus = asyncOperation(400, {}, VoiceStatusView)
