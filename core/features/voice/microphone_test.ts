/** The microphone test: people hear themselves as others do, filtered, encoded and decoded. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { part } from '../../../src/platform/part'
import { Talking } from '../../page/media/talking'
import { Voice } from '../../page/media/voice'
import type { Session } from '../../page/session'
import { equipmentOf } from './equipment'

class MicrophoneTest {
  #running: { readonly talking: Talking; readonly voice: Voice } | undefined

  constructor(private readonly session: Session) {}

  get talking() {
    return this.#running?.talking
  }

  async start() {
    this.stop()
    const { speakers, settings } = equipmentOf(this.session)
    if (!speakers) throw new CoreError('no speakers found')
    const voice = new Voice(speakers)
    const talking = new Talking(speakers, settings.talkingWithoutKey, (packet) => voice.play(packet))
    this.#running = { talking, voice }
    try {
      await talking.open()
    } catch (error) {
      // otherwise the test would start as soon as a microphone is plugged in
      this.stop()
      throw error
    }
  }

  stop() {
    this.#running?.talking.stop()
    this.#running?.voice.close()
    this.#running = undefined
  }
}

export const microphoneTestOf = part((session: Session) => new MicrophoneTest(session))
