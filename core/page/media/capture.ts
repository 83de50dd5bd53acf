/** Opens what a person shows: a camera, a screen that they choose, or a test picture. */
import { CoreError } from '../../../src/core_bridge/native_core'
import type { Size } from './framing'
import type { Quality } from './pace'

/** Cameras are used in the order of the system: the first is the front camera, the second the back one. */
export type Facing = 'front' | 'back'

export const cameras = async () =>
  (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput')

/** Cameras by name, because their ids change with each start. If several have the same name, a number is added. */
export const namedCameras = async () => {
  const labels: string[] = []
  return (await cameras())
    .filter(({ label }) => label)
    .map((device) => {
      const { label } = device
      const number = labels.filter((other) => other === label).length + 1
      labels.push(label)
      return { device, name: number === 1 ? label : `${label} (${number})` }
    })
}

const openCamera = (video: MediaTrackConstraints) =>
  navigator.mediaDevices.getUserMedia({ video }).catch(() => {
    throw new CoreError("The camera can't be used. It may be in use by another program.")
  })

export const filmWithCamera = async (facing: Facing, { height, fps }: Quality) => {
  const all = await cameras()
  const camera = (facing === 'back' && all[1]) || all[0]
  return openCamera({
    ...(camera?.deviceId && { deviceId: camera.deviceId }),
    height: { ideal: height },
    width: { ideal: Math.round((height * 16) / 9) },
    frameRate: { ideal: fps },
  })
}

/** Fails if no camera has this name. */
export const filmWithNamedCamera = async (name: string, { width, height }: Size) => {
  const camera = (await namedCameras()).find((one) => one.name === name)
  if (!camera) throw new CoreError(`no camera ${name}`)
  return openCamera({ deviceId: { exact: camera.device.deviceId }, width: { ideal: width }, height: { ideal: height } })
}

/** What the browser's picker offers first. */
type Surface = 'monitor' | 'window'

/** Undefined if the person closes the browser's picker, which isn't an error. */
export const chooseScreen = async ({ fps }: Quality, withSound: boolean, displaySurface: Surface = 'monitor') => {
  const options = {
    video: { frameRate: { max: fps }, displaySurface },
    audio: withSound && { echoCancellation: false, noiseSuppression: false, autoGainControl: false },
    systemAudio: withSound ? 'include' : 'exclude',
    surfaceSwitching: 'include',
  }
  try {
    return await navigator.mediaDevices.getDisplayMedia(options)
  } catch (error) {
    if (error instanceof DOMException && error.name === 'NotAllowedError') return undefined
    throw new CoreError('Screen sharing failed to start.')
  }
}

const colours: Readonly<Record<string, string>> = { 'test:1': '#1e88e5', 'test:2': '#e53935' }
/** How long the bar takes from one side to the other. */
const barMs = 2000

/** A test picture in one colour, with a moving bar and a tone. */
export const testPicture = (source: string): MediaStream | undefined => {
  const colour = colours[source]
  if (!colour) return undefined
  const canvas = document.createElement('canvas')
  canvas.width = 1280
  canvas.height = 720
  const context = canvas.getContext('2d')
  const sound = new AudioContext({ sampleRate: 48_000 })
  const out = new MediaStreamAudioDestinationNode(sound)
  const tone = new OscillatorNode(sound, { frequency: source === 'test:1' ? 900 : 1800 })
  tone.connect(new GainNode(sound, { gain: 0.2 })).connect(out)
  tone.start()
  const stream = canvas.captureStream(30)
  const [picture] = stream.getVideoTracks()
  const draw = () => {
    if (!context || picture?.readyState !== 'live') {
      clearInterval(timer)
      void sound.close()
      return
    }
    context.fillStyle = colour
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.fillStyle = 'white'
    context.fillRect(((performance.now() % barMs) / barMs) * canvas.width, canvas.height - 40, 80, 40)
  }
  const timer = setInterval(draw, 33)
  draw()
  return new MediaStream([...stream.getTracks(), ...out.stream.getTracks()])
}
