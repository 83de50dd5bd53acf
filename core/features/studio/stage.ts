/** The studio's picture: a screen or window, framed as the person wants it, with a camera in it. */
import type { PlaceView } from '../../../src/core_bridge/core'
import { CoreError, messageOf } from '../../../src/core_bridge/native_core'
import { Owner } from '../../../src/platform/owner'
import { chooseScreen, filmWithNamedCamera, testPicture } from '../../page/media/capture'
import { Composer, layer } from '../../page/media/composer'
import { frame, type Size, whole } from '../../page/media/framing'
import type { Quality } from '../../page/media/pace'
import type { ShownPicture } from '../streams/shown_picture'
import type { Arrangement } from './model'
import { cameraArea } from './placing'

/** The picture size of most cameras. */
export const usualCameraSize: Size = { width: 1280, height: 720 }
const cameraStopped = 'The camera stopped. Choose it again or another one.'

interface Source {
  readonly id: string
  readonly media: MediaStream
  /** Each source gets a new layer, so that it fades in. */
  readonly layerName: string
}

/** The wanted camera and its size. Without an id there is no camera in the picture. */
interface CameraWish extends Size {
  readonly id: string
}

const noCamera: CameraWish = { id: '', width: 0, height: 0 }

const sizeOf = (track: MediaStreamTrack): Size => {
  const { width = usualCameraSize.width, height = usualCameraSize.height } = track.getSettings()
  return { width, height }
}

const nameOfWish = ({ id, width, height }: CameraWish) => [id, width, height].join()

const endAll = (media: MediaStream | undefined) => {
  for (const track of media?.getTracks() ?? []) track.stop()
}

/** The id of what was really captured: in the picker, the person may have chosen a window instead of the wanted screen. */
const sourceIdOf = (wanted: string, track: MediaStreamTrack) => {
  const { displaySurface } = track.getSettings()
  if (!displaySurface) return wanted
  return displaySurface === 'monitor' ? 'screen:1' : 'window:1'
}

export class Stage extends Owner implements ShownPicture {
  onChange = () => {}
  /** Called when `track` has been replaced after a failure. */
  onRenewed = () => {}
  /** Called when the person has clicked "Stop sharing" in the browser's bar. */
  onStopped = () => {}
  /** Empty if all is well with the camera. */
  cameraProblem = ''
  #composer: Composer
  #isRenewed = false
  #source: Source | undefined
  /** The captured window was closed. Its last picture stays. */
  #isSourceLost = false
  #sourcesSoFar = 0
  #choosing: Promise<boolean> | undefined
  #camera: MediaStreamTrack | undefined
  /** The real picture sizes of cameras, by `nameOfWish`. They stay after a camera was hidden, so that it keeps its shape. */
  readonly #cameraSizes = new Map<string, Size>()
  /** Resolves when the camera is open, if there is one. */
  readonly ready: Promise<void>
  /** The latest wish. A camera takes time to open, and is closed again if this has changed meanwhile. */
  #wish = noCamera

  constructor(
    private readonly quality: Quality,
    private arrangement: Arrangement,
    private readonly onReleased: () => void,
  ) {
    super()
    this.#composer = this.#compose()
    this.own(() => {
      this.#composer.dispose()
      endAll(this.#source?.media)
      this.#camera?.stop()
    })
    this.ready = this.#followCamera()
    this.listen(navigator.mediaDevices, 'devicechange', () => this.#findCamera())
  }

  get track() {
    return this.#composer.track
  }

  get source() {
    return this.#isSourceLost ? '' : (this.#source?.id ?? '')
  }

  get problem() {
    return this.#isSourceLost ? 'The shared window was closed. Choose another source.' : ''
  }

  /** Identifies what is captured now. The browser gives a screen or window the same label each time it is picked. */
  get captured() {
    const [track] = (!this.#isSourceLost && this.#source?.media.getVideoTracks()) || []
    return track && (track.label || track.id)
  }

  get sound() {
    return this.#source?.media.getAudioTracks()[0]
  }

  /** The real picture size of the chosen camera; undefined until it has been open. */
  get cameraSize() {
    const { cameraId: id, cameraWidth: width, cameraHeight: height } = this.arrangement
    return this.#cameraSizes.get(nameOfWish({ id, width, height }))
  }

  get hasPicture() {
    return (this.#composer.ground?.width ?? 0) > 0
  }

  /** Which part of the source is shown, and where; undefined without a source. */
  get framing() {
    const { ground } = this.#composer
    if (!ground || !this.#source || ground.width === 0) return undefined
    const { crop, place } = frame(ground, ground.content, this.arrangement.framing, this.#size)
    return { crop, place, width: ground.width }
  }

  /**
   * Lets the person choose a source. Returns false if they have closed the picker. While a picker is open, further calls wait
   * for it.
   */
  choose(source: string) {
    this.#choosing ??= this.#choose(source).finally(() => {
      this.#choosing = undefined
    })
    return this.#choosing
  }

  async #choose(source: string) {
    const surface = source.startsWith('window') ? 'window' : 'monitor'
    const media = testPicture(source) ?? (await chooseScreen(this.quality, true, surface))
    if (media) this.show(source, media)
    return media !== undefined && !this.ended
  }

  show(wanted: string, media: MediaStream) {
    const [track] = media.getVideoTracks()
    if (!track) throw new CoreError('Screen sharing failed to start.')
    if (this.ended) return endAll(media)
    const id = sourceIdOf(wanted, track)
    endAll(this.#source?.media)
    const source = { id, media, layerName: `source ${++this.#sourcesSoFar}` }
    this.#source = source
    this.#isSourceLost = false
    track.addEventListener('ended', () => {
      if (this.#source !== source) return
      // a window ends when it is closed, a screen only when the person stops sharing it
      if (id.startsWith('window')) this.#isSourceLost = true
      else this.#stop()
    })
    this.#composer.film(source.layerName, track)
    this.#arrange()
  }

  arrange(arrangement: Arrangement) {
    this.arrangement = arrangement
    this.#arrange()
    return this.#followCamera()
  }

  /** A small picture of a source; undefined unless it is captured now. */
  async thumbnail(sourceId: string) {
    const [track] = this.#source?.media.getVideoTracks() ?? []
    if (sourceId !== this.source || track?.readyState !== 'live') return undefined
    const picture = await new ImageCapture(track).grabFrame()
    const scale = 320 / picture.width
    const canvas = new OffscreenCanvas(320, Math.max(1, Math.round(picture.height * scale)))
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    picture.close()
    const image = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 })
    return new Uint8Array(await image.arrayBuffer())
  }

  release() {
    this.onReleased()
  }

  /** The person has stopped sharing: removes the source, from their own preview too. */
  #stop() {
    this.#source = undefined
    this.#arrange()
    this.onStopped()
  }

  get #size(): Size {
    const { height } = this.quality
    return { width: Math.round((height * 16) / 9), height }
  }

  #compose() {
    const composer = new Composer(this.quality.fps)
    composer.onFault = () => this.#renew()
    return composer
  }

  /** Replaces the composer after a failure. Only once, since one that fails again won't work at all. */
  #renew() {
    if (this.#isRenewed || this.ended) return
    this.#isRenewed = true
    this.#composer.dispose()
    this.#composer = this.#compose()
    const [track] = this.#source?.media.getVideoTracks() ?? []
    if (this.#source && track) this.#composer.film(this.#source.layerName, track)
    if (this.#camera) this.#composer.film('camera', this.#camera)
    this.#arrange()
    this.onChange()
    this.onRenewed()
  }

  #arrange() {
    const { place, framing } = this.arrangement
    const layers = this.#source ? [{ ...layer(this.#source.layerName, whole), framing }] : []
    if (this.#camera && place.visible) layers.push(this.#cameraLayer(place))
    this.#composer.arrange({ layers, size: this.#size })
  }

  #cameraLayer(place: PlaceView) {
    const { width, height } = this.cameraSize ?? usualCameraSize
    const rounding = place.shape === 'circle' ? 0.5 : place.shape === 'rounded' ? 0.06 : 0
    const border = place.border ? `#${place.borderRgb.toString(16).padStart(6, '0')}` : ''
    return { ...layer('camera', cameraArea(place, width / height)), isMirrored: place.mirror, rounding, border }
  }

  /** A camera that has failed is tried again with the next arrangement. */
  retryCamera() {
    if (this.cameraProblem) this.#wish = noCamera
  }

  /** Opens and closes the camera, so that it is on only while it is in the picture. */
  async #followCamera() {
    const { cameraId, cameraWidth: width, cameraHeight: height, place } = this.arrangement
    const wish = { id: place.visible ? cameraId : '', width, height }
    if (nameOfWish(wish) === nameOfWish(this.#wish)) return
    this.#wish = wish
    // its last picture stays until the next one comes
    this.#camera?.stop()
    this.#camera = undefined
    this.cameraProblem = ''
    if (wish.id) {
      try {
        const media = await filmWithNamedCamera(wish.id, width && height ? wish : usualCameraSize)
        const [track] = media.getVideoTracks()
        if (wish !== this.#wish || this.ended || !track) return endAll(media)
        this.#camera = track
        this.#cameraSizes.set(nameOfWish(wish), sizeOf(track))
        this.#composer.film('camera', track)
        track.addEventListener('ended', () => this.#loseCamera(track))
      } catch (error) {
        if (wish === this.#wish) this.cameraProblem = messageOf(error)
      }
    }
    this.#arrange()
  }

  /**
   * The computer's devices have changed: a camera that was missing may be there now. One that has stopped stays closed until
   * the person chooses it again.
   */
  #findCamera() {
    if (this.cameraProblem === cameraStopped) return undefined
    this.retryCamera()
    return this.#followCamera()
  }

  #loseCamera(camera: MediaStreamTrack) {
    if (this.#camera !== camera) return
    this.#camera = undefined
    this.cameraProblem = cameraStopped
    this.#arrange()
  }
}
