/** Returns a stream's texture, and keeps the stream open while the component needs it. The component must be an observer. */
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
