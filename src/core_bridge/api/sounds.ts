/** Sound cues, the soundboard, presence and latency. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, list, nothing, optional, record, text, u32, type Value } from '../wire'
import { EmojiItemView } from './emoji'

export const SoundboardView = record('SoundboardView', {
  sounds: list(EmojiItemView), // the community's sounds
  canPlay: bool, // the user may play sounds now
  whyNot: text, // "no_call", "unsupported", "muted" or another word
  waitMs: u32, // milliseconds until the next sound may be played; 0: now
})
export type SoundboardView = Value<typeof SoundboardView>

export const SoundboardSettingsView = record('SoundboardSettingsView', {
  volume: f64, // volume of soundboard sounds, 0.0 to 1.0
  muted: bool, // soundboard sounds are not heard
})
export type SoundboardSettingsView = Value<typeof SoundboardSettingsView>

export const StatusView = record('StatusView', {
  userId: text, // the person's id
  status: text, // "online", "idle", "dnd" or "invisible"
})
export type StatusView = Value<typeof StatusView>

export const LatencyView = record('LatencyView', {
  heading: text, // first line of the tooltip, naming the connection
  latestMs: optional(f64), // latest round trip in milliseconds; absent: none
  averageMs: optional(f64), // average round trip in milliseconds; absent: none
  lossPercent: f64, // packet loss in percent
  unused5: u32,
})
export type LatencyView = Value<typeof LatencyView>

export const latency = asyncOperation(146, { communityId: optional(text) }, LatencyView)
export const playCue = syncOperation(207, { cue: text }, nothing)
export const previewSound = syncOperation(212, { cue: text, volume: f64 }, nothing)
export const setIdle = asyncOperation(273, { idle: bool }, nothing)
export const setSoundCues = syncOperation(286, { cues: list(text), volume: f64 }, nothing)
export const setSoundboardSettings = asyncOperation(287, { volume: f64, muted: bool }, nothing)
export const setSoundboardVolume = asyncOperation(288, { userId: text, volume: f64 }, nothing)
export const soundboard = asyncOperation(295, {}, SoundboardView)
export const soundboardPlay = asyncOperation(296, { soundId: text }, nothing)
export const soundboardSettings = asyncOperation(298, {}, SoundboardSettingsView)
export const soundboardVolume = asyncOperation(299, { userId: text }, f64)
export const statuses = asyncOperation(305, {}, list(StatusView))
