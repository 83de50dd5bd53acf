/** What the person has selected on a board. It is deselected when `playedAt` changes, which means that the game has gone on. */
import { useState } from 'react'

export const usePicked = <T>(playedAt: number, nothing: T) => {
  const [picked, setPicked] = useState({ playedAt, what: nothing })
  const pick = (what: T) => setPicked({ playedAt, what })
  return [picked.playedAt === playedAt ? picked.what : nothing, pick] as const
}
