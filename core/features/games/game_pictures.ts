/** Checks the pictures of games, which come from files and from other people's pages, and removes private data from them. */
import { CoreError } from '../../../src/core_bridge/native_core'
import { readPictureHeader } from '../../../src/platform/picture_header'
import { asBytes, digest, inHex } from '../../model/keys'
import { fitPicture } from '../../page/fit_picture'

export const largestGame = 40 * 1024 ** 2
const mostPixels = 24e6
const mostPixelsTogether = 64e6

const wrongKind = 'pictures must be PNG, JPEG or WebP'
const tooBig = 'The picture is too big.'

/** The largest pictures that browsers can draw. */
const limits = { mostWidth: 16_000, mostHeight: 16_000, mostBytes: largestGame, unreadable: wrongKind, tooBig } as const

export const pictureName = async (picture: Uint8Array) => inHex(await digest(asBytes(picture)))

const pixelsOf = (picture: Uint8Array) => {
  const header = readPictureHeader(picture)
  if (!header || header.kind === 'gif' || header.kind === 'bmp') throw new CoreError(wrongKind)
  return header.width * header.height
}

/**
 * Limits the pictures of one game, so that they don't fill the memory of those who look at it. Sizes are read from the headers,
 * before anything is decoded.
 */
export class PictureBounds {
  readonly #counted = new Map<string, { readonly pixels: number; readonly bytes: number }>()

  /** No limit in bytes for pictures that the person adds: those are made smaller afterwards. */
  constructor(private readonly mostBytes = Number.POSITIVE_INFINITY) {}

  /** Counts a picture, or throws if it is too large. One that comes again under the same name is counted once. */
  add(name: string, picture: Uint8Array) {
    const pixels = pixelsOf(picture)
    this.#counted.set(name, { pixels, bytes: picture.length })
    const together = { pixels: 0, bytes: 0 }
    for (const one of this.#counted.values()) {
      together.pixels += one.pixels
      together.bytes += one.bytes
    }
    if (pixels <= mostPixels && together.pixels <= mostPixelsTogether && together.bytes <= this.mostBytes) return
    this.#counted.delete(name)
    throw new CoreError(tooBig)
  }
}

const checkPictures = (pictures: readonly Uint8Array[]) => {
  const bounds = new PictureBounds()
  for (const [at, picture] of pictures.entries()) bounds.add(`${at}`, picture)
}

/** Pictures without the metadata of photos, such as where they were taken, because people give their games to others. */
export class CleanedPictures {
  /**
   * The results of the last call, by the digests of the originals. While somebody edits a game, the same pictures come again
   * and again.
   */
  #cleaned = new Map<string, Uint8Array>()

  async of(pictures: readonly Uint8Array[]) {
    checkPictures(pictures)
    const results = new Map<string, Uint8Array>()
    const cleaned: Uint8Array[] = []
    // one after the other, since each needs much memory
    for (const picture of pictures) {
      const name = await pictureName(picture)
      const content = this.#cleaned.get(name) ?? (await fitPicture(picture, limits)).content
      results.set(name, content)
      cleaned.push(content)
    }
    this.#cleaned = results
    return cleaned
  }
}
