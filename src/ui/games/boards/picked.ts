/** What somebody has picked up on a board. It is put back when the game goes on without it. */
import { useState } from 'react'

export const usePicked = <T>(playedAt: number, nothing: T) => {
  const [picked, setPicked] = useState({ playedAt, what: nothing })
  const pick = (what: T) => setPicked({ playedAt, what })
  return [picked.playedAt === playedAt ? picked.what : nothing, pick] as const
}
