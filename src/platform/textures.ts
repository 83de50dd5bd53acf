/**
 * Moving pictures go by a number between the core and the views, since only bytes pass there: this map leads from it to what
 * a `<video>` shows. Whoever makes one releases it.
 */

/** What this device itself films. */
export type OwnPicture = 'camera' | 'stream'

interface Texture {
  readonly media: MediaStream
  readonly shows: OwnPicture | undefined
}

/** Told to a texture when it shows something else: a `<video>` doesn't notice by itself. */
const refilled = 'refilled'

const textures = new Map<number, Texture>()
const own = new Map<OwnPicture, MediaStreamTrack>()
let latest = 0

const fill = ({ media }: Texture, track: MediaStreamTrack | undefined) => {
  for (const old of media.getTracks()) if (old !== track) media.removeTrack(old)
  if (track) media.addTrack(track)
  media.dispatchEvent(new Event(refilled))
}

/** One for the core to put somebody's picture into, or one that shows what this device films, whatever that is by then. */
export const createTexture = (shows?: OwnPicture) => {
  const texture = { media: new MediaStream(), shows }
  if (shows) fill(texture, own.get(shows))
  textures.set(++latest, texture)
  return latest
}

/** Has a `<video>` show a texture, whatever that shows by then; the answer ends it. */
export const showTexture = (id: number, video: HTMLVideoElement) => {
  const media = textures.get(id)?.media
  const attach = () => {
    video.srcObject = media ? new MediaStream(media.getTracks()) : null
  }
  attach()
  media?.addEventListener(refilled, attach)
  return () => {
    media?.removeEventListener(refilled, attach)
    video.srcObject = null
  }
}

export const fillTexture = (id: number, track: MediaStreamTrack) => {
  const texture = textures.get(id)
  if (texture) fill(texture, track)
}

export const showOwn = (picture: OwnPicture, track: MediaStreamTrack | undefined) => {
  if (track) own.set(picture, track)
  else own.delete(picture)
  for (const texture of textures.values()) if (texture.shows === picture) fill(texture, track)
}

/** Whoever made the picture goes on with it. */
export const releaseTexture = (id: number) => {
  const texture = textures.get(id)
  if (texture) fill(texture, undefined)
  textures.delete(id)
}
