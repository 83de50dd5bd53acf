/** Where everything is heard that people say and play: one way out for all, at one volume, on the device they chose. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { longestSoundMs, soundLengthMs } from '../../../src/platform/sound_length'

declare global {
  interface AudioContext {
    readonly sinkId: string | object
    setSinkId(device: string | { readonly type: 'none' }): Promise<void>
  }
}

/** A device by its name: its id is another one at each start. Empty for the system's own choice. */
export const deviceIdOf = async (kind: MediaDeviceKind, name: string) => {
  if (!name) return ''
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices.find((device) => device.kind === kind && device.label === name)?.deviceId ?? ''
}

/**
 * An open way out takes a part of the processor also in silence, and until it closes the browser forgets nothing that was
 * connected to it.
 */
const closeAfterMs = 10_000

export class Speakers {
  /** All of Opus and the noise filter work at this rate. */
  readonly context = new AudioContext({ sampleRate: 48_000, latencyHint: 'interactive' })
  readonly #master = this.context.createGain()
  readonly #follow = () => void this.chooseDevice(this.#device)
  #device = ''
  #users = 0
  #closing: ReturnType<typeof setTimeout> | undefined

  constructor() {
    this.#master.connect(this.context.destination)
    this.context.addEventListener('error', () => this.#goOnUnheard())
    navigator.mediaDevices.addEventListener('devicechange', this.#follow)
  }

  /** Nobody has used them for a while. */
  onUnused = () => {}

  /** Whoever plays or records for longer than a moment; the answer ends that. */
  use() {
    this.#users++
    this.stayOpen()
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      this.#users--
      this.stayOpen()
    }
  }

  /** For a moment, or for as long as somebody uses them. */
  stayOpen() {
    clearTimeout(this.#closing)
    if (this.#users === 0) this.#closing = setTimeout(() => this.onUnused(), closeAfterMs)
  }

  /** What is to be heard connects here. */
  get input(): AudioNode {
    return this.#master
  }

  set volume(volume: number) {
    this.#master.gain.value = volume
  }

  /** Uses a device by its name as long as it is there, the system's choice otherwise. */
  async chooseDevice(name: string) {
    this.#device = name
    const deviceId = await deviceIdOf('audiooutput', name)
    // a device that comes back has the id that it had, though another one plays; the system's choice follows by itself
    if (deviceId || this.context.sinkId) await this.#play(deviceId).catch(() => this.#goOnUnheard())
  }

  /** Plays a short sound once. A longer one would fill the memory, however small its file is. */
  async play(content: Uint8Array, volume = 1) {
    const isShort = (soundLengthMs(content) ?? Number.POSITIVE_INFINITY) <= longestSoundMs
    const decoding = isShort ? this.context.decodeAudioData(new Uint8Array(content).buffer) : Promise.reject()
    const buffer = await decoding.catch(() => {
      throw new CoreError("This sound file can't be played here.")
    })
    const source = new AudioBufferSourceNode(this.context, { buffer })
    source.connect(new GainNode(this.context, { gain: volume })).connect(this.#master)
    source.onended = this.use()
    source.start()
  }

  close() {
    clearTimeout(this.#closing)
    navigator.mediaDevices.removeEventListener('devicechange', this.#follow)
    return this.context.close()
  }

  /** Where a device fails the sound still has to flow: the microphone's does too. */
  #goOnUnheard() {
    return this.#play({ type: 'none' })
  }

  async #play(device: string | { readonly type: 'none' }) {
    await this.context.setSinkId(device)
    // an unplugged device has stopped it
    await this.context.resume()
  }
}
