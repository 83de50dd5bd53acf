/** The picture of a stream: a screen, a camera, or both in one, with a small picture that the person can move. */
import type { PipView } from '../../../src/core_bridge/core'
import { CoreError } from '../../../src/core_bridge/native_core'
import { Owner } from '../../../src/platform/owner'
import { chooseScreen, type Facing, filmWithCamera, testPicture } from '../../page/media/capture'
import { Composer, layer } from '../../page/media/composer'
import { whole } from '../../page/media/framing'
import type { Quality } from '../../page/media/pace'
import type { ShownPicture } from './shown_picture'

type Mode = PipView['mode']

const modes: readonly string[] = ['screen', 'camera', 'screen_camera', 'cameras'] satisfies readonly Mode[]
const isMode = (source: string): source is Mode => modes.includes(source)

/** The small picture's width and height, and its distance from the edges, as fractions of the whole. */
const smallSize = 0.28
const margin = 0.02
const cameraQuality = { height: 720, fps: 30 }

const pictureOf = (media: MediaStream) => {
  const [track] = media.getVideoTracks()
  if (!track) throw new CoreError('Screen sharing failed to start.')
  return track
}

export class Scene extends Owner implements ShownPicture {
  facing: Facing = 'front'
  /** Called when `track` has been replaced. */
  onChange: () => void = () => {}
  readonly problem = ''
  readonly mode: Mode
  #composer: Composer | undefined
  #small: 'screen' | 'front' | 'back' | '' = ''
  #smallHidden = false
  #isSwapped = false
  #endCamera = () => {}
  /** The centre of the small picture, as fractions of the whole. */
  #middle = { x: 1, y: 1 }
  #track!: MediaStreamTrack

  private constructor(
    readonly source: string,
    private readonly quality: Quality,
  ) {
    super()
    // otherwise it is the id of a screen, a window or a test picture
    this.mode = isMode(source) ? source : 'screen'
  }

  /** Returns undefined if the person has closed the picker. */
  static async open(source: string, quality: Quality, withSound: boolean) {
    const scene = new Scene(source, quality)
    try {
      const isOpen = await scene.#begin(withSound)
      if (isOpen) return scene
      scene.dispose()
      return undefined
    } catch (error) {
      scene.dispose()
      throw error
    }
  }

  get track() {
    return this.#track
  }

  sound: MediaStreamTrack | undefined
  /** What was captured first, without a small picture above it. The studio continues with it. */
  ground: MediaStream | undefined
  /** The name of the camera beside a screen. */
  smallCamera = ''

  get isSmallHidden() {
    return this.#smallHidden
  }

  release() {
    this.dispose()
  }

  view(width: number, height: number): PipView {
    const { left, top, width: smallWidth, height: smallHeight } = this.#smallPlace
    return {
      mode: this.mode,
      smallPicture: this.#isSwapped && this.mode === 'screen_camera' ? 'screen' : this.#small,
      smallHidden: this.#smallHidden,
      smallLeft: left,
      smallTop: top,
      smallWidth,
      smallHeight,
      width,
      height,
    }
  }

  hideSmall(isHidden: boolean) {
    this.#smallHidden = isHidden
    this.#arrange()
  }

  moveSmall(x: number, y: number) {
    this.#middle = { x, y }
    this.#arrange()
  }

  swap() {
    this.#isSwapped = !this.#isSwapped
    if (this.mode === 'cameras') this.#small = this.#small === 'front' ? 'back' : 'front'
    this.#arrange()
  }

  /** Switches between the front and the back camera. */
  async flip() {
    if (this.mode === 'cameras') return this.swap()
    const endBefore = this.#endCamera
    const facing = this.facing === 'front' ? 'back' : 'front'
    const track = pictureOf(await this.#film(facing))
    this.facing = facing
    if (this.#composer) {
      this.#composer.film('camera', track)
      this.#small = facing
    } else {
      this.#track = track
      this.onChange()
    }
    // only now that the stream has the new track: it ends with the one that it shows
    endBefore()
  }

  async #begin(withSound: boolean) {
    const { mode } = this
    const test = testPicture(this.source)
    const screen = test ?? (mode.startsWith('screen') ? await chooseScreen(this.quality, withSound) : undefined)
    if (mode.startsWith('screen') && !screen) return false
    if (screen) {
      this.#stopWithScene(screen)
      this.sound = screen.getAudioTracks()[0]
    }
    const first = screen ?? (await this.#film(mode === 'cameras' ? 'back' : 'front'))
    this.ground = first
    if (mode === 'screen' || mode === 'camera') {
      this.#track = pictureOf(first)
      return true
    }
    const composer = new Composer(this.quality.fps)
    this.own(() => composer.dispose())
    this.#composer = composer
    composer.film('ground', pictureOf(first))
    // "Stop sharing" in the browser's bar ends the whole stream
    pictureOf(first).addEventListener('ended', () => composer.dispose())
    const camera = pictureOf(await this.#film('front'))
    composer.film('camera', camera)
    if (screen) this.smallCamera = camera.label
    this.#small = 'front'
    this.#track = composer.track
    this.#arrange()
    return true
  }

  async #film(facing: Facing) {
    const media = await filmWithCamera(facing, this.mode === 'screen_camera' ? cameraQuality : this.quality)
    this.#endCamera = this.#stopWithScene(media)
    return media
  }

  #stopWithScene(media: MediaStream) {
    return this.own(() => {
      for (const track of media.getTracks()) track.stop()
    })
  }

  get #smallPlace() {
    const half = smallSize / 2
    const within = (middle: number) => Math.min(1 - half - margin, Math.max(half + margin, middle)) - half
    return { left: within(this.#middle.x), top: within(this.#middle.y), width: smallSize, height: smallSize }
  }

  #arrange() {
    const large = this.#isSwapped ? 'camera' : 'ground'
    const small = this.#isSwapped ? 'ground' : 'camera'
    const { left, top, width, height } = this.#smallPlace
    const layers = [layer(large, whole)]
    if (!this.#smallHidden) layers.push(layer(small, { x: left, y: top, w: width, h: height }))
    this.#composer?.arrange({ layers })
  }
}
