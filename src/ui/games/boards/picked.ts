/** What the person has selected on a board. It is deselected when `playedAt` changes, which means that the game has gone on. */
import { useState } from 'react'

export const usePicked = <T>(playedAt: number, nothing: T) => {
  const [picked, setPicked] = useState({ playedAt, value: nothing })
  const pick = (value: T) => setPicked({ playedAt, value })
  return [picked.playedAt === playedAt ? picked.value : nothing, pick] as const
}
