/**
 * Plays voice messages and sound files, one at a time. The core produces the sound. This class gets its position for the
 * message cards, and starts the next voice message when one has ended.
 */
import { observable, observableRef } from 'mobx'
import * as core from '../../core_bridge/core'
import { quietly } from '../../core_bridge/quietly'
import { errorText } from '../../l10n/errors'
import { tr } from '../../l10n/locales'
import { showNotice } from '../../toolkit/launchers'
import type { MessageIds } from '../messages/message_ids'

/** A voice message, or a sound file that is attached to a message. */
export interface Clip extends MessageIds {
  readonly fileIndex?: number
}

const tickEveryMs = 100
/** Shorter sound files are always played at normal speed. */
export const minLengthForSpeedMs = 30_000

const speeds = [1, 1.5, 2] as const

/** The core's name for a clip. */
const keyOf = ({ communityId, channelId, messageId, fileIndex }: Clip) =>
  `${communityId}/${channelId}/${messageId}${fileIndex === undefined ? '' : `#${fileIndex}`}`

class Playback {
  /** Undefined while nothing is played. */
  @observableRef private accessor state: core.VoicePlayView | undefined = undefined
  @observable private accessor startingKey: string | undefined = undefined
  @observable accessor speed: number = 1
  /** Why a file couldn't be played, until it is tried again. */
  readonly #errors = observable.map<string, string>()
  /** The lengths of sound files, in milliseconds. */
  readonly #lengths = observable.map<string, number>()
  readonly #fetching = new Set<string>()
  #clip: Clip | undefined
  #timer: ReturnType<typeof setInterval> | undefined
  /** Returns the voice message to play after another one. Set by the home screen. */
  nextAfter: (clip: Clip) => Clip | undefined = () => undefined

  /** The state of a clip; undefined unless it is being played or is paused. */
  current(clip: Clip) {
    return this.state?.clipKey === keyOf(clip) ? this.state : undefined
  }

  isStarting(clip: Clip) {
    return this.startingKey === keyOf(clip)
  }

  errorOf(clip: Clip) {
    return this.#errors.get(keyOf(clip))
  }

  lengthOf(clip: Clip) {
    return this.#lengths.get(keyOf(clip))
  }

  async play(clip: Clip, positionMs = 0) {
    const key = keyOf(clip)
    this.startingKey = key
    this.#errors.delete(key)
    try {
      await this.#begin(clip, positionMs)
      this.#clip = clip
    } catch (error) {
      if (clip.fileIndex === undefined) showNotice(tr.voiceMessagePlayFailed(errorText(error)))
      else this.#errors.set(key, errorText(error))
    }
    // race: another clip may have been started in the meantime
    if (this.startingKey === key) this.startingKey = undefined
    this.#timer ??= setInterval(() => this.#tick(), tickEveryMs)
    this.#tick()
  }

  toggle(clip: Clip) {
    const current = this.current(clip)
    if (!current || current.ended) return this.play(clip)
    core.voicePlayPause({ paused: current.playing })
    this.#tick()
  }

  seek(clip: Clip, positionMs: number) {
    const position = Math.max(0, Math.round(positionMs))
    const current = this.current(clip)
    if (!current || current.ended) return this.play(clip, position)
    core.voicePlaySeek({ positionMs: position })
    this.#tick()
  }

  cycleSpeed() {
    const current = this.state?.speed ?? this.speed
    this.speed = speeds.find((speed) => speed > current) ?? speeds[0]
    core.voicePlaySpeed({ speed: this.speed })
    this.#tick()
  }

  /** Gets the length of a sound file from the core. */
  async fetchDuration({ fileIndex = 0, ...message }: Clip) {
    const key = keyOf({ ...message, fileIndex })
    if (this.#lengths.has(key) || this.#fetching.has(key)) return
    this.#fetching.add(key)
    const length = await quietly(core.audioDuration({ ...message, fileIndex }))
    if (length && !this.#lengths.has(key)) this.#lengths.set(key, length)
    this.#fetching.delete(key)
  }

  stop() {
    if (this.#timer === undefined) return
    core.voicePlayStop()
    this.#tick()
  }

  #begin({ fileIndex, communityId, channelId, messageId }: Clip, positionMs: number) {
    const message = { communityId, channelId, messageId }
    if (fileIndex === undefined) return core.voicePlay({ ...message, positionMs, speed: this.speed })
    const isLong = (this.lengthOf({ ...message, fileIndex }) ?? 0) >= minLengthForSpeedMs
    return core.audioPlay({ ...message, fileIndex, positionMs, speed: isLong ? this.speed : 1 })
  }

  #tick() {
    const state = core.voicePlayStatus()
    const isFile = state?.clipKey.includes('#')
    if (state && isFile && state.durationMs > 0) this.#lengths.set(state.clipKey, state.durationMs)
    if (state && !state.ended) {
      this.state = state
      return
    }
    this.state = undefined
    // another clip is about to start, so the timer goes on
    if (this.startingKey !== undefined) return
    clearInterval(this.#timer)
    this.#timer = undefined
    if (!state) return
    core.voicePlayStop()
    const ended = this.#clip
    const next = ended && ended.fileIndex === undefined && this.nextAfter(ended)
    if (next) this.play(next)
  }
}

export const VoicePlayback = new Playback()
