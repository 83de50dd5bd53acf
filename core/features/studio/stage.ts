/** The studio's picture: a screen or window as it is framed, with a camera in it. */
import type { PlaceView } from '../../../src/core_bridge/core'
import { CoreError, messageOf } from '../../../src/core_bridge/native_core'
import { Owner } from '../../../src/platform/owner'
import { chooseScreen, filmWithNamed, testPicture } from '../../page/media/capture'
import { Composer, layer } from '../../page/media/composer'
import { frame, type Size, whole } from '../../page/media/framing'
import type { Quality } from '../../page/media/pace'
import type { ShownPicture } from '../streams/shown_picture'
import type { Arrangement } from './model'
import { roomOf } from './placing'

/** What most cameras make. */
export const usualCameraSize: Size = { width: 1280, height: 720 }
const cameraStopped = 'The camera stopped. Choose it again or another one.'

interface Source {
  readonly id: string
  readonly media: MediaStream
  /** Of its layer; another source has another one, and fades in. */
  readonly name: string
}

/** As the person wants it; without an id there is none in the picture. */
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

/** The names that the application knows sources by: of a screen or window it is what the person chose in the picker. */
const nameOf = (source: string, track: MediaStreamTrack) => {
  const { displaySurface } = track.getSettings()
  if (!displaySurface) return source
  return displaySurface === 'monitor' ? 'screen:1' : 'window:1'
}

export class Stage extends Owner implements ShownPicture {
  onChange = () => {}
  /** Its pictures come by another track now. */
  onRenewed = () => {}
  /** The person ended it in the browser's own bar. */
  onStopped = () => {}
  /** Empty when all is well with the camera. */
  cameraProblem = ''
  #composer: Composer
  #isRenewed = false
  #source: Source | undefined
  /** What was captured is gone; its last picture stays. */
  #isSourceLost = false
  #sources = 0
  #choosing: Promise<boolean> | undefined
  #camera: MediaStreamTrack | undefined
  /** By what was wished: one that is hidden keeps its shape. */
  readonly #cameraSizes = new Map<string, Size>()
  /** With the camera, if there is one. */
  readonly ready: Promise<void>
  /** The last one counts, however long a camera takes to open. */
  #wish = noCamera

  constructor(
    private readonly quality: Quality,
    private arrangement: Arrangement,
    private readonly left: () => void,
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

  /** By which what is captured now is known again: the browser names a screen or window alike each time it is picked. */
  get captured() {
    const [track] = (!this.#isSourceLost && this.#source?.media.getVideoTracks()) || []
    return track && (track.label || track.id)
  }

  get sound() {
    return this.#source?.media.getAudioTracks()[0]
  }

  /** What the chosen camera makes, once it has been seen. */
  get cameraSize() {
    const { cameraId: id, cameraWidth: width, cameraHeight: height } = this.arrangement
    return this.#cameraSizes.get(nameOfWish({ id, width, height }))
  }

  get hasPicture() {
    return (this.#composer.ground?.width ?? 0) > 0
  }

  /** What is seen of the source and where; nothing without one. */
  get framing() {
    const { ground } = this.#composer
    if (!ground || !this.#source || ground.width === 0) return undefined
    const { crop, place } = frame(ground, ground.content, this.arrangement.framing, this.#size)
    return { crop, place, width: ground.width }
  }

  /** Has the person choose a source; false when they closed the picker, of which there is one at a time. */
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

  show(name: string, media: MediaStream) {
    const [track] = media.getVideoTracks()
    if (!track) throw new CoreError('Screen sharing failed to start.')
    if (this.ended) return endAll(media)
    const id = nameOf(name, track)
    endAll(this.#source?.media)
    const source = { id, media, name: `source ${++this.#sources}` }
    this.#source = source
    this.#isSourceLost = false
    track.addEventListener('ended', () => {
      if (this.#source !== source) return
      // the window of a program ends by itself, a screen never does
      if (id.startsWith('window')) this.#isSourceLost = true
      else this.#stop()
    })
    this.#composer.film(source.name, track)
    this.#arrange()
  }

  arrange(arrangement: Arrangement) {
    this.arrangement = arrangement
    this.#arrange()
    return this.#followCamera()
  }

  /** A small picture of what is captured. */
  async thumbnail(id: string) {
    const [track] = this.#source?.media.getVideoTracks() ?? []
    if (id !== this.source || track?.readyState !== 'live') return undefined
    const picture = await new ImageCapture(track).grabFrame()
    const scale = 320 / picture.width
    const canvas = new OffscreenCanvas(320, Math.max(1, Math.round(picture.height * scale)))
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    picture.close()
    const image = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 })
    return new Uint8Array(await image.arrayBuffer())
  }

  release() {
    this.left()
  }

  /** What the person shares no longer isn't seen any more, not even by themselves. */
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

  /** Once; a picture that can't be composed at all isn't tried for ever. */
  #renew() {
    if (this.#isRenewed || this.ended) return
    this.#isRenewed = true
    this.#composer.dispose()
    this.#composer = this.#compose()
    const [track] = this.#source?.media.getVideoTracks() ?? []
    if (this.#source && track) this.#composer.film(this.#source.name, track)
    if (this.#camera) this.#composer.film('camera', this.#camera)
    this.#arrange()
    this.onChange()
    this.onRenewed()
  }

  #arrange() {
    const { place, framing } = this.arrangement
    const layers = this.#source ? [{ ...layer(this.#source.name, whole), framing }] : []
    if (this.#camera && place.visible) layers.push(this.#cameraLayer(place))
    this.#composer.arrange({ layers, size: this.#size })
  }

  #cameraLayer(place: PlaceView) {
    const { width, height } = this.cameraSize ?? usualCameraSize
    const rounding = place.shape === 'circle' ? 0.5 : place.shape === 'rounded' ? 0.06 : 0
    const border = place.border ? `#${place.borderRgb.toString(16).padStart(6, '0')}` : ''
    return { ...layer('camera', roomOf(place, width / height)), isMirrored: place.mirror, rounding, border }
  }

  /** A camera that has failed is opened again with the next arrangement, and not before somebody asks for it. */
  retryCamera() {
    if (this.cameraProblem) this.#wish = noCamera
  }

  /** Films while the camera is in the picture, and no longer. */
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
        const media = await filmWithNamed(wish.id, width && height ? wish : usualCameraSize)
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

  /** One that was missing may have come; one that has stopped comes back when the person chooses it again. */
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
