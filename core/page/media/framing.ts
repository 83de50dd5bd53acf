/** Which part of a picture is seen, and where it lies in the room that it has. */

/** In parts of the whole. */
export interface Area {
  readonly x: number
  readonly y: number
  readonly w: number
  readonly h: number
}

export interface Size {
  readonly width: number
  readonly height: number
}

export interface Framing extends Area {
  /** Seen whole, or as large as its room; "auto" leaves out black edges. */
  readonly fit: 'fit' | 'fill' | 'pan' | 'auto'
}

export const whole: Area = { x: 0, y: 0, w: 1, h: 1 }
export const filling: Framing = { fit: 'fill', ...whole }

/** As much as may be cut off where nobody asked for it. */
const mostCut = 1 / 8

export const isCropped = ({ w, h }: Area) => w < 0.999 || h < 0.999

/** `content` is what isn't black of the picture. */
export const frame = (picture: Size, content: Area, framing: Framing, room: Size) => {
  const { fit } = framing
  const wanted = fit === 'auto' && !isCropped(framing) ? content : framing
  const width = wanted.w * picture.width
  const height = wanted.h * picture.height
  const [stretchedX, stretchedY] = [room.width / width, room.height / height]
  const seen = Math.min(stretchedX, stretchedY) / Math.max(stretchedX, stretchedY)
  const isFilled = fit === 'auto' ? 1 - seen <= mostCut : fit !== 'fit'
  if (isFilled) {
    const [w, h] = stretchedX < stretchedY ? [wanted.w * seen, wanted.h] : [wanted.w, wanted.h * seen]
    const crop: Area = { x: wanted.x + (wanted.w - w) / 2, y: wanted.y + (wanted.h - h) / 2, w, h }
    return { crop, place: whole }
  }
  const [w, h] = stretchedX < stretchedY ? [1, seen] : [seen, 1]
  const { x, y } = wanted
  const place: Area = { x: (1 - w) / 2, y: (1 - h) / 2, w, h }
  return { crop: { x, y, w: wanted.w, h: wanted.h }, place }
}
