/** Settings of microphone, speakers and hotkeys, and their tests. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, list, nothing, oneOf, optional, record, text, u32, unused, type Value } from '../wire'

export const VoiceSettingsView = record('VoiceSettingsView', {
  inputDevice: text, // id of the chosen microphone; empty: system default
  outputDevice: text, // id of the chosen speakers; empty: system default
  inputDeviceName: text, // name of the chosen microphone
  outputDeviceName: text, // name of the chosen speakers
  inputVolume: f64, // microphone volume
  outputVolume: f64, // speaker volume
  profile: oneOf('custom', 'isolation', 'studio'),
  autoSensitivity: bool, // the input sensitivity is set automatically
  sensitivityDb: f64, // manual threshold from which the voice is sent, in decibels
  noise: oneOf('off', 'standard', 'strong'), // noise suppression
  echoCancellation: bool, // echo cancellation is on
  autoGain: bool, // automatic gain control is on
  pushToTalk: bool, // push-to-talk is on
  pttKey: text, // push-to-talk key; empty: none
  pttKeyLabel: text, // shown name of the push-to-talk key
  pttReleaseMs: u32, // how long the microphone stays on after the key is released, in milliseconds
  muteKey: text, // key that toggles mute; "portal:toggle-mute": held by the desktop
  muteKeyLabel: text, // shown name of the mute key
  deafenKey: text, // key that toggles deafen; "portal:toggle-deafen": held by the desktop
  deafenKeyLabel: text, // shown name of the deafen key
  waylandKeys: oneOf('desktop', 'own'), // who notices global keys: the desktop, or the application itself
  warnNoInput: bool, // warn when the microphone gives no sound
  confirmSwitch: bool, // ask before switching voice channels
  unused24: unused(bool),
  unused25: unused(text),
  unused26: unused(bool),
  unused27: unused(bool),
  unused28: unused(bool),
})
export type VoiceSettingsView = Value<typeof VoiceSettingsView>

export const VoiceDeviceView = record('VoiceDeviceView', {
  id: text,
  name: text,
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
  onlyInFront: bool, // the key only works while the application is in front
  mayForget: bool, // the desktop may forget the key after a restart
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
export const voiceMeter = syncOperation(379, {}, VoiceMeterView)
export const voiceSettings = asyncOperation(399, {}, VoiceSettingsView)
export const voiceSystemKey = asyncOperation(401, {}, VoiceSystemKeyView, { canFail: false })
/** Asks the desktop to hold the keys for mute and deafen. Not in this core, which notices keys itself. */
export const voiceSystemToggles = asyncOperation(402, {}, nothing)
export const voiceTestSpeakers = asyncOperation(403, {}, nothing)
export const voiceTestStart = asyncOperation(404, {}, nothing)
export const voiceTestStop = syncOperation(405, {}, nothing)
