/** Where everything is heard that people say and play: one way out for all, at one volume, on the device they chose. */

declare global {
  interface AudioContext {
    setSinkId(deviceId: string): Promise<void>
  }
}

/** A device by its name: its id is another one at each start. Empty for the system's own choice. */
export const deviceIdOf = async (kind: MediaDeviceKind, name: string) => {
  if (!name) return ''
  const devices = await navigator.mediaDevices.enumerateDevices()
  return devices.find((device) => device.kind === kind && device.label === name)?.deviceId ?? ''
}

export class Speakers {
  /** All of Opus and the noise filter work at this rate. */
  readonly context = new AudioContext({ sampleRate: 48_000, latencyHint: 'interactive' })
  readonly #master = this.context.createGain()

  constructor() {
    this.#master.connect(this.context.destination)
  }

  /** What is to be heard connects here. */
  get input(): AudioNode {
    return this.#master
  }

  set volume(volume: number) {
    this.#master.gain.value = volume
  }

  async chooseDevice(name: string) {
    await this.context.setSinkId(await deviceIdOf('audiooutput', name))
  }

  close() {
    return this.context.close()
  }
}
