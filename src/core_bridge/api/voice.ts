/** Being in a voice channel or a call. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, list, nothing, optional, record, text, u8, u32, type Value } from '../wire'

export const VoicePersonView = record('VoicePersonView', {
  userId: text, // the person's id
  name: text, // name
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
  channelId: text, // the voice channel
  people: list(VoicePersonView), // the people in it, the user included
  selfMuted: bool, // the user muted the microphone
  deafened: bool, // the user deafened the sound
  pushToTalk: bool, // push-to-talk is on
  unused8: bool, // not read; true while a join is under way
  problem: text, // problem text, shown translated; empty: none
  endReason: text, // error text when voice ended; empty: it did not end
  connecting: bool, // the connection is being made
  afk: bool, // the user was moved to the away channel
  silentMs: u32, // milliseconds since the user's own voice was last heard
  serverMuted: bool, // muted by a moderator
  serverDeafened: bool, // deafened by a moderator
  movedChannelId: text, // voice channel to which a moderator moved the user; empty: not moved
  moderatorName: text, // who moved or disconnected the user; may be empty
})
export type VoiceStatusView = Value<typeof VoiceStatusView>

export const VoiceRoomView = record('VoiceRoomView', {
  channelId: text, // the voice channel
  people: list(VoicePersonView), // the people in it
})
export type VoiceRoomView = Value<typeof VoiceRoomView>

export const VoiceLevelView = record('VoiceLevelView', {
  userId: text, // the person's id
  level: f64, // loudness, 0.0 silent to 1.0 loudest
})
export type VoiceLevelView = Value<typeof VoiceLevelView>

export const VoiceSettingsView = record('VoiceSettingsView', {
  inputDevice: text, // id of the chosen microphone; empty: system default
  outputDevice: text, // id of the chosen speakers; empty: system default
  inputDeviceName: text, // name of the chosen microphone
  outputDeviceName: text, // name of the chosen speakers
  inputVolume: f64, // microphone volume
  outputVolume: f64, // speaker volume
  profile: text, // "custom", "isolation" or "studio"
  autoSensitivity: bool, // the input sensitivity is set automatically
  sensitivityDb: f64, // manual threshold from which the voice is sent, in decibels
  noise: text, // noise suppression: "off", "standard" or "strong"
  echoCancellation: bool, // echo cancellation is on
  autoGain: bool, // automatic gain control is on
  pushToTalk: bool, // push-to-talk is on
  pttKey: text, // push-to-talk key; empty: none
  pttKeyLabel: text, // shown name of the push-to-talk key
  pttReleaseMs: u32, // how long sending goes on after release, in milliseconds
  muteKey: text, // key that toggles mute; "portal:toggle-mute": held by the desktop
  muteKeyLabel: text, // shown name of the mute key
  deafenKey: text, // key that toggles deafen; "portal:toggle-deafen": held by the desktop
  deafenKeyLabel: text, // shown name of the deafen key
  waylandKeys: text, // where global keys come from: "desktop" or "own"
  warnNoInput: bool, // warn when the microphone gives no sound
  confirmSwitch: bool, // ask before switching voice channels
  unused24: bool, // not read; saved back unchanged
  unused25: text, // not read; saved back unchanged
  unused26: bool, // not read; saved back unchanged
  unused27: bool, // not read; saved back unchanged
  unused28: bool, // not read; saved back unchanged
})
export type VoiceSettingsView = Value<typeof VoiceSettingsView>

export const setUserVolume = asyncOperation(292, { userId: text, volume: f64 }, nothing)
export const systemIdleMs = syncOperation(357, {}, optional(u32))
export const voiceJoin = asyncOperation(376, { communityId: text, channelId: text }, nothing)
export const voiceLeave = syncOperation(377, {}, nothing)
export const voiceLevels = syncOperation(378, {}, list(VoiceLevelView))
export const voiceRooms = asyncOperation(395, { communityId: text }, list(VoiceRoomView))
export const voiceSettings = asyncOperation(399, {}, VoiceSettingsView)
export const voiceStatus = asyncOperation(400, {}, VoiceStatusView)
