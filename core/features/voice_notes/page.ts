/** Records voice messages, and plays them and other sound files. */
import * as core from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import type { OperationTable } from '../../../src/core_bridge/serve'
import { part } from '../../../src/platform/part'
import { soundLengthMs } from '../../../src/platform/sound_length'
import type { SealedFile } from '../../model/attached'
import { Microphone } from '../../page/media/microphone'
import { SoundPlayer, soundFileLengthMs } from '../../page/media/playback'
import { Recording } from '../../page/media/recording'
import type { MessagePlace } from '../../page/sealed_files'
import type { Session } from '../../page/session'
import { findMessage } from '../messages/page'
import { equipmentOf } from '../voice/equipment'
import { voiceOf } from '../voice/voice'

const notRecording = { active: false, elapsedMs: 0, levels: [], level: 0, error: '', done: false }

/**
 * Holds at most one microphone and one recording. `start` puts its microphone into the field
 * before it waits for anything, so whoever calls `cancel` or `start` in the meantime takes that
 * place away, and the waiting call notices it by comparing.
 */
class VoiceNoteRecorder {
  #microphone: Microphone | undefined
  #recording: Recording | undefined
  /**
   * Does nothing until `start` has taken the speakers, so `cancel` can call it without asking
   * whether there is something to give back.
   */
  #release = () => {}

  constructor(private readonly session: Session) {}

  get status() {
    return this.#recording?.status ?? notRecording
  }

  async start() {
    if (voiceOf(this.session).connection) throw new CoreError("You can't record a voice message during a call.")
    // Ends an earlier recording before a new one begins. An earlier `start` that is still waiting
    // finds another microphone in the field afterwards and gives up.
    this.cancel()
    const { speakers, settings } = equipmentOf(this.session)
    // the microphone's sound passes through their audio context
    if (!speakers) throw new CoreError('no microphone found')
    this.#release = speakers.use()
    // The callback looks the recording up when it runs. If the microphone fails before there is a
    // recording, it does nothing, and the error of `use` reaches the caller instead.
    const microphone = new Microphone(speakers.context, () => this.#recording?.fail("the microphone can't be opened"))
    this.#microphone = microphone
    const isCancelled = () => this.#microphone !== microphone
    // The choice of microphone is read from these settings below, so they have to be there first.
    await settings.loaded
    if (isCancelled()) return
    try {
      await microphone.use(settings.talking.microphone)
    } catch (error) {
      this.cancel()
      throw error
    }
    // `use` may take long, for example while the person is asked for permission. If they cancelled
    // meanwhile, the microphone is closed already and no recording may begin on it.
    if (!isCancelled()) this.#recording = new Recording(microphone.track)
  }

  /**
   * Takes the recording out of its field first, so that the `cancel` at the end closes the
   * microphone without discarding what `finish` returns. Without a recording the result is
   * undefined.
   */
  async stop() {
    const recording = this.#recording
    this.#recording = undefined
    try {
      return await recording?.finish()
    } finally {
      // closes the microphone
      this.cancel()
    }
  }

  cancel() {
    this.#recording?.cancel()
    this.#recording = undefined
    this.#microphone?.close()
    this.#microphone = undefined
    this.#release()
  }
}

const recorderOf = part((session: Session) => new VoiceNoteRecorder(session))
const playbackOf = part((session: Session) => new SoundPlayer(() => equipmentOf(session).speakers))

/** Returns a function that loads the sound of a voice message, or of one of the files of a message. */
const soundLoader = (session: Session, message: MessagePlace, fileIndex?: number) => {
  const place = session.channel(message.communityId, message.channelId)
  const { voice, files } = findMessage(place, message.messageId).content
  // Compares with undefined because 0 is a valid index, that of the first file.
  const sound: SealedFile | undefined = fileIndex === undefined ? voice : files[fileIndex]
  if (!sound) {
    throw new CoreError(
      fileIndex === undefined ? 'That voice message is no longer there.' : 'That file is no longer there.',
    )
  }
  return () => session.files.open(place.node, message, sound, 'file')
}

/**
 * Tells the player which sound is meant. A file adds its index: the voice message of a message has
 * the key `a/b/c`, its first file `a/b/c#0`.
 */
const clipKey = ({ communityId, channelId, messageId }: MessagePlace) => `${communityId}/${channelId}/${messageId}`

export const serveVoiceNotes = (table: OperationTable<Session>) => {
  table.serve(core.voiceRecordStart, (_args, session) => recorderOf(session).start())
  table.serve(core.voiceRecordStatus, (_args, session) => recorderOf(session).status)
  table.serve(core.voiceRecordStop, (_args, session) => recorderOf(session).stop())
  table.serve(core.voiceRecordCancel, (_args, session) => recorderOf(session).cancel())

  table.serve(core.voicePlay, ({ positionMs, speed, ...message }, session) =>
    playbackOf(session).play(clipKey(message), soundLoader(session, message), positionMs, speed),
  )
  table.serve(core.audioPlay, ({ fileIndex, positionMs, speed, ...message }, session) =>
    playbackOf(session).play(
      `${clipKey(message)}#${fileIndex}`,
      soundLoader(session, message, fileIndex),
      positionMs,
      speed,
    ),
  )
  // Tries to read the length from the bytes, and asks the page's player if that gives nothing. If
  // that fails too, the length is undefined, but an error while loading the file still reaches the
  // caller.
  table.serve(core.audioDuration, async ({ fileIndex, ...message }, session) => {
    const content = await soundLoader(session, message, fileIndex)()
    return soundLengthMs(content) ?? (await soundFileLengthMs(content).catch(() => undefined))
  })
  table.serve(core.voicePlayStatus, (_args, session) => playbackOf(session).status)
  table.serve(core.voicePlayPause, ({ paused }, session) => playbackOf(session).pause(paused))
  table.serve(core.voicePlaySeek, ({ positionMs }, session) => playbackOf(session).seek(positionMs))
  table.serve(core.voicePlaySpeed, ({ speed }, session) => playbackOf(session).speed(speed))
  table.serve(core.voicePlayStop, (_args, session) => playbackOf(session).stop())
}
