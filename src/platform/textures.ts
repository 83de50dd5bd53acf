/**
 * Video streams for the views. Core and views can only exchange bytes, so they name a stream by a number, its texture. This map
 * has the stream for each number. Whoever creates a texture has to release it.
 */

/** Pictures of this device itself: its camera, or the screen that it shares. */
export type OwnPicture = 'camera' | 'stream'

interface Texture {
  readonly media: MediaStream
  readonly shows: OwnPicture | undefined
}

/** The event for a texture that gets another track, since a `<video>` doesn't notice that by itself. */
const refilled = 'refilled'

const textures = new Map<number, Texture>()
const own = new Map<OwnPicture, MediaStreamTrack>()
let latest = 0

const fill = ({ media }: Texture, track: MediaStreamTrack | undefined) => {
  for (const old of media.getTracks()) if (old !== track) media.removeTrack(old)
  if (track) media.addTrack(track)
  media.dispatchEvent(new Event(refilled))
}

/**
 * Creates a texture. Without `shows` the core fills it with another person's stream. Otherwise it always shows what this
 * device's camera or shared screen shows.
 */
export const createTexture = (shows?: OwnPicture) => {
  const texture = { media: new MediaStream(), shows }
  if (shows) fill(texture, own.get(shows))
  textures.set(++latest, texture)
  return latest
}

/** Shows a texture in a `<video>`, also after it gets another track. Returns a function that ends this. */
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

export const setOwnTrack = (picture: OwnPicture, track: MediaStreamTrack | undefined) => {
  if (track) own.set(picture, track)
  else own.delete(picture)
  for (const texture of textures.values()) if (texture.shows === picture) fill(texture, track)
}

/** Only removes the texture. The track isn't stopped. */
export const releaseTexture = (id: number) => {
  const texture = textures.get(id)
  if (texture) fill(texture, undefined)
  textures.delete(id)
}
