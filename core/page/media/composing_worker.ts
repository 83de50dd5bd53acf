/** Draws several pictures into one, away from the page: a camera in the corner of a screen mustn't slow down typing. */

/** A picture and where it lies, in parts of the whole. It fills its place; what is too much is cut off. */
export interface Layer {
  readonly name: string
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  readonly isMirrored: boolean
}

export type ComposingOrder =
  | { readonly kind: 'begin'; readonly out: WritableStream<VideoFrame>; readonly fps: number }
  | { readonly kind: 'film'; readonly name: string; readonly pictures: ReadableStream<VideoFrame> }
  /** What is drawn, the lowest first; that one gives the whole its size. */
  | { readonly kind: 'arrange'; readonly layers: readonly Layer[] }

const latest = new Map<string, VideoFrame>()
const readers = new Map<string, ReadableStreamDefaultReader<VideoFrame>>()
let layers: readonly Layer[] = []
let isChanged = false

const film = async (name: string, pictures: ReadableStream<VideoFrame>) => {
  void readers.get(name)?.cancel()
  const reader = pictures.getReader()
  readers.set(name, reader)
  for (;;) {
    const { value: frame } = await reader.read()
    if (readers.get(name) !== reader) return frame?.close()
    if (!frame) return
    latest.get(name)?.close()
    latest.set(name, frame)
    isChanged = true
  }
}

const canvas = new OffscreenCanvas(2, 2)
const context = canvas.getContext('2d', { alpha: false })

const draw = (context: OffscreenCanvasRenderingContext2D, layer: Layer, frame: VideoFrame) => {
  const [width, height] = [layer.width * canvas.width, layer.height * canvas.height]
  const scale = Math.max(width / frame.displayWidth, height / frame.displayHeight)
  const [cutWidth, cutHeight] = [width / scale, height / scale]
  const [cutLeft, cutTop] = [(frame.displayWidth - cutWidth) / 2, (frame.displayHeight - cutHeight) / 2]
  context.save()
  context.translate(layer.left * canvas.width, layer.top * canvas.height)
  if (layer.isMirrored) {
    context.translate(width, 0)
    context.scale(-1, 1)
  }
  context.drawImage(frame, cutLeft, cutTop, cutWidth, cutHeight, 0, 0, width, height)
  context.restore()
}

const compose = (sink: WritableStreamDefaultWriter<VideoFrame>) => {
  const [lowest] = layers
  const ground = lowest && latest.get(lowest.name)
  if (!isChanged || !ground || !context) return
  isChanged = false
  const { displayWidth, displayHeight } = ground
  if (canvas.width !== displayWidth || canvas.height !== displayHeight) {
    canvas.width = displayWidth
    canvas.height = displayHeight
  }
  for (const layer of layers) {
    const frame = latest.get(layer.name)
    if (frame) draw(context, layer, frame)
  }
  const whole = new VideoFrame(canvas, { timestamp: Math.round(performance.now() * 1000) })
  // a track that has ended takes nothing more
  sink.write(whole).catch(() => whole.close())
}

addEventListener('message', ({ data: order }: MessageEvent<ComposingOrder>) => {
  if (order.kind === 'begin') {
    const sink = order.out.getWriter()
    setInterval(() => compose(sink), 1000 / order.fps)
  } else if (order.kind === 'film') film(order.name, order.pictures)
  else {
    layers = order.layers
    isChanged = true
  }
})
