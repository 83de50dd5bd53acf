/** What pictures of games may be, and what they may tell. They come from files, and from other people's pages. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { digest, inHex, joined } from '../../model/keys'
import { fitPicture } from '../../page/fit_picture'

export const largestGame = 40 * 1024 ** 2
const mostPixels = 24e6
const mostPixelsTogether = 64e6

const noPicture = 'pictures must be PNG, JPEG or WebP'
const tooBig = 'The picture is too big.'

/** As large as browsers draw. */
const needs = { mostWidth: 16_000, mostHeight: 16_000, mostBytes: largestGame, unreadable: noPicture, tooBig } as const

export const pictureName = async (picture: Uint8Array) => inHex(await digest(joined(picture)))

const pixelsOf = (picture: Uint8Array) => {
  const header = readPictureHeader(picture)
  if (!header || header.kind === 'gif' || header.kind === 'bmp') throw new CoreError(noPicture)
  return header.width * header.height
}

/** The pictures of one game. Refuses what would fill the memory of whoever looks at it, before anything is decoded. */
export class PictureBounds {
  readonly #taken = new Map<string, { readonly pixels: number; readonly bytes: number }>()

  /** Those that a person adds become smaller yet. */
  constructor(private readonly mostBytes = Number.POSITIVE_INFINITY) {}

  /** The same name stands for the same picture. */
  take(name: string, picture: Uint8Array) {
    const pixels = pixelsOf(picture)
    this.#taken.set(name, { pixels, bytes: picture.length })
    const together = { pixels: 0, bytes: 0 }
    for (const one of this.#taken.values()) {
      together.pixels += one.pixels
      together.bytes += one.bytes
    }
    if (pixels <= mostPixels && together.pixels <= mostPixelsTogether && together.bytes <= this.mostBytes) return
    this.#taken.delete(name)
    throw new CoreError(tooBig)
  }
}

const checkPictures = (pictures: readonly Uint8Array[]) => {
  const bounds = new PictureBounds()
  for (const [at, picture] of pictures.entries()) bounds.take(`${at}`, picture)
}

/** Games are given away: their photos don't tell where they were taken. */
export class DiscreetPictures {
  /** What was made of those that came last: while somebody makes a game, it comes again and again. */
  #made = new Map<string, Uint8Array>()

  async of(pictures: readonly Uint8Array[]) {
    checkPictures(pictures)
    const made = new Map<string, Uint8Array>()
    const discreet: Uint8Array[] = []
    // one after the other, as each is large in memory
    for (const picture of pictures) {
      const name = await pictureName(picture)
      const content = this.#made.get(name) ?? (await fitPicture(picture, needs)).content
      made.set(name, content)
      discreet.push(content)
    }
    this.#made = made
    return discreet
  }
}
