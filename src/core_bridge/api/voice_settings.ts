/** Microphone, speakers, keys and tests, and moderation in voice. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, list, nothing, optional, record, text, type Value } from '../wire'
import { VoiceSettingsView } from './voice'

export const VoiceDeviceView = record('VoiceDeviceView', {
  id: text, // own id of the device
  name: text, // name
})
export type VoiceDeviceView = Value<typeof VoiceDeviceView>

export const VoiceDevicesView = record('VoiceDevicesView', {
  inputDevices: list(VoiceDeviceView), // microphones
  outputDevices: list(VoiceDeviceView), // speakers
  defaultInputName: text, // name of the system's default microphone; may be empty
  defaultOutputName: text, // name of the system's default speakers; may be empty
})
export type VoiceDevicesView = Value<typeof VoiceDevicesView>

export const VoiceKeyView = record('VoiceKeyView', {
  key: text, // the key or mouse button as stored
  label: text, // its shown name
})
export type VoiceKeyView = Value<typeof VoiceKeyView>

export const VoiceSystemKeyView = record('VoiceSystemKeyView', {
  heldByDesktop: bool, // the desktop holds the global shortcuts
  triggerLabel: text, // the desktop's key for push-to-talk as text; empty: none bound
  onlyInFront: bool, // note: the key only works while the application is in front
  mayForget: bool, // note: the desktop may forget the key after a restart
  canChooseMode: bool, // the user may choose between desktop shortcuts and own key capture
})
export type VoiceSystemKeyView = Value<typeof VoiceSystemKeyView>

export const VoiceMeterView = record('VoiceMeterView', {
  levelDb: f64, // microphone level in decibels, -100 silent to 0
  thresholdDb: f64, // level from which the voice is sent; -100: none
  voiceDetected: bool, // voice is being detected
})
export type VoiceMeterView = Value<typeof VoiceMeterView>

export const setVoiceSettings = asyncOperation(294, { settings: VoiceSettingsView }, nothing)
export const voiceCaptureKey = asyncOperation(372, {}, optional(VoiceKeyView))
export const voiceDevices = asyncOperation(373, {}, VoiceDevicesView)
export const voiceDisconnectMember = asyncOperation(374, { communityId: text, userId: text }, nothing)
export const voiceFeatureFlag = asyncOperation(375, {}, bool, { fails: false })
export const voiceMeter = syncOperation(379, {}, VoiceMeterView)
export const voiceMoveMember = asyncOperation(380, { communityId: text, userId: text, channelId: text }, nothing)
export const voicePushToTalk = syncOperation(388, { pressed: bool }, nothing)
export const voiceSetDeafened = syncOperation(396, { deafened: bool }, nothing)
export const voiceSetMuted = syncOperation(397, { muted: bool }, nothing)
export const voiceSetServerState = asyncOperation(
  398,
  { communityId: text, userId: text, serverMuted: optional(bool), serverDeafened: optional(bool) },
  nothing,
)
export const voiceSystemKey = asyncOperation(401, {}, VoiceSystemKeyView, { fails: false })
export const voiceSystemToggles = asyncOperation(402, {}, nothing)
export const voiceTestSpeakers = asyncOperation(403, {}, nothing)
export const voiceTestStart = asyncOperation(404, {}, nothing)
export const voiceTestStop = syncOperation(405, {}, nothing)
