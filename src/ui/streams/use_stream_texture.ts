/** Has the picture of a stream come for as long as a view wants it. For observers. */
import { useEffect } from 'react'
import type { ScreenShare } from './screen_share'

export const useStreamTexture = (share: ScreenShare, id: number, isWanted = true) => {
  useEffect(() => {
    if (!isWanted) return
    // why there is no picture stands in the stream's own note
    share.acquire(id).catch(() => {})
    return () => share.release(id)
  }, [share, id, isWanted])
  return share.textures.get(id)
}
