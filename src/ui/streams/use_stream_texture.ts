/** Returns the texture of a stream, and keeps the stream open as long as the component needs it. Only for observers. */
import { useEffect } from 'react'
import type { ScreenShare } from './screen_share'

export const useStreamTexture = (share: ScreenShare, id: number, isWanted = true) => {
  useEffect(() => {
    if (!isWanted) return
    // the stream's own `problem` says why there is no picture
    share.acquire(id).catch(() => {})
    return () => share.release(id)
  }, [share, id, isWanted])
  return share.textures.get(id)
}
