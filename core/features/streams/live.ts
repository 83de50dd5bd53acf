/** The person's own screen share in a call: starts and stops it, and changes what it shows and its sound. */

import {
  type PlayingProgramView,
  StreamChoiceView,
  type StreamSound,
  type StreamStatusView,
} from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { named } from '../../../src/core_bridge/wire'
import { part } from '../../../src/platform/part'
import { recordPrograms } from '../../../src/platform/program_sound'
import { setOwnTrack } from '../../../src/platform/textures'
import type { Bytes } from '../../model/keys'
import type { Filming } from '../../page/media/filming'
import { SharedSound } from '../../page/media/shared_sound'
import { SoundSender } from '../../page/media/sound_sender'
import { type GateSettings, VoiceGate } from '../../page/media/voice_gate'
import type { Session } from '../../page/session'
import { StoredSetting } from '../../page/stored_setting'
import { Stream } from '../../protocol/media'
import { equipmentOf } from '../voice/equipment'
import { voiceOf } from '../voice/voice'
import { picturesOf } from './in_call'
import { mayShareAt } from './pictures'
import { Scene } from './scene'
import type { Arranger, ShownPicture } from './shown_picture'

const initialChoice: StreamChoiceView = { fps: 30, height: 1080, encoder: '', audio: 'desktop' }

const everythingButSilence: GateSettings = { thresholdDb: -90, pushToTalk: false, releaseMs: 0 }

const noSound = "The sound can't be shared. The picture goes on without it."

interface Live {
  readonly filming: Filming
  /** Undefined if this browser has no sound. */
  readonly sound: SharedSound | undefined
  readonly startedAt: number
  shown: ShownPicture
}

class OwnStream {
  #live: Live | undefined
  readonly #choice: StoredSetting<StreamChoiceView>
  /** Counts calls of `goLive` and `stop`. A stream takes time to start, and only the latest call counts then. */
  #calls = 0
  /** The same for `shareSound`. */
  #soundCalls = 0
  #notice = ''
  /** The chosen program, if the sound of a single one is shared. */
  program: PlayingProgramView = { programId: 0, name: '' }
  /** The studio while it is open: it arranges what the stream shows. */
  arranger: Arranger | undefined

  constructor(private readonly session: Session) {
    this.#choice = new StoredSetting(session.store, 'streams:choice', named(StreamChoiceView), initialChoice)
  }

  async choice() {
    await this.#choice.loaded
    return this.#choice.current
  }

  async goLive(sourceId: string, choice: StreamChoiceView) {
    const pictures = picturesOf(this.session)
    if (!pictures) throw new CoreError("You're not in a voice channel.")
    const call = ++this.#calls
    this.#notice = ''
    const shown = await this.#open(sourceId, choice)
    if (!shown) return
    if (call !== this.#calls || pictures.ended) return shown.release()
    try {
      const filming = await pictures.share(Stream.screen, shown.track, choice)
      if (call !== this.#calls) {
        filming.dispose()
        return shown.release()
      }
      const sound = this.#openSound(filming)
      const live = { filming, sound, startedAt: performance.now(), shown }
      const before = this.#live
      this.#live = live
      before?.filming.dispose()
      filming.own(() => this.#end(live))
      // `problem` is empty if the person has clicked "Stop sharing" in the browser's bar
      filming.onEnded = (problem) => {
        filming.dispose()
        this.#notice = problem
      }
      this.#followTrack(live)
    } catch (error) {
      shown.release()
      throw error
    }
    await this.#choice.change(choice)
    await this.shareSound()
  }

  async changeSource(sourceId: string) {
    if (this.arranger) {
      await this.arranger.choose(sourceId)
      return this.shareSound()
    }
    const live = this.#running
    const shown = await this.#open(sourceId, this.#choice.current)
    if (!shown) return
    if (live !== this.#live) return shown.release()
    await this.show(shown)
  }

  /** Replaces the picture of the running stream. */
  async show(shown: ShownPicture) {
    const live = this.#running
    const before = live.shown
    live.shown = shown
    live.filming.use(shown.track)
    this.#followTrack(live)
    before.release()
    await this.shareSound()
  }

  async setAudio(audio: StreamSound) {
    await this.#choice.change({ audio })
    await this.shareSound()
  }

  setProgram(program: PlayingProgramView) {
    this.program = program
    if (this.#live && this.#choice.current.audio === 'app') void this.shareSound()
  }

  stop() {
    this.#calls++
    this.#notice = ''
    this.#live?.filming.dispose()
  }

  get sound() {
    return this.#live?.sound
  }

  get kbitASecond() {
    return this.#live?.filming.kbitASecond ?? 0
  }

  get shown() {
    return this.#live?.shown
  }

  /** Undefined while the studio arranges the picture. */
  get scene() {
    return this.shown instanceof Scene ? this.shown : undefined
  }

  /** Where the small picture lies within the stream. */
  get pip() {
    const { width, height } = this.#live?.filming.size ?? {}
    return this.scene?.view(width ?? 0, height ?? 0)
  }

  get status(): StreamStatusView {
    const { session } = this
    const { place } = voiceOf(session)
    const pictures = picturesOf(session)
    const live = this.#live
    const { filming } = live ?? {}
    const { height, fps } = filming?.quality ?? this.#choice.current
    return {
      streamingAvailable: place !== undefined,
      canShare: this.canShare,
      watchProblem: '', // streams can always be watched
      live: live !== undefined,
      liveMs: live ? Math.round(performance.now() - live.startedAt) : 0,
      viewers: pictures?.viewersOf(Stream.screen) ?? 0,
      fps,
      height,
      sourceId: live?.shown.source ?? '',
      encoder: filming?.encoderChoice?.codec ?? '',
      encoderDetail: filming?.encoderChoice?.engine ?? '',
      streams: pictures?.streams.map((stream) => pictures.viewOf(stream)) ?? [],
      notice: live?.shown.problem || filming?.problem || this.#notice,
      audio: this.#choice.current.audio,
    }
  }

  get canShare() {
    const { place } = voiceOf(this.session)
    return place !== undefined && mayShareAt(this.session, place)
  }

  get #running() {
    if (!this.#live) throw new CoreError("You're not sharing your screen.")
    return this.#live
  }

  /** Returns undefined if the person has closed the picker. */
  async #open(sourceId: string, choice: StreamChoiceView): Promise<ShownPicture | undefined> {
    if (this.arranger) return this.arranger.show(sourceId)
    return Scene.open(sourceId || 'screen', choice, choice.audio !== 'off')
  }

  /** Shows the person their own stream, and continues with the new track whenever `shown` replaces it. */
  #followTrack({ shown, filming }: Live) {
    setOwnTrack('stream', shown.track)
    shown.onChange = () => {
      filming.use(shown.track)
      setOwnTrack('stream', shown.track)
    }
  }

  #openSound(filming: Filming) {
    const { speakers } = equipmentOf(this.session)
    if (!speakers) return undefined
    const releaseSpeakers = speakers.use()
    filming.own(releaseSpeakers)
    const sound = new SharedSound(speakers.context)
    const send = (packet: Bytes) => picturesOf(this.session)?.sendSound(packet)
    const sender = new SoundSender(sound.track, new VoiceGate(everythingButSilence), send, (error) => {
      console.error(error)
      this.#notice = noSound
    })
    filming.own(() => {
      sender.stop()
      sound.dispose()
    })
    return sound
  }

  /** Puts the chosen sound into the stream. */
  async shareSound() {
    const live = this.#live
    if (!live?.sound) return
    const call = ++this.#soundCalls
    const { audio } = this.#choice.current
    const track = audio === 'off' ? undefined : await this.#record(live.shown, audio)
    if (call !== this.#soundCalls || live !== this.#live) return track?.stop()
    live.sound.play(track)
    this.#notice = audio !== 'off' && !track ? noSound : ''
  }

  /**
   * The sound to share: that of the captured screen, or that of this computer's programs. It is a copy, so that it can be
   * stopped.
   */
  async #record({ sound, source }: ShownPicture, audio: StreamSound) {
    if (audio === 'desktop') return sound?.clone() ?? recordPrograms()
    if (this.program.programId) return recordPrograms(this.program.programId)
    // the sound of a whole screen has all programs in it, not a single one
    return source.startsWith('screen') ? undefined : sound?.clone()
  }

  #end(live: Live) {
    if (this.#live === live) {
      this.#live = undefined
      setOwnTrack('stream', undefined)
    }
    live.shown.release()
  }
}

export const ownStreamOf = part((session: Session) => new OwnStream(session))
