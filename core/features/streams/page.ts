/** Serves cameras and shared screens in calls, and watching them. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { playingPrograms } from '../../../src/platform/program_sound'
import { bitsASecond } from '../../page/media/filming'
import { chooseEncoder } from '../../page/media/picture_format'
import type { Session } from '../../page/session'
import { voiceOf } from '../voice/voice'
import { ownCameraOf } from './camera'
import { picturesOf } from './in_call'
import { ownStreamOf } from './live'
import { loadStreamVolumes, setStreamVolume } from './volumes'

/**
 * The handlers look up the camera by session on each call, so one table can serve many sessions
 * without keeping state here.
 */
const serveCamera = (table: OperationTable<Session>) => {
  table.serve(core.cameraState, (_args, session) => ownCameraOf(session).state)
  // Anything but 'back' counts as the front camera, so a missing or unknown value still turns one
  // on.
  table.serve(core.cameraOn, ({ facing }, session) => ownCameraOf(session).turnOn(facing === 'back' ? 'back' : 'front'))
  table.serve(core.cameraOff, (_args, session) => ownCameraOf(session).turnOff())
}

const serveOwnStream = (table: OperationTable<Session>) => {
  // The wait for the volumes comes first: `Pictures.viewOf` reads them without waiting, and the
  // status is then the one after loading, not before.
  table.serve(core.streamStatus, async (_args, session) => {
    await loadStreamVolumes(session)
    return ownStreamOf(session).status
  })
  table.serve(core.streamChoice, (_args, session) => ownStreamOf(session).choice())
  table.serve(core.streamGoLive, ({ sourceId, ...choice }, session) => ownStreamOf(session).goLive(sourceId, choice))
  table.serve(core.streamChangeSource, ({ sourceId }, session) => ownStreamOf(session).changeSource(sourceId))
  table.serve(core.streamSetAudio, ({ audio }, session) => ownStreamOf(session).setAudio(audio))
  table.serve(core.streamStop, (_args, session) => ownStreamOf(session).stop())
  // if the system provides no sound, the stream's status says so
  table.serve(core.streamSoundSupported, () => true)
  // The rows exist only while something is shown and the voice connection is there. The microphone
  // then always has a row, but the sound has one only while it plays.
  table.serve(core.streamMixer, (_args, session) => {
    const { shown, sound } = ownStreamOf(session)
    const { connection, microphone } = voiceOf(session)
    if (!shown || !connection) return []
    return [{ rowId: 'mic', ...microphone }, ...(sound?.isPlaying ? [{ rowId: 'sound', ...sound.view }] : [])]
  })
  // A row other than 'mic' means the stream's sound. If that has gone since the rows were read,
  // the change is dropped without an error.
  table.serve(core.streamMixerSet, ({ rowId, volume, muted }, session) => {
    if (rowId === 'mic') voiceOf(session).setMicrophone(volume, muted)
    else ownStreamOf(session).sound?.set(volume, muted)
  })
  table.serve(core.streamPrograms, async () => (await playingPrograms()) ?? [])
  table.serve(core.streamSoundProgram, (_args, session) => ownStreamOf(session).program.programId)
  table.serve(core.streamSetProgram, (program, session) => ownStreamOf(session).setProgram(program))
}

const serveWatching = (table: OperationTable<Session>) => {
  // Both ways to watch end here. The caller gets back the texture number it passed in, but only
  // once `Pictures.watch` has finished, so a refusal reaches it as an error.
  const watch = async (streamId: number, texture: number, session: Session) => {
    const pictures = picturesOf(session)
    if (!pictures) throw new CoreError("Screen sharing isn't available in this call.")
    await pictures.watch(streamId, texture)
    return texture
  }
  table.serve(core.streamWatch, ({ streamId, textureId }, session) => watch(streamId, textureId, session))
  // a second window shares the textures of the first
  table.serve(core.streamShowInTexture, ({ streamId, engineHandle }, session) => watch(streamId, engineHandle, session))
  // Unlike watching, this does nothing outside a call, because there is nothing left to stop.
  table.serve(core.streamUnwatch, ({ streamId }, session) => picturesOf(session)?.unwatch(streamId))
  // The order matters: `followVolumes` reads the stored volumes back and applies them to the
  // streams being watched, so calling it first would apply the old ones. Outside a call the volume
  // is only stored.
  table.serve(core.streamSetVolume, async ({ userId, volume, muted }, session) => {
    await setStreamVolume(session, userId, volume, muted)
    picturesOf(session)?.followVolumes()
  })
}

/** The small picture within a stream, and the format in which this device would send one. */
const servePictureInPicture = (table: OperationTable<Session>) => {
  // The stream's own picture wins over the call's camera. With neither, the answer is undefined.
  table.serve(core.phonePip, (_args, session) => {
    const { size } = ownCameraOf(session)
    const cameraOfCall = size && { ...noSmallPicture, ...size }
    return ownStreamOf(session).pip ?? cameraOfCall
  })
  table.serve(core.phonePipHide, ({ smallHidden }, session) => ownStreamOf(session).scene?.hideSmall(smallHidden))
  // The scene takes the small picture's centre as fractions: x 380 in a width of 400 gives 0.95,
  // which `Scene` limits to 0.84, so the left edge lies at 0.70. A view without a size would give
  // NaN or Infinity, so it is ignored.
  table.serve(core.phonePipMove, ({ x, y, width, height }, session) => {
    // `x` and `y` are pixels of a view that has this size
    if (width > 0 && height > 0) ownStreamOf(session).scene?.moveSmall(x / width, y / height)
  })
  table.serve(core.phonePipSwap, (_args, session) => ownStreamOf(session).scene?.swap())
  // The answer doesn't wait for the camera, so a failure is only logged.
  table.serve(core.phoneFlip, (_args, session) => {
    // if the other camera isn't available, the picture stays as it is
    ownStreamOf(session).scene?.flip().catch(console.error)
  })
  table.serve(core.phonePlan, async ({ height, portrait, fps }) => {
    // `height` is the short side in both orientations: 720 gives a long side of 1280, and 480
    // gives 853 after rounding. Portrait only exchanges the two.
    const longSide = Math.round((height * 16) / 9)
    const size = portrait ? { width: height, height: longSide } : { width: longSide, height }
    const { codec, engine } = await chooseEncoder(size)
    return { mime: codec, encoder: engine, ...size, bitrate: bitsASecond, fps }
  })
  table.serve(core.phoneShare, (_args, session) => {
    const { canShare } = ownStreamOf(session)
    return { canShare, problem: canShare ? '' : "You can't share your screen in this channel." }
  })
}

/**
 * Stands in for a scene when only the call's camera is on; the camera's size is spread over it. It
 * may be declared below its use, because the handler reads it only when called.
 */
const noSmallPicture = {
  mode: 'camera',
  smallPicture: '',
  smallHidden: false,
  smallLeft: 0,
  smallTop: 0,
  smallWidth: 0,
  smallHeight: 0,
} as const

/**
 * Registers the handlers and starts nothing itself: cameras, streams and connections are touched
 * only when an operation is asked for.
 */
export const serveStreams = (table: OperationTable<Session>) => {
  serveCamera(table)
  serveOwnStream(table)
  serveWatching(table)
  servePictureInPicture(table)
}
