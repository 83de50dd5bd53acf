/**
 * Keeps the latest picture of a track as a canvas. The composing worker can then draw it again without converting it each time.
 */
import { BlackEdges } from './black_edges'

const searchEdgesMs = 500

export class Film {
  /** Undefined before the first one. */
  picture: OffscreenCanvas | undefined
  edges = new BlackEdges()
  #pixels = new ImageData(1, 1)
  #searchedAt = Number.NEGATIVE_INFINITY
  /** The track has ended: there won't be another picture. */
  hasTrackEnded = false
  #isStopped = false
  readonly #reader: ReadableStreamDefaultReader<VideoFrame>

  /** The last picture of the former film `before` is shown until this one has its first. */
  constructor(pictures: ReadableStream<VideoFrame>, before: Film | undefined) {
    this.#reader = pictures.getReader()
    this.picture = before?.picture
    before?.stop()
  }

  /** Reads the track to its end. Its last picture stays. */
  async run(changed: () => void) {
    for (;;) {
      const { value: frame } = await this.#reader.read()
      if (!frame) {
        this.hasTrackEnded = true
        return
      }
      if (!this.#isStopped) await this.#draw(frame)
      frame.close()
      if (this.#isStopped) return
      changed()
    }
  }

  lookForEdges(now: number) {
    if (!this.picture || now - this.#searchedAt < searchEdgesMs) return
    this.#searchedAt = now
    this.edges.search(this.picture)
  }

  stop() {
    this.#isStopped = true
    void this.#reader.cancel()
  }

  async #draw(frame: VideoFrame) {
    const { displayWidth: width, displayHeight: height } = frame
    const isCopied = await this.#copy(frame)
    if (this.picture?.width !== width || this.picture.height !== height) {
      this.picture = new OffscreenCanvas(width, height)
      this.edges = new BlackEdges()
    }
    const context = this.picture.getContext('2d', { alpha: false, willReadFrequently: true })
    if (isCopied) context?.putImageData(this.#pixels, 0, 0)
    else context?.drawImage(frame, 0, 0)
  }

  /**
   * Copies the pixels, which without a graphics chip is ten times as fast as drawing. False if this picture can't be copied.
   */
  async #copy(frame: VideoFrame) {
    const { displayWidth: width, displayHeight: height, visibleRect } = frame
    if (visibleRect?.width !== width || visibleRect.height !== height) return false
    if (this.#pixels.width !== width || this.#pixels.height !== height) this.#pixels = new ImageData(width, height)
    return frame.copyTo(this.#pixels.data, { format: 'RGBA', colorSpace: 'srgb' }).then(
      () => true,
      () => false,
    )
  }
}
