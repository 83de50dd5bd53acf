/** Plays everything that people hear: one output for all sounds, with one volume, on the device that they chose. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { longestSoundMs, soundLengthMs } from '../../../src/platform/sound_length'

declare global {
  interface AudioContext {
    readonly sinkId: string | object
    setSinkId(device: string | { readonly type: 'none' }): Promise<void>
  }
}

/** The id of the device with this name, because ids change with each start. Empty for the system's default. */
export const deviceIdOf = async (kind: MediaDeviceKind, name: string) => {
  if (!name) return ''
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices.find((device) => device.kind === kind && device.label === name)?.deviceId ?? ''
}

/**
 * An output that nothing uses is closed after this time. An open one takes processor time even in silence, and the browser
 * keeps everything in memory that was connected to it.
 */
const closeAfterMs = 10_000

export class Speakers {
  /** Opus and the noise filter work at this rate. */
  readonly context = new AudioContext({ sampleRate: 48_000, latencyHint: 'interactive' })
  readonly #master = this.context.createGain()
  readonly #reopen = () => void this.chooseDevice(this.#device)
  #device = ''
  #users = 0
  #closing: ReturnType<typeof setTimeout> | undefined

  constructor() {
    this.#master.connect(this.context.destination)
    this.context.addEventListener('error', () => this.#playNowhere())
    navigator.mediaDevices.addEventListener('devicechange', this.#reopen)
  }

  /** Called when nothing has used the output for `closeAfterMs`: its owner closes it then. */
  onUnused = () => {}

  /** Keeps the output open while something plays or records. Returns a function that ends this. */
  use() {
    this.#users++
    this.postponeClosing()
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      this.#users--
      this.postponeClosing()
    }
  }

  postponeClosing() {
    clearTimeout(this.#closing)
    if (this.#users === 0) this.#closing = setTimeout(() => this.onUnused(), closeAfterMs)
  }

  /** Sounds connect to this to be heard. */
  get input(): AudioNode {
    return this.#master
  }

  set volume(volume: number) {
    this.#master.gain.value = volume
  }

  /** Uses the device with this name while it is there, otherwise the system's default. */
  async chooseDevice(name: string) {
    this.#device = name
    const deviceId = await deviceIdOf('audiooutput', name)
    // Set it even if the id is the same: another device plays since this one was unplugged. Only if the default stays the
    // default, there is nothing to do.
    if (deviceId || this.context.sinkId) await this.#play(deviceId).catch(() => this.#playNowhere())
  }

  /**
   * Plays a short sound once. Longer ones are refused, because decoded they could fill the memory, however small their file is.
   */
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
    navigator.mediaDevices.removeEventListener('devicechange', this.#reopen)
    return this.context.close()
  }

  /** If the device fails, continues without one: the microphone's sound passes through the same context, and has to go on. */
  #playNowhere() {
    return this.#play({ type: 'none' })
  }

  async #play(device: string | { readonly type: 'none' }) {
    await this.context.setSinkId(device)
    // the context has stopped if its device was unplugged
    await this.context.resume()
  }
}
