/** Calculates which part of a picture is shown, and where it lies in the area that it has. */

/** All values are fractions of the whole, from 0 to 1. */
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

/** The part of the picture that the person wants to show, and how it is fitted into its room. */
export interface Framing extends Area {
  /**
   * "fit" shows the whole part, if necessary between bars. "fill" fills the room and cuts off the rest, and "pan" does the same.
   * "auto" leaves out black edges, and fills the room if only a little is cut off.
   */
  readonly fit: 'fit' | 'fill' | 'pan' | 'auto'
}

export const whole: Area = { x: 0, y: 0, w: 1, h: 1 }
export const filling: Framing = { fit: 'fill', ...whole }

/** "auto" cuts off no more than this part of a picture. */
const mostCut = 1 / 8

export const isCropped = ({ w, h }: Area) => w < 0.999 || h < 0.999

/**
 * `content` is the part of the picture that isn't black. In the result, `crop` is the part that is shown, and `place` where it
 * lies in the room.
 */
export const frame = (picture: Size, content: Area, framing: Framing, room: Size) => {
  const { fit } = framing
  const wanted = fit === 'auto' && !isCropped(framing) ? content : framing
  const width = wanted.w * picture.width
  const height = wanted.h * picture.height
  const [stretchedX, stretchedY] = [room.width / width, room.height / height]
  /** How much of the wanted part is visible if it fills the room. */
  const visible = Math.min(stretchedX, stretchedY) / Math.max(stretchedX, stretchedY)
  const isFilled = fit === 'auto' ? 1 - visible <= mostCut : fit !== 'fit'
  if (isFilled) {
    const [w, h] = stretchedX < stretchedY ? [wanted.w * visible, wanted.h] : [wanted.w, wanted.h * visible]
    const crop: Area = { x: wanted.x + (wanted.w - w) / 2, y: wanted.y + (wanted.h - h) / 2, w, h }
    return { crop, place: whole }
  }
  const [w, h] = stretchedX < stretchedY ? [1, visible] : [visible, 1]
  const { x, y } = wanted
  const place: Area = { x: (1 - w) / 2, y: (1 - h) / 2, w, h }
  return { crop: { x, y, w: wanted.w, h: wanted.h }, place }
}
