/**
 * A worker that draws several pictures into one. On the page's own thread, a camera in the corner of a screen would slow down
 * typing.
 */
import { Film } from './film'
import { type Area, type Framing, frame, type Size, whole } from './framing'

export interface Layer {
  readonly name: string
  /** Its area in the whole picture. */
  readonly area: Area
  readonly framing: Framing
  readonly isMirrored: boolean
  /** The radius of its corners, as a fraction of its width. */
  readonly rounding: number
  /** The colour of its border; empty if it has none. */
  readonly border: string
}

/** The lowest layer comes first. Without a size, the whole picture is as large as that layer's. */
export interface Arrangement {
  readonly layers: readonly Layer[]
  readonly size?: Size
}

export type ComposingOrder =
  | { readonly kind: 'begin'; readonly out: WritableStream<VideoFrame>; readonly fps: number }
  | { readonly kind: 'film'; readonly name: string; readonly pictures: ReadableStream<VideoFrame> }
  | ({ readonly kind: 'arrange' } & Arrangement)
  | { readonly kind: 'end' }

/** The size of the lowest layer's picture. Sent to the page whenever it changes. */
export interface Ground extends Size {
  /** The part of the picture that isn't black. */
  readonly content: Area
}

/** How long the lowest layer fades over to the next one. */
const fadeMs = 300
/** As a fraction of the whole picture's width. */
const borderWidth = 0.004

const films = new Map<string, Film>()
let arranged: Arrangement = { layers: [] }
/**
 * The former lowest layer, until the new one has replaced it. `since` is when the fading began: the new one needs a picture
 * first.
 */
let leaving: { readonly layer: Layer; since?: number } | undefined
let needsDrawing = false
let lastSent = ''

const canvas = new OffscreenCanvas(2, 2)
const context = canvas.getContext('2d', { alpha: false })

const outline = (context: OffscreenCanvasRenderingContext2D, { rounding }: Layer, { width, height }: Size) => {
  context.beginPath()
  context.roundRect(0, 0, width, height, rounding * width)
}

const draw = (context: OffscreenCanvasRenderingContext2D, layer: Layer, { edges, picture }: Film) => {
  if (!picture) return
  const { area, framing, isMirrored, rounding, border } = layer
  const size = { width: area.w * canvas.width, height: area.h * canvas.height }
  const { crop, place } = frame(picture, edges.content, framing, size)
  context.save()
  context.translate(area.x * canvas.width, area.y * canvas.height)
  // clip only if needed, because drawing without it is faster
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
    // half of the line lies outside the layer and is clipped
    context.lineWidth = 2 * Math.max(2, borderWidth * canvas.width)
    context.stroke()
  }
  context.restore()
}

/** Frees the pictures of tracks that have ended and aren't shown any more. */
const dropFilms = () => {
  const shown = new Set([...arranged.layers, ...(leaving ? [leaving.layer] : [])].map(({ name }) => name))
  for (const [name, { hasTrackEnded }] of films) if (hasTrackEnded && !shown.has(name)) films.delete(name)
}

/** How visible the new lowest layer is, from 0 to 1. When it has replaced the former one, that is dropped. */
const fade = (now: number) => {
  if (!leaving) return 1
  const [lowest] = arranged.layers
  if (!lowest || films.get(lowest.name)?.picture) leaving.since ??= now
  const opacity = leaving.since === undefined ? 0 : (now - leaving.since) / fadeMs
  if (opacity < 1) return opacity
  leaving = undefined
  dropFilms()
  return 1
}

const drawAll = (context: OffscreenCanvasRenderingContext2D, now: number) => {
  const cover = () => context.fillRect(0, 0, canvas.width, canvas.height)
  const show = (layer: Layer) => {
    const film = films.get(layer.name)
    if (film) draw(context, layer, film)
  }
  const [lowest, ...above] = arranged.layers
  const opacity = fade(now)
  context.fillStyle = 'black'
  cover()
  if (leaving) {
    show(leaving.layer)
    context.globalAlpha = opacity
    // the new layer may not fill the picture
    cover()
  }
  if (lowest) show(lowest)
  context.globalAlpha = 1
  for (const layer of above) show(layer)
}

const sendGround = (film: Film | undefined) => {
  const { width = 0, height = 0 } = film?.picture ?? {}
  const ground: Ground = { width, height, content: film?.edges.content ?? whole }
  const message = JSON.stringify(ground)
  if (message === lastSent) return
  lastSent = message
  postMessage(ground)
}

const compose = (sink: WritableStreamDefaultWriter<VideoFrame>) => {
  const { layers, size } = arranged
  const [lowest] = layers
  const lowestFilm = lowest && films.get(lowest.name)
  const now = performance.now()
  if (lowest?.framing.fit === 'auto') lowestFilm?.lookForEdges(now)
  const hasPicture = leaving !== undefined || layers.some(({ name }) => films.get(name)?.picture)
  const { width = 0, height = 0 } = size ?? lowestFilm?.picture ?? {}
  if (!(needsDrawing || leaving) || !hasPicture || !context || width === 0) return
  needsDrawing = false
  if (canvas.width !== width || canvas.height !== height) {
    canvas.width = width
    canvas.height = height
  }
  drawAll(context, now)
  sendGround(lowestFilm)
  const picture = new VideoFrame(canvas, { timestamp: Math.round(now * 1000) })
  // the track may have ended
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
        needsDrawing = true
      })
    }
    case 'arrange': {
      const [before] = arranged.layers
      const [after] = order.layers
      if (before && before.name !== after?.name && films.get(before.name)?.picture) leaving = { layer: before }
      arranged = order
      needsDrawing = true
      // if the lowest layer changes again while the last change is fading, the older one isn't shown any more
      dropFilms()
      return
    }
    case 'end': {
      // give back all pictures: a source that misses some stops making new ones
      for (const film of films.values()) film.stop()
      close()
    }
  }
}

addEventListener('message', ({ data }: MessageEvent<ComposingOrder>) => void follow(data))
