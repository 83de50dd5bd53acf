/** Recording and playing voice messages and audio files. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, bytes, f64, list, nothing, optional, record, text, u32, unused, type Value } from '../wire'

export const VoiceMessageView = record('VoiceMessageView', {
  durationMs: u32, // length in milliseconds
  levels: bytes, // waveform, one level of 0 to 255 per bar
})
export type VoiceMessageView = Value<typeof VoiceMessageView>

export const VoicePlayView = record('VoicePlayView', {
  clipKey: text, // community, channel and message id joined with "/"; attachments add "#" and their index
  playing: bool, // the clip plays; false: paused
  unused3: unused(bool),
  ended: bool, // the clip has ended
  positionMs: u32, // current position in milliseconds
  durationMs: u32, // length of the clip in milliseconds
  speed: f64, // playback speed, 1.0 normal
  unused8: unused(text),
})
export type VoicePlayView = Value<typeof VoicePlayView>

export const VoiceRecordingStatusView = record('VoiceRecordingStatusView', {
  active: bool, // recording is under way
  elapsedMs: u32, // milliseconds recorded so far
  levels: list(f64), // levels so far from 0 to 1, oldest first
  level: f64, // current level, 0 to 1
  error: text, // error text when the recording failed; empty: none
  done: bool, // the recording ended by itself
})
export type VoiceRecordingStatusView = Value<typeof VoiceRecordingStatusView>

export const VoiceRecordingView = record('VoiceRecordingView', {
  audio: bytes, // the encoded recording
  durationMs: u32, // length in milliseconds
  levels: bytes, // waveform, one level of 0 to 255 per bar
})
export type VoiceRecordingView = Value<typeof VoiceRecordingView>

export const audioDuration = asyncOperation(
  10,
  { communityId: text, channelId: text, messageId: text, fileIndex: u32 },
  optional(u32),
)
export const audioPlay = asyncOperation(
  11,
  { communityId: text, channelId: text, messageId: text, fileIndex: u32, positionMs: u32, speed: f64 },
  nothing,
)
/** Returns the queued message's `localId`. */
export const queueVoiceNote = asyncOperation(
  218,
  {
    communityId: text,
    channelId: text,
    audio: bytes,
    durationMs: u32,
    levels: bytes,
    replyMessageId: optional(text),
    text: text, // shown where the recording can't be played
    fileName: text, // this core doesn't use it
  },
  text,
)
export const voicePlay = asyncOperation(
  382,
  { communityId: text, channelId: text, messageId: text, positionMs: u32, speed: f64 },
  nothing,
)
export const voicePlayPause = syncOperation(383, { paused: bool }, nothing)
export const voicePlaySeek = syncOperation(384, { positionMs: u32 }, nothing)
export const voicePlaySpeed = syncOperation(385, { speed: f64 }, nothing)
export const voicePlayStatus = syncOperation(386, {}, optional(VoicePlayView))
export const voicePlayStop = syncOperation(387, {}, nothing)
export const voiceRecordCancel = syncOperation(390, {}, nothing)
export const voiceRecordStart = asyncOperation(391, {}, nothing)
export const voiceRecordStatus = syncOperation(392, {}, VoiceRecordingStatusView)
export const voiceRecordStop = asyncOperation(393, {}, optional(VoiceRecordingView))
