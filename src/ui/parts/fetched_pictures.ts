/** A cache for pictures from other people, which come through the core. Each is fetched once for all views that show it. */
import { useEffect, useMemo, useReducer } from 'react'
import { isHarmlessPicture } from '../../platform/picture_header'
import { ByteCache } from './byte_cache'

export class FetchedPictures extends ByteCache {
  readonly #loading = new Map<string, Promise<Uint8Array>>()

  /** Throws if the bytes aren't a picture, or are one that isn't safe to decode. */
  async load(key: string, fetch: () => Promise<Uint8Array>) {
    const cached = this.get(key)
    if (cached) return cached
    const loading = this.#loading.get(key) ?? this.#fetch(key, fetch)
    this.#loading.set(key, loading)
    return loading
  }

  async #fetch(key: string, fetch: () => Promise<Uint8Array>) {
    try {
      const bytes = await fetch()
      if (!isHarmlessPicture(bytes)) throw new Error('not a picture that can be shown')
      this.put(key, bytes)
      return bytes
    } finally {
      this.#loading.delete(key)
    }
  }
}

/** The picture of one view. It keeps its bytes, even if the cache drops them. */
class Shown {
  broken = false
  constructor(public bytes: Uint8Array | undefined) {}
}

/**
 * Loads a picture for a view. If it is in the cache, the view's first drawing shows it already. The view calls `markBroken` if
 * the browser can't decode the picture.
 */
export const useFetchedPicture = (pictures: FetchedPictures, key: string, fetch: () => Promise<Uint8Array>) => {
  const shown = useMemo(() => new Shown(pictures.peek(key)), [pictures, key])
  const [, drawAgain] = useReducer((times: number) => times + 1, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for what is fetched
  useEffect(() => {
    const load = async () => {
      const cached = shown.bytes
      try {
        // also for a picture that `peek` has found: it then counts as used, and is cached again if it was dropped since
        shown.bytes = await pictures.load(key, cached ? async () => cached : fetch)
      } catch {
        shown.broken = true
      }
      if (shown.bytes !== cached || shown.broken) drawAgain()
    }
    load()
  }, [pictures, key, shown])
  const markBroken = () => {
    shown.broken = true
    drawAgain()
  }
  return { bytes: shown.bytes, broken: shown.broken, markBroken }
}
