/** The application's own short sounds ("cues"), such as for a new message, and the soundboard of a call. */
import { asyncOperation, syncOperation } from '../operations'
import { bool, f64, list, nothing, oneOf, record, text, u32, type Value } from '../wire'
import { EmojiItemView } from './emoji'

export const SoundboardView = record('SoundboardView', {
  sounds: list(EmojiItemView), // the community's sounds
  canPlay: bool, // the user may play sounds now
  whyNot: oneOf('', 'no_call', 'unsupported', 'muted', 'no_permission'),
  waitMs: u32, // milliseconds until the next sound may be played; 0: now
})
export type SoundboardView = Value<typeof SoundboardView>

export const SoundboardSettingsView = record('SoundboardSettingsView', {
  volume: f64, // volume of soundboard sounds, 0.0 to 1.0
  muted: bool, // soundboard sounds are not heard
})
export type SoundboardSettingsView = Value<typeof SoundboardSettingsView>

export const playCue = syncOperation(207, { cue: text }, nothing)
export const previewSound = syncOperation(212, { cue: text, volume: f64 }, nothing)
/** Chooses the cues that `playCue` may play. It ignores all others. */
export const setSoundCues = syncOperation(286, { cues: list(text), volume: f64 }, nothing)
export const setSoundboardSettings = asyncOperation(287, { volume: f64, muted: bool }, nothing)
/** How loud the user hears the soundboard sounds that one person plays. */
export const setSoundboardVolume = asyncOperation(288, { userId: text, volume: f64 }, nothing)
export const soundboard = asyncOperation(295, {}, SoundboardView)
export const soundboardPlay = asyncOperation(296, { soundId: text }, nothing)
export const soundboardPreview = asyncOperation(297, { communityId: text, soundId: text }, nothing)
export const soundboardSettings = asyncOperation(298, {}, SoundboardSettingsView)
export const soundboardVolume = asyncOperation(299, { userId: text }, f64)
