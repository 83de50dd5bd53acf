/** Encodes the pictures of a track into packets while somebody watches: a camera or a shared screen. */
import { CoreError, messageOf, type Refusal } from '../../../src/core_bridge/native_core'
import { encode } from '../../../src/core_bridge/wire'
import { Owner } from '../../../src/platform/owner'
import type { Bytes } from '../../model/keys'
import { AdaptiveQuality, type Quality } from './pace'
import { chooseEncoder, type EncoderChoice, PictureChunk, type PictureSize, usualColours } from './picture_format'

interface PictureSender {
  send(content: Bytes, isKey: boolean): void
  /** Earlier packets still wait to be sent. */
  readonly isBehind: boolean
}

const leastBetweenKeysMs = 1000
/** A screen gives no pictures while nothing moves on it. After this time the last one is sent again. */
const stillMs = 250
/** So often a still picture is repeated to make it sharper; after that only for new viewers. */
const sharpeningRepeats = 6
const mostInEncoder = 2
/**
 * For a picture 1080 pixels high. The node sends it to each viewer, so twenty viewers take twenty times as much of its line.
 */
export const bitsASecond = 2_500_000
const leastBitsASecond = 500_000

/** Encoders need even sizes. */
const even = (pixels: number) => Math.max(2, 2 * Math.round(pixels / 2))

export class Filming extends Owner {
  /**
   * Called when the stream was ended from outside. The node gives a reason; it is empty if the device or the browser's own
   * button has ended it.
   */
  onEnded: (problem: string) => void = () => {}
  readonly #pace: AdaptiveQuality
  #reader: ReadableStreamDefaultReader<VideoFrame> | undefined
  #encoder: VideoEncoder | undefined
  readonly #choosing: Promise<EncoderChoice>
  #choice: EncoderChoice | undefined
  #size: PictureSize = { width: 0, height: 0 }
  #colours = usualColours
  #configName = ''
  #last: VideoFrame | undefined
  #lastAt = 0
  #sentAt = Number.NEGATIVE_INFINITY
  /** The last picture that was left out would have had to wait for the line, not for the encoder. */
  #isLineSlow = false
  #repeated = 0
  #watchers = 0
  #wantsKey = false
  #keyAt = Number.NEGATIVE_INFINITY
  #bytes = 0
  /** In the last second. */
  kbitASecond = 0
  #problem = ''

  constructor(
    track: MediaStreamTrack,
    quality: Quality,
    public sender: PictureSender,
    /** What the person reads if the pictures can't be encoded. */
    private readonly failed: Refusal = 'Screen sharing failed to start.',
  ) {
    super()
    this.#pace = new AdaptiveQuality(quality)
    this.use(track)
    this.own(() => {
      void this.#reader?.cancel()
      this.#last?.close()
      if (this.#encoder?.state !== 'closed') this.#encoder?.close()
    })
    this.every(stillMs, () => this.#repeat())
    this.every(1000, () => {
      this.kbitASecond = Math.round((this.#bytes * 8) / 1000)
      this.#bytes = 0
    })
    // begin now, so that the first viewer doesn't wait for it
    this.#choosing = chooseEncoder({ width: 1280, height: 720 })
  }

  /** Continues with the pictures of another track. */
  use(track: MediaStreamTrack) {
    void this.#reader?.cancel()
    const { readable } = new MediaStreamTrackProcessor({ track: track as MediaStreamVideoTrack })
    const reader = readable.getReader()
    this.#reader = reader
    this.#run(reader).catch((error) => this.#fail(error))
  }

  /** How many people watch. A new viewer needs a key picture; without viewers nothing is encoded. */
  set watchers(count: number) {
    this.#watchers = count
    this.#wantsKey = count > 0
  }

  get isWatched() {
    return this.#watchers > 0
  }

  get quality(): Quality {
    const { height, fps } = this.#pace.current
    return { height: Math.min(height, this.#size.height || height), fps }
  }

  get size() {
    return this.#size
  }

  get encoderChoice() {
    return this.#choice
  }

  /** What the person who shares should know; empty if there is no problem. */
  get problem() {
    if (this.#problem) return this.#problem
    if (!this.isWatched || !this.#pace.isReduced) return ''
    const { height, fps } = this.quality
    return this.#isLineSlow
      ? `Your connection is slow, so your video is at ${height}p and ${fps} frames a second for now.`
      : `Your processor can't keep up, so your video is at ${height}p and ${fps} frames a second for now.`
  }

  async #run(reader: ReadableStreamDefaultReader<VideoFrame>) {
    for (;;) {
      const { value: frame } = await reader.read()
      if (this.#reader !== reader || this.ended) return frame?.close()
      if (!frame) return this.onEnded('')
      this.#last?.close()
      this.#last = frame
      this.#lastAt = performance.now()
      this.#repeated = 0
      this.#size = { width: frame.displayWidth, height: frame.displayHeight }
      await this.#film(frame)
    }
  }

  async #repeat() {
    if (!this.#last || performance.now() - this.#lastAt < stillMs) return
    if (!this.#wantsKey && this.#repeated >= sharpeningRepeats) return
    this.#repeated++
    await this.#film(this.#last)
  }

  async #film(frame: VideoFrame) {
    if (!this.isWatched) return
    const now = performance.now()
    // a fifth less than the time between two pictures, because they come a little early or late
    if (now - this.#sentAt < 800 / this.#pace.current.fps) return
    this.#choice ??= await this.#choosing
    // a closed frame has no format: the next one has come meanwhile
    if (this.ended || frame.format === null) return
    const { isBehind } = this.sender
    const isLeftOut = isBehind || (this.#encoder?.encodeQueueSize ?? 0) >= mostInEncoder
    this.#pace.count(now, isLeftOut)
    if (isLeftOut) {
      this.#isLineSlow = isBehind
      return
    }
    this.#sentAt = now
    const encoder = this.#configuredEncoder(this.#choice)
    const keyFrame = this.#wantsKey && now - this.#keyAt >= leastBetweenKeysMs
    if (keyFrame) {
      this.#wantsKey = false
      this.#keyAt = now
    }
    const picture = new VideoFrame(frame, { timestamp: Math.round(now * 1000) })
    encoder.encode(picture, { keyFrame })
    picture.close()
  }

  /** The encoder, configured for the present size and rate of the pictures. */
  #configuredEncoder(choice: EncoderChoice) {
    const { width, height } = this.#size
    const { height: wished, fps } = this.#pace.current
    const scale = Math.min(1, wished / Math.min(width, height))
    const size = { width: even(width * scale), height: even(height * scale) }
    const lines = Math.min(size.width, size.height)
    const bitrate = Math.max(leastBitsASecond, Math.round(bitsASecond * (lines / 1080) ** 2))
    const config = { ...choice.config, ...size, framerate: fps, bitrate }
    const configName = JSON.stringify(config)
    if (!this.#encoder || this.#encoder.state === 'closed') {
      this.#encoder = new VideoEncoder({
        output: (chunk, facts) => {
          const { fullRange, matrix } = facts?.decoderConfig?.colorSpace ?? {}
          // the encoder reports the colours only when they have changed
          if (matrix) this.#colours = { fullRange: fullRange === true, matrix }
          this.#encoded(chunk, choice, size)
        },
        error: (error) => this.#fail(error),
      })
      this.#configName = ''
    }
    if (this.#configName !== configName) {
      this.#encoder.configure(config)
      this.#configName = configName
    }
    return this.#encoder
  }

  #encoded(chunk: EncodedVideoChunk, { codec }: EncoderChoice, size: PictureSize) {
    const data = new Uint8Array(chunk.byteLength)
    chunk.copyTo(data)
    this.#bytes += data.length
    const isKey = chunk.type === 'key'
    if (isKey) this.#keyAt = performance.now()
    const packet = encode(PictureChunk, { codec, isKey, ...size, colours: this.#colours, data })
    this.sender.send(new Uint8Array(packet), isKey)
  }

  #fail(error: unknown) {
    if (this.ended) return
    console.error(error)
    this.#problem = messageOf(new CoreError(this.failed))
  }
}
