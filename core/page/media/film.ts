/** The latest picture of a track, as a canvas: what stays the same isn't converted for each new picture of the whole. */
import { BlackEdges } from './black_edges'

const lookForEdgesMs = 500

export class Film {
  /** Nothing until the first one has come. */
  picture: OffscreenCanvas | undefined
  edges = new BlackEdges()
  #pixels = new ImageData(1, 1)
  #lookedAt = Number.NEGATIVE_INFINITY
  #isEnded = false
  readonly #reader: ReadableStreamDefaultReader<VideoFrame>

  /** The last picture of the one before it is seen until there is a new one. */
  constructor(pictures: ReadableStream<VideoFrame>, before: Film | undefined) {
    this.#reader = pictures.getReader()
    this.picture = before?.picture
    before?.end()
  }

  /** The last picture stays when there are no more. */
  async run(changed: () => void) {
    for (;;) {
      const { value: frame } = await this.#reader.read()
      if (!frame) return
      if (!this.#isEnded) await this.#take(frame)
      frame.close()
      if (this.#isEnded) return
      changed()
    }
  }

  lookForEdges(now: number) {
    if (!this.picture || now - this.#lookedAt < lookForEdgesMs) return
    this.#lookedAt = now
    this.edges.look(this.picture)
  }

  end() {
    this.#isEnded = true
    void this.#reader.cancel()
  }

  async #take(frame: VideoFrame) {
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

  /** Without a graphics chip that is ten times as quick as drawing. Not every picture can be copied. */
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
