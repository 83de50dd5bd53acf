/** Draws several pictures into one, away from the page: a camera in the corner of a screen mustn't slow down typing. */
import { Film } from './film'
import { type Area, type Framing, frame, type Size, whole } from './framing'

export interface Layer {
  readonly name: string
  /** Its place in the whole picture. */
  readonly room: Area
  readonly framing: Framing
  readonly isMirrored: boolean
  /** The radius of its corners, in parts of its width. */
  readonly rounding: number
  /** The colour of its border; empty: it has none. */
  readonly border: string
}

/** The lowest layer first. Without a size the whole is as large as that one. */
export interface Arrangement {
  readonly layers: readonly Layer[]
  readonly size?: Size
}

export type ComposingOrder =
  | { readonly kind: 'begin'; readonly out: WritableStream<VideoFrame>; readonly fps: number }
  | { readonly kind: 'film'; readonly name: string; readonly pictures: ReadableStream<VideoFrame> }
  | ({ readonly kind: 'arrange' } & Arrangement)
  | { readonly kind: 'end' }

/** The lowest layer's picture, as far as there is one; told when it is another. */
export interface Ground extends Size {
  /** What isn't black of it. */
  readonly content: Area
}

/** Whoever watches sees no seam when something else is shown. */
const fadeMs = 300
const borderWidth = 0.004

const films = new Map<string, Film>()
let arranged: Arrangement = { layers: [] }
/** The ground that gives way to another one; since when, once that has a picture. */
let leaving: { readonly layer: Layer; since?: number } | undefined
let isChanged = false
let told = ''

const canvas = new OffscreenCanvas(2, 2)
const context = canvas.getContext('2d', { alpha: false })

const outline = (context: OffscreenCanvasRenderingContext2D, { rounding }: Layer, { width, height }: Size) => {
  context.beginPath()
  context.roundRect(0, 0, width, height, rounding * width)
}

const draw = (context: OffscreenCanvasRenderingContext2D, layer: Layer, { edges, picture }: Film) => {
  if (!picture) return
  const { room, framing, isMirrored, rounding, border } = layer
  const size = { width: room.w * canvas.width, height: room.h * canvas.height }
  const { crop, place } = frame(picture, edges.content, framing, size)
  context.save()
  context.translate(room.x * canvas.width, room.y * canvas.height)
  // what fills the whole picture needs none, and is drawn quicker
  if (rounding > 0 || border) {
    outline(context, layer, size)
    context.clip()
  }
  context.save()
  if (isMirrored) {
    context.translate(size.width, 0)
    context.scale(-1, 1)
  }
  context.drawImage(
    picture,
    crop.x * picture.width,
    crop.y * picture.height,
    crop.w * picture.width,
    crop.h * picture.height,
    place.x * size.width,
    place.y * size.height,
    place.w * size.width,
    place.h * size.height,
  )
  context.restore()
  if (border) {
    outline(context, layer, size)
    context.strokeStyle = border
    // half of it lies outside and isn't seen
    context.lineWidth = 2 * Math.max(2, borderWidth * canvas.width)
    context.stroke()
  }
  context.restore()
}

/** How much of the lowest layer is seen while it fades in above the one before it. */
const fade = (now: number) => {
  if (!leaving) return 1
  const [ground] = arranged.layers
  const { name } = leaving.layer
  if (!ground || films.get(ground.name)?.picture) leaving.since ??= now
  const shown = leaving.since === undefined ? 0 : (now - leaving.since) / fadeMs
  if (shown < 1) return shown
  leaving = undefined
  if (!arranged.layers.some((layer) => layer.name === name)) {
    films.get(name)?.end()
    films.delete(name)
  }
  return 1
}

const drawAll = (context: OffscreenCanvasRenderingContext2D, now: number) => {
  const cover = () => context.fillRect(0, 0, canvas.width, canvas.height)
  const show = (layer: Layer) => {
    const film = films.get(layer.name)
    if (film) draw(context, layer, film)
  }
  const [ground, ...above] = arranged.layers
  const shown = fade(now)
  context.fillStyle = 'black'
  cover()
  if (leaving) {
    show(leaving.layer)
    context.globalAlpha = shown
    cover()
  }
  if (ground) show(ground)
  context.globalAlpha = 1
  for (const layer of above) show(layer)
}

const tellGround = (film: Film | undefined) => {
  const { width = 0, height = 0 } = film?.picture ?? {}
  const ground: Ground = { width, height, content: film?.edges.content ?? whole }
  const telling = JSON.stringify(ground)
  if (telling === told) return
  told = telling
  postMessage(ground)
}

const compose = (sink: WritableStreamDefaultWriter<VideoFrame>) => {
  const { layers, size } = arranged
  const [lowest] = layers
  const ground = lowest && films.get(lowest.name)
  const now = performance.now()
  if (lowest?.framing.fit === 'auto') ground?.lookForEdges(now)
  const hasPicture = leaving !== undefined || layers.some(({ name }) => films.get(name)?.picture)
  const { width = 0, height = 0 } = size ?? ground?.picture ?? {}
  if (!(isChanged || leaving) || !hasPicture || !context || width === 0) return
  isChanged = false
  if (canvas.width !== width || canvas.height !== height) {
    canvas.width = width
    canvas.height = height
  }
  drawAll(context, now)
  tellGround(ground)
  const picture = new VideoFrame(canvas, { timestamp: Math.round(now * 1000) })
  // a track that has ended takes nothing more
  sink.write(picture).catch(() => picture.close())
}

const follow = (order: ComposingOrder) => {
  switch (order.kind) {
    case 'begin': {
      const sink = order.out.getWriter()
      setInterval(() => compose(sink), 1000 / order.fps)
      return
    }
    case 'film': {
      const film = new Film(order.pictures, films.get(order.name))
      films.set(order.name, film)
      return film.run(() => {
        isChanged = true
      })
    }
    case 'arrange': {
      const [before] = arranged.layers
      const [after] = order.layers
      if (before && before.name !== after?.name && films.get(before.name)?.picture) leaving = { layer: before }
      arranged = order
      isChanged = true
      return
    }
    case 'end': {
      // pictures that nobody gives back are missed by whatever made them
      for (const film of films.values()) film.end()
      close()
    }
  }
}

addEventListener('message', ({ data }: MessageEvent<ComposingOrder>) => void follow(data))
