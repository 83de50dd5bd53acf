/**
 * People's avatars and communities' icons. Each is fetched once for all views that show it. While it is fetched again, the old
 * one stays on the screen.
 */
import { useEffect } from 'react'
import * as core from '../../core_bridge/core'
import { bytesOf, pickFiles } from '../../platform/pick_files'
import { isHarmlessPicture } from '../../platform/picture_header'
import { Fetched } from '../../toolkit/fetched'

type Bytes = Uint8Array | undefined

const sameBytes = (a: Bytes, b: Bytes) =>
  a === b || (a?.length === b?.length && a !== undefined && a.every((byte, i) => byte === b?.[i]))

/** Velwyn sends none that are larger. Dozens are shown at the same time, and larger animations would slow down the window. */
const mostPixels = 512 ** 2

/**
 * A picture as it was last received. If the same bytes are received again, `bytes` stays the same object, so that nothing
 * flickers.
 */
class Picture {
  readonly #fetched: Fetched<Bytes>
  #viewers = 0
  #isFresh = false

  constructor(fetch: () => Promise<Bytes>) {
    this.#fetched = new Fetched(async (last) => {
      const fetched = await fetch()
      const bytes = fetched && isHarmlessPicture(fetched, mostPixels) ? fetched : undefined
      return sameBytes(bytes, last) ? last : bytes
    })
  }

  get bytes() {
    return this.#fetched.value
  }

  get isShown() {
    return this.#viewers > 0
  }

  /** Fetches the picture for a view, and again after each `refresh`. Returns a function that ends this. */
  show() {
    this.#viewers++
    this.#load()
    return () => {
      this.#viewers--
    }
  }

  /** Fetches the picture again: now if a view shows it, otherwise when one does. */
  refresh() {
    this.#isFresh = false
    if (this.isShown) this.#load()
  }

  #load() {
    if (this.#isFresh) return
    this.#isFresh = true
    this.#fetched.refresh()
  }
}

const mostPictures = 400

class PictureCache {
  /** In the order of their last use, the oldest first. */
  readonly #pictures = new Map<string, Picture>()

  constructor(private readonly fetch: (id: string) => Promise<Bytes>) {}

  of(id: string) {
    const picture = this.#pictures.get(id) ?? new Picture(() => this.fetch(id))
    this.#pictures.delete(id)
    if (this.#pictures.size >= mostPictures) this.#dropOldest()
    this.#pictures.set(id, picture)
    return picture
  }

  refresh(id: string) {
    this.#pictures.get(id)?.refresh()
  }

  refreshAll() {
    for (const picture of this.#pictures.values()) picture.refresh()
  }

  #dropOldest() {
    for (const [id, picture] of this.#pictures) {
      if (picture.isShown) continue
      this.#pictures.delete(id)
      return
    }
  }
}

const avatars = new PictureCache((userId) => core.avatar({ userId }))
const icons = new PictureCache((communityId) => core.communityIcon({ communityId }))

/** Returns the picture's bytes, or undefined if there is none. The calling component has to be an observer. */
const usePicture = (picture: Picture) => {
  useEffect(() => picture.show(), [picture])
  return picture.bytes
}

export const useAvatar = (userId: string) => usePicture(avatars.of(userId))
export const useCommunityIcon = (communityId: string) => usePicture(icons.of(communityId))

export const Pictures = {
  /** Whether a person has a picture. False until a view has shown it, since only views fetch pictures. */
  hasAvatar: (account: string) => avatars.of(account).bytes !== undefined,

  /** Fetches one picture or all of them again: those on the screen now, the others when they are next shown. */
  refresh({ account, community }: { readonly account?: string; readonly community?: string } = {}) {
    if (account !== undefined) avatars.refresh(account)
    if (community !== undefined) icons.refresh(community)
    if (account !== undefined || community !== undefined) return
    avatars.refreshAll()
    icons.refreshAll()
  },
}

export const pictureTypes = 'image/png,image/jpeg,image/webp,image/gif,image/bmp'

/** Lets the person choose a picture. Returns undefined if they choose none. */
export const pickImageBytes = async () => {
  const [file] = await pickFiles({ accept: pictureTypes })
  return file && bytesOf(file)
}
