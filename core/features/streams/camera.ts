/** The person's own camera in a call. */
import type { CallCameraView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { part } from '../../../src/platform/part'
import { setOwnTrack } from '../../../src/platform/textures'
import { type Facing, filmWithCamera } from '../../page/media/capture'
import type { Filming } from '../../page/media/filming'
import type { Session } from '../../page/session'
import { Stream } from '../../protocol/media'
import { voiceOf } from '../voice/voice'
import { picturesOf } from './in_call'
import { ownStreamOf } from './live'

/**
 * Requested from the camera and for the stream, and shown in `state` while no camera is on.
 */
const quality = { height: 720, fps: 30 }

/**
 * A change of camera replaces `media` but keeps `filming`, so the stream itself goes on.
 */
interface RunningCamera {
  readonly media: MediaStream
  readonly filming: Filming
}

class OwnCamera {
  #running: RunningCamera | undefined
  #facing: Facing = 'front'
  #problem = ''
  /** Counts calls of `turnOn` and `turnOff`. A camera takes time to open, and only the latest call counts then. */
  #calls = 0

  constructor(private readonly session: Session) {}

  /**
   * Turns the camera on, or changes to another one. The old camera runs until the new one has
   * taken over, so if the new one can't be opened, the old picture stays.
   */
  async turnOn(facing: Facing) {
    const pictures = picturesOf(this.session)
    if (!pictures) throw new CoreError("Cameras aren't available in this call.")
    const call = ++this.#calls
    const media = await filmWithCamera(facing, quality)
    const stopMedia = () => {
      for (const track of media.getTracks()) track.stop()
    }
    const [track] = media.getVideoTracks()
    // If `turnOff` ran while the camera was opening, `#calls` is 2 and `call` still 1, so the new
    // camera is released again.
    if (call !== this.#calls || pictures.ended || !track) return stopMedia()
    const before = this.#running
    try {
      before?.filming.use(track)
      const filming = before?.filming ?? (await pictures.share(Stream.camera, track, quality))
      // Only a first start waits in between, for `share`. So this never disposes the `filming` of
      // a camera that was already running.
      if (call !== this.#calls) {
        filming.dispose()
        return stopMedia()
      }
      this.#running = { media, filming }
      // A change of camera keeps the same `filming`, which has these handlers already.
      if (!before) {
        filming.own(() => this.#stop(filming))
        filming.onEnded = (problem) => this.#lost(problem || 'The camera stopped. Choose it again or another one.')
      }
    } catch (error) {
      stopMedia()
      throw error
    }
    for (const old of before?.media.getTracks() ?? []) old.stop()
    this.#facing = facing
    this.#problem = ''
    setOwnTrack('camera', track)
  }

  /**
   * Also cancels a `turnOn` that is still waiting, by raising `#calls`. Disposing leads to
   * `#stop`, which releases the camera and clears `#running`.
   */
  turnOff() {
    this.#calls++
    this.#problem = ''
    this.#running?.filming.dispose()
  }

  /** The real size of the picture, while the camera is on. */
  get size() {
    return this.#running?.filming.size
  }

  get state(): CallCameraView {
    const { place } = voiceOf(this.session)
    const { filming } = this.#running ?? {}
    const { height, fps } = filming?.quality ?? quality
    return {
      active: place !== undefined,
      allowed: ownStreamOf(this.session).canShare,
      reason: '', // if it isn't allowed, the screen has its own text for that
      on: filming !== undefined,
      facing: this.#facing,
      height,
      fps,
      encoder: filming?.encoderChoice?.codec ?? '',
      encoderDetail: filming?.encoderChoice?.engine ?? '',
      viewers: picturesOf(this.session)?.viewersOf(Stream.camera) ?? 0,
      nobodyWatching: filming !== undefined && !filming.isWatched,
      problem: this.#problem || (filming?.problem ?? ''),
    }
  }

  /**
   * Unlike `turnOff`, this leaves `#calls` alone, so a `turnOn` in progress can still finish, and
   * then clears the problem.
   */
  #lost(problem: string) {
    this.#running?.filming.dispose()
    this.#problem = problem
  }

  #stop(filming: Filming) {
    // Ignores a `filming` that is no longer the current one, so that it can't stop its successor's
    // camera.
    if (this.#running?.filming !== filming) return
    for (const track of this.#running.media.getTracks()) track.stop()
    this.#running = undefined
    setOwnTrack('camera', undefined)
  }
}

export const ownCameraOf = part((session: Session) => new OwnCamera(session))
