/** Shows the camera's picture until it contains a QR code. */
import CloseIcon from '@mui/icons-material/ArrowBackRounded'
import { observable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { decodeQR } from 'qr/decode.js'
import { tr } from '../../l10n/locales'
import { useL } from '../../l10n/use_l'
import { showDialog } from '../../toolkit/launchers'
import { useViewState, ViewState } from '../../toolkit/view_state'
import { IconAction } from '../parts/icon_action'
import style from './qr_scanner.module.css'

/**
 * Pause between two searches of the camera picture, in milliseconds.
 */
const searchEveryMs = 150
/** Pictures are scaled down to this before the search: enough for a code held in front of the camera. */
const longestSidePixels = 720

/** Converts a scanned text into the result. Returns undefined for a foreign code; then the camera stays on. */
type ParseCode<T> = (text: string) => T | undefined

/**
 * Joins camera, timer and decoder: `start` opens the stream, then `#search` runs on a timer until
 * `#found` accepts a text. `error` is only a message and doesn't stop the search.
 */
class QrScannerState<T> extends ViewState {
  @observable accessor error: string | undefined = undefined
  readonly #canvas = new OffscreenCanvas(1, 1)
  #video: HTMLVideoElement | null = null
  #isDone = false

  constructor(
    private readonly parse: ParseCode<T>,
    private readonly close: (found: T) => void,
  ) {
    super()
  }

  /**
   * A field rather than an inline function, so React gets the same ref at each drawing and doesn't
   * detach and reattach the element.
   */
  readonly setVideo = (video: HTMLVideoElement | null) => {
    this.#video = video
  }

  override async start() {
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } })
      // Registered before the early return below, so that path can't skip handing over the
      // camera's release.
      this.own(() => {
        for (const track of stream.getTracks()) track.stop()
      })
      // The permission prompt can take long; by now the screen may have ended or its video element
      // may be gone.
      if (this.ended || !this.#video) return
      this.#video.srcObject = stream
      await this.#video.play()
      this.every(searchEveryMs, () => this.#search())
    } catch {
      // Reached for a refused permission, a missing camera or a failed `play` alike.
      this.error = tr.errCameraInUse
    }
  }

  #search() {
    const video = this.#video
    // The width is 0 until the video knows its dimensions, so such rounds are skipped.
    if (this.#isDone || !video?.videoWidth) return
    // A 1920 × 1080 picture gets the scale 0.375 and becomes 720 × 405. The limit of 1 keeps
    // smaller pictures at their own size.
    const scale = Math.min(1, longestSidePixels / Math.max(video.videoWidth, video.videoHeight))
    const width = Math.round(video.videoWidth * scale)
    const height = Math.round(video.videoHeight * scale)
    Object.assign(this.#canvas, { width, height })
    const context = this.#canvas.getContext('2d', { willReadFrequently: true })
    context?.drawImage(video, 0, 0, width, height)
    const picture = context?.getImageData(0, 0, width, height)
    const text = picture && readCode(picture)
    if (text) this.#found(text)
  }

  #found(text: string) {
    const found = this.parse(text)
    // Only undefined counts as foreign, so `parse` may return false or an empty text as a valid
    // result.
    if (found === undefined) {
      this.error = tr.linkNotACode
      return
    }
    // Set before closing, so a later timer round can't report a second result.
    this.#isDone = true
    this.close(found)
  }
}

const readCode = (picture: ImageData) => {
  try {
    return decodeQR(picture)
  } catch {
    return undefined // most pictures contain no code
  }
}

interface QrScannerProps<T> {
  readonly title: string
  readonly hint?: string
  readonly parse: ParseCode<T>
  readonly close: (found?: T) => void
}

const QrScanner = observer(<T,>({ title, hint, parse, close }: QrScannerProps<T>) => {
  const state = useViewState(() => new QrScannerState(parse, close))
  return (
    <div className={style.screen} data-key="qr-scanner">
      <header className={style.header}>
        <IconAction data-key="scan-back" label={useL().actionClose} onClick={() => close()}>
          <CloseIcon />
        </IconAction>
        <h2>{title}</h2>
      </header>
      <video ref={state.setVideo} className={style.picture} playsInline muted />
      <p role="status" className={style.hint}>
        {state.error ?? hint}
      </p>
    </div>
  )
})

/** Returns what `parse` made of the code, or undefined if the person went back. */
export const scanQr = <T,>(title: string, parse: ParseCode<T>, hint?: string) =>
  showDialog<T>((close) => <QrScanner title={title} hint={hint} parse={parse} close={close} />, {
    full: true,
    label: title,
  })
