/** Decodes another person's camera or screen into a track, once for any number of views. */
import { decode } from '../../../src/core_bridge/wire'
import { Owner } from '../../../src/platform/owner'
import type { Bytes } from '../../model/keys'
import {
  type Codec,
  decoderConfig,
  decoderEngine,
  largestSide,
  PictureChunk,
  screenPixels,
  usualColours,
} from './picture_format'

/** If no new picture has come for this long, the last one is written again, for views that have just opened. */
const stillMs = 400
const mostInDecoder = 30

const tooLarge = () => new RangeError('a picture is too large')

export class ReceivedPictures extends Owner {
  readonly track = new MediaStreamTrackGenerator({ kind: 'video' })
  readonly #writer = this.track.writable.getWriter()
  #decoder: VideoDecoder | undefined
  #codec: Codec | undefined
  #colours = usualColours
  #last: VideoFrame | undefined
  #lastAt = 0
  /** Pictures are skipped until the next key picture. */
  #waitsForKey = true
  #failures = 0
  #timestamp = 0
  /** How many pictures were decoded so far. */
  count = 0
  width = 0
  height = 0
  /** Why there is no picture; empty if there is no problem. */
  problem = ''
  engine = { isHardware: false, engine: '' }

  constructor(
    /** Asks for a key picture, because nothing can be shown before it. */
    private readonly wantKey: () => void,
    private readonly mostPixels = screenPixels,
  ) {
    super()
    this.every(stillMs, () => this.#repeat())
    this.own(() => {
      this.#last?.close()
      if (this.#decoder?.state !== 'closed') this.#decoder?.close()
      this.track.stop()
    })
  }

  get codec() {
    return this.#codec ?? ''
  }

  handle(content: Bytes) {
    if (this.ended || this.problem) return
    try {
      const chunk = decode(PictureChunk, content)
      if (this.#isTooLarge(chunk.width, chunk.height)) throw tooLarge()
      if (chunk.isKey && !this.#canDecode(chunk)) this.#begin(chunk)
      const { isKey, data } = chunk
      if (isKey) this.#waitsForKey = false
      if ((this.#decoder?.decodeQueueSize ?? 0) > mostInDecoder) this.#waitsForKey = true
      if (this.#waitsForKey || this.#decoder?.state !== 'configured') return this.wantKey()
      const type = isKey ? 'key' : 'delta'
      this.#decoder.decode(new EncodedVideoChunk({ type, timestamp: this.#timestamp++, data }))
    } catch (error) {
      this.#refuse(error)
    }
  }

  /** Large pictures take much memory and processor time. */
  #isTooLarge(width: number, height: number) {
    return Math.max(width, height) > largestSide || width * height > this.mostPixels
  }

  #refuse(error: unknown) {
    console.warn(error)
    this.problem = 'Update Velwyn to watch this stream.'
    if (this.#decoder?.state === 'configured') this.#decoder.close()
  }

  #canDecode({ codec, colours }: PictureChunk) {
    const { fullRange, matrix } = this.#colours
    const hasColours = colours.fullRange === fullRange && colours.matrix === matrix
    return hasColours && codec === this.#codec && this.#decoder?.state === 'configured'
  }

  #begin({ codec, colours }: PictureChunk) {
    if (this.#decoder?.state === 'configured') this.#decoder.close()
    this.#codec = codec
    this.#colours = colours
    this.#decoder = new VideoDecoder({ output: (frame) => this.#show(frame), error: () => this.#fail() })
    this.#decoder.configure(decoderConfig(codec, colours))
    decoderEngine(codec).then(
      (engine) => {
        this.engine = engine
      },
      () => {},
    )
  }

  /** The first failure may be due to a lost packet, so it asks for a key picture. A second one in a row ends the stream. */
  #fail() {
    this.#waitsForKey = true
    this.#failures++
    if (this.#failures === 1) this.wantKey()
    else
      this.problem = this.#codec === 'H.264' ? "This computer can't play H.264 streams." : 'This node lost the stream.'
  }

  #show(frame: VideoFrame) {
    if (this.ended) return frame.close()
    // the size in the packet may have been false
    if (this.#isTooLarge(frame.codedWidth, frame.codedHeight)) {
      frame.close()
      return this.#refuse(tooLarge())
    }
    this.count++
    this.#failures = 0
    this.width = frame.displayWidth
    this.height = frame.displayHeight
    this.#last?.close()
    this.#last = frame.clone()
    this.#lastAt = performance.now()
    this.#write(frame)
  }

  #repeat() {
    if (this.#last && performance.now() - this.#lastAt >= stillMs) this.#write(this.#last.clone())
  }

  #write(frame: VideoFrame) {
    // the track may have ended
    this.#writer.write(frame).catch(() => frame.close())
  }
}
