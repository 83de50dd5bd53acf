/** Finds the part of a picture that isn't black, because some games draw smaller than their window. */
import { type Area, type Size, whole } from './framing'

/** Pictures are scaled to this size for the search. It is fine enough that no visible black line is left. */
const searchedSize: Size = { width: 320, height: 180 }
/** Up to this brightness a pixel counts as black, since screens and codecs change it a little. */
const darkest = 24
/** If the bright part is smaller than this, the scene is dark rather than the picture small. */
const leastBright = 0.2

/** The smallest rectangle that holds everything brighter than black. */
const brightPart = (pixels: Uint8ClampedArray, { width, height }: Size): Area | undefined => {
  let [left, top, right, bottom] = [width, height, 0, 0]
  for (let index = 0; index < width * height; index++) {
    const [red = 0, green = 0, blue = 0] = pixels.subarray(4 * index, 4 * index + 3)
    if (Math.max(red, green, blue) <= darkest) continue
    const [x, y] = [index % width, Math.floor(index / width)]
    left = Math.min(left, x)
    right = Math.max(right, x + 1)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y + 1)
  }
  const area = { x: left / width, y: top / height, w: (right - left) / width, h: (bottom - top) / height }
  return area.w < leastBright || area.h < leastBright ? undefined : area
}

/** The smallest area that contains both. */
const around = (one: Area, other: Area): Area => {
  const [x, y] = [Math.min(one.x, other.x), Math.min(one.y, other.y)]
  const w = Math.max(one.x + one.w, other.x + other.w) - x
  return { x, y, w, h: Math.max(one.y + one.h, other.y + other.h) - y }
}

export class BlackEdges {
  readonly #canvas = new OffscreenCanvas(searchedSize.width, searchedSize.height)
  readonly #context = this.#canvas.getContext('2d', { willReadFrequently: true })
  #content: Area | undefined

  /** The part that has been bright at any time, so that a dark scene doesn't make it smaller. */
  get content() {
    return this.#content ?? whole
  }

  search(picture: OffscreenCanvas) {
    const { width, height } = searchedSize
    this.#context?.drawImage(picture, 0, 0, width, height)
    const pixels = this.#context?.getImageData(0, 0, width, height).data
    const found = pixels && brightPart(pixels, searchedSize)
    if (found) this.#content = this.#content ? around(this.#content, found) : found
  }
}
