/** Pictures from others that come through the core: fetched once for all who show them, then kept for a while. */
import { useEffect, useMemo, useReducer } from 'react'
import { isHarmlessPicture } from '../../platform/picture_header'
import { ByteCache } from './byte_cache'

export class FetchedPictures extends ByteCache {
  readonly #coming = new Map<string, Promise<Uint8Array>>()

  /** Fails for what is no picture, or one that is better not decoded. */
  async load(key: string, fetch: () => Promise<Uint8Array>) {
    const known = this.get(key)
    if (known) return known
    const coming = this.#coming.get(key) ?? this.#fetch(key, fetch)
    this.#coming.set(key, coming)
    return coming
  }

  async #fetch(key: string, fetch: () => Promise<Uint8Array>) {
    try {
      const bytes = await fetch()
      if (!isHarmlessPicture(bytes)) throw new Error('not a picture that can be shown')
      this.put(key, bytes)
      return bytes
    } finally {
      this.#coming.delete(key)
    }
  }
}

/** What a view knows of its picture. It keeps the bytes, whatever the others push out. */
class Shown {
  broken = false
  constructor(public bytes: Uint8Array | undefined) {}
}

/** A picture that is there already shows with the view's first drawing. */
export const useFetchedPicture = (pictures: FetchedPictures, key: string, fetch: () => Promise<Uint8Array>) => {
  const shown = useMemo(() => new Shown(pictures.peek(key)), [pictures, key])
  const [, drawAgain] = useReducer((times: number) => times + 1, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for what is fetched
  useEffect(() => {
    const load = async () => {
      const known = shown.bytes
      try {
        shown.bytes = await pictures.load(key, known ? async () => known : fetch)
      } catch {
        shown.broken = true
      }
      if (shown.bytes !== known || shown.broken) drawAgain()
    }
    load()
  }, [pictures, key, shown])
  const giveUp = () => {
    shown.broken = true
    drawAgain()
  }
  return { bytes: shown.bytes, broken: shown.broken, giveUp }
}
