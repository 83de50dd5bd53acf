/**
 * Streams: choosing a source, going live, watching, and the volume mixer. A texture is a number that stands for a picture on the
 * screen (`src/platform/textures.ts`).
 */
import { asyncOperation, syncOperation } from '../operations'
import {
  bool,
  bytes,
  f64,
  i64,
  list,
  nothing,
  oneOf,
  optional,
  record,
  text,
  u32,
  u64,
  unused,
  type Value,
} from '../wire'

/** The sound that a shared screen is sent with. */
export const StreamSound = oneOf('off', 'app', 'desktop')
export type StreamSound = Value<typeof StreamSound>

export const StreamView = record('StreamView', {
  id: u32,
  userId: text,
  name: text, // the person's name
  viewers: u32, // number of people who watch it
  ended: bool, // the stream has ended
  canWatch: bool, // the stream can be watched; turning false ends watching
  textureId: i64, // always -1: views choose the texture when they call `streamWatch`
  pictureCount: u64, // pictures received; above 0: there is something to show
  width: u32, // picture width in pixels
  height: u32, // picture height in pixels
  volume: f64, // how loud the user hears it, 0.0 to 1.0
  muted: bool, // the user muted it
  unused13: unused(u64),
  unused14: unused(f64),
  decoder: text, // the codec's name
  problem: text, // problem shown translated instead of the picture; empty: none
  camera: bool, // it is a call camera, not a shared screen
  hardwareDecoded: bool, // decoded in hardware; false: in software
  decoderDetail: text, // name of the decoder in use; empty: unknown
})
export type StreamView = Value<typeof StreamView>

export const StreamStatusView = record('StreamStatusView', {
  streamingAvailable: bool, // the call offers watching and sharing streams
  canShare: bool, // this device can share in the call
  watchProblem: text, // why streams can't be watched now; empty: they can
  live: bool, // the user's own stream is live
  liveMs: u64, // how long it has been live, in milliseconds
  viewers: u32, // number of people who watch it
  fps: u32, // its frames per second
  height: u32, // its picture height in pixels
  sourceId: text, // what it shows: source id, or the phone's mode
  encoder: text, // the codec's name; may be empty
  encoderDetail: text, // name of the encoder in use
  streams: list(StreamView), // the streams in the call
  notice: text, // problem of the user's stream, shown translated; empty: none
  unused14: unused(bool),
  audio: StreamSound,
  unused16: unused(bool),
  unused17: unused(bool),
})
export type StreamStatusView = Value<typeof StreamStatusView>

export const StreamChoiceView = record('StreamChoiceView', {
  fps: u32, // frames per second
  height: u32, // picture height in pixels
  encoder: text, // preferred encoder, passed on when going live; empty: automatic
  audio: StreamSound,
  unused5: unused(bool),
})
export type StreamChoiceView = Value<typeof StreamChoiceView>

export const MixerRowView = record('MixerRowView', {
  rowId: text, // "mic": the microphone; "sound": the sound of what is shared
  levelDb: f64, // current level in decibels
  volume: f64, // volume, 0.0 to 1.0
  muted: bool, // the source is muted
})
export type MixerRowView = Value<typeof MixerRowView>

export const PlayingProgramView = record('PlayingProgramView', {
  programId: u32,
  name: text,
})
export type PlayingProgramView = Value<typeof PlayingProgramView>

export const StreamSourceView = record('StreamSourceView', {
  sourceId: text, // begins with "screen:", "window:" or "portal:"
  kind: oneOf('screen', 'window'),
  title: text, // the window's title
  screenNumber: u32,
  width: u32, // the screen's width in pixels
  height: u32, // the screen's height in pixels
  isGame: bool, // the window belongs to a game
})
export type StreamSourceView = Value<typeof StreamSourceView>

export const streamChangeSource = asyncOperation(307, { sourceId: text }, nothing)
export const streamChoice = asyncOperation(309, {}, StreamChoiceView)
export const streamGoLive = asyncOperation(
  312,
  { sourceId: text, fps: u32, height: u32, audio: StreamSound, unused5: unused(bool), encoder: text },
  nothing,
)
export const streamMixer = syncOperation(317, {}, list(MixerRowView))
export const streamMixerSet = syncOperation(318, { rowId: text, volume: f64, muted: bool }, nothing)
export const streamPrograms = asyncOperation(319, {}, list(PlayingProgramView), { canFail: false })
/** Whether the user has to choose the screen or window again after applying a studio setup. */
export const streamRestoreLimited = syncOperation(320, {}, bool)
export const streamSetAudio = asyncOperation(322, { audio: StreamSound, unused2: unused(bool) }, nothing)
/** Chooses the program whose sound the stream has with "app". */
export const streamSetProgram = syncOperation(323, { programId: u32, name: text }, nothing)
export const streamSetVolume = asyncOperation(324, { userId: text, volume: f64, muted: bool }, nothing)
/** The same as `streamWatch`, for a second window. `engineHandle` is the texture. */
export const streamShowInTexture = asyncOperation(325, { streamId: u32, engineHandle: i64 }, i64)
/** The `programId` that `streamSetProgram` chose; 0: none. */
export const streamSoundProgram = syncOperation(326, {}, u32)
export const streamSoundSupported = syncOperation(327, {}, bool)
export const streamSources = asyncOperation(328, {}, list(StreamSourceView), { canFail: false })
export const streamStatus = asyncOperation(329, {}, StreamStatusView)
export const streamStop = syncOperation(330, {}, nothing)
export const streamThumbnail = asyncOperation(331, { sourceId: text }, optional(bytes), { canFail: false })
export const streamUnwatch = syncOperation(332, { streamId: u32 }, nothing)
/** Shows a stream in a texture, and returns that texture. */
export const streamWatch = asyncOperation(335, { streamId: u32, textureId: i64 }, i64)
